// The grid formats: a reader and a writer for each behind two small interfaces, one row for each in
// gridFormats(). To add a format, write them in a file of their own and name the functions that
// open them in the table in formats.cpp.
//
// What a driver has to know:
// - It prints nothing. It throws a GridError with its message ("ERROR 2334 - ..."), or lets pass
//   what the face of its library throws, from any thread; what the run survives goes to warn(), and
//   the grid layer (layers.h) shows it.
// - Cells without data are NaN in what it reads: clearNoData does it, best where the rows have just
//   been decoded. In what it writes they hold header.noData, which no valid cell equals then,
//   unless somebody asked for it.
// - It reads and writes cells as a Grid holds them: the southern row first, each row in one piece.
// - Inputs are opened with openGridInput, or by a library, and closed by the destructor.
// - An output takes its name from claimOutputName, derives those of its other files from the
//   answer, and writes them through an OpenFile or an OutputFile, so that nothing is replaced
//   before it is whole. Without close() it is given up.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/files/data_name.h"
#include "common/files/file_unit.h"
#include "grid/grid.h"
#include "grid/parameters.h"

namespace vortan {

enum GridFormatCode : int {
  GRID_FORMAT_UNKNOWN = 0,
  GRID_FORMAT_ASC = 100,
  GRID_FORMAT_FLT = 101,
  GRID_FORMAT_NC = 102,
  GRID_FORMAT_GPKG = 103,
  GRID_FORMAT_TIF = 104,
  GRID_FORMAT_GDAL = 105,
  GRID_FORMAT_GIS = 200,
  GRID_FORMAT_WRR = 201,
  GRID_FORMAT_VGO = 202,
  GRID_FORMAT_METDESK = -1,
  GRID_FORMAT_GRIB = -2
};

struct GridError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Finds the file in any letter case and opens it for reading; a GridError when it can't.
FileUnit openGridInput(const std::string& name);

// One of the grids in a file.
struct GridLayer {
  std::string name{};  // in formats with layers; the file's own when none was named
  // From 1: the band, or the number of the time. Without one it is the first, or that of `time`.
  std::optional<std::int64_t> band{};
  std::optional<double> time{};  // in the file's unit
};

class GridDriver {
 public:
  virtual ~GridDriver() = default;
  std::vector<std::string> takeWarnings() { return std::exchange(warnings_, {}); }

 protected:
  void warn(std::string message) { warnings_.push_back(std::move(message)); }  // not from threads

 private:
  std::vector<std::string> warnings_;
};

class GridReader : public GridDriver {
 public:
  // All grids of the file, those of a layer in the order of their bands.
  virtual std::vector<GridLayer> layers() { return {{}}; }
  virtual GridHeader readHeader(const GridLayer& layer) = 0;
  // Fills the cells with the next rows from the north, as many as there is room for: the first call
  // after readHeader gives the northern ones. Their number is a whole one and never too large.
  virtual void readRows(std::span<float> cells) = 0;
  // Closes the file until the next rows are read: more grids are read at once than can be open.
  virtual void pause() {}
};

class GridWriter : public GridDriver {
 public:
  // Takes the header of the next grid, and may complete its options and the layer's name. True: the
  // file means something without its values, too. An older one stays otherwise until they come.
  virtual bool begin(const GridHeader&, GRID_PARAMS_TYPE&, GridLayer&) { return false; }
  // A whole grid. Where the format has layers or bands, more of them may follow.
  virtual void write(const GridHeader& header, const GridLayer& layer, std::span<const float> cells,
                     const GRID_PARAMS_TYPE& options) = 0;
  // How far apart the numbers are that the file can hold: 0.001 for text with three decimals. 0: it
  // holds them as they are.
  virtual double step(const GRID_PARAMS_TYPE&) const { return 0.0; }
  // The name that was claimed.
  virtual std::string fileName() const = 0;
  virtual void close() = 0;

  // For files in which others watch the run: what was written so far can be read.
  virtual void sync() {
    commitTransaction();
    beginTransaction();
  }
  virtual void beginTransaction() {}
  virtual void commitTransaction() {}
};

// For files in which all grids have the same cells. Throws GridError when this one has other ones.
void requireSameCells(const GridHeader& grid, const GridHeader& first, std::string_view file);

// In a netCDF file some names belong to others than layers, such as "x". Throws GridError for them.
void requireNcLayerName(std::string_view layer, std::string_view reference);

// Throws GridError when the .hdr file of a binary float grid is that of an image.
void requireOwnHdr(const DataName& output);

// A netCDF file is replaced as a whole. Where only a layer was typed, "run.nc >> wet", throws
// GridError when the file holds anything but grids that the run writes: these, and its own layers.
void requireNoOtherLayers(const DataName& output, const std::set<std::string>& written = {});

// The names that outputs get (claims.h), whether the suite or GDAL writes them: no grid replaces a
// table, an image or other layers. The projection is that of the .prj file. Each throws GridError.
std::string claimAscOutput(const std::string& file, const GridProjection& projection);
std::string claimFltOutput(const std::string& file, const GridProjection& projection);
std::string claimTifOutput(const std::string& file);
std::string claimNcOutput(const std::string& file, const std::set<std::string>& written);

// How the files of a format hold a projection.
enum class ProjectionForm {
  none,
  text,     // WKT
  prjFile,  // WKT beside the grid, which the grid layer looks after
  geoKeys   // the tags of a GeoTIFF; it takes WKT as well
};

struct GridFormat {
  GridFormatCode code;
  std::string_view label, longLabel;
  std::string_view extensions;   // that choose it, with blanks between; new files take the first
  std::string_view readingLine;  // shown before values are read
  // nullptr: it can't be read or written. They get the name of the file, without a layer's.
  std::unique_ptr<GridReader> (*openInput)(const std::string& file);
  std::unique_ptr<GridWriter> (*openOutput)(const std::string& file);
  ProjectionForm projection = ProjectionForm::none;

  std::string_view extension() const { return extensions.substr(0, extensions.find(' ')); }
};
std::span<const GridFormat> gridFormats();
const GridFormat* gridFormat(int code);  // nullptr: no such code

std::unique_ptr<GridReader> openAscInput(const std::string& file);
std::unique_ptr<GridWriter> openAscOutput(const std::string& file);
std::unique_ptr<GridReader> openFltInput(const std::string& file);
std::unique_ptr<GridWriter> openFltOutput(const std::string& file);
std::unique_ptr<GridReader> openGdalInput(const std::string& file);
std::unique_ptr<GridWriter> openGdalOutput(const std::string& file);
// A projection as WKT, translated by GDAL, which is loaded now. Throws GridError with the reason
// why there is none.
std::string translateByGdal(const GridProjection& projection, ProjectionForm form);
// That of a grid by its name in GDAL, as WKT. "" when GDAL finds none.
std::string readProjectionByGdal(const std::string& name);
// Whether both are the same system, in whatever words. GDAL is asked only when they differ; what it
// doesn't understand is another system.
bool isSameProjection(const GridProjection& a, const GridProjection& b);
std::unique_ptr<GridReader> openGpkgInput(const std::string& file);
std::unique_ptr<GridWriter> openGpkgOutput(const std::string& file);
std::unique_ptr<GridReader> openNcInput(const std::string& file);
std::unique_ptr<GridWriter> openNcOutput(const std::string& file);
std::unique_ptr<GridReader> openTifInput(const std::string& file);
std::unique_ptr<GridWriter> openTifOutput(const std::string& file);
std::unique_ptr<GridWriter> openGisOutput(const std::string& file);
std::unique_ptr<GridWriter> openWrrOutput(const std::string& file);
std::unique_ptr<GridWriter> openVgoOutput(const std::string& file);

}  // namespace vortan
