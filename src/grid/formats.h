// The grid formats: one class for each behind GridBackend, one row for each in gridFormats().
//
// To add a format, write its class in a file of its own, give it a function that opens it, and name
// that function in the table in formats.cpp.
//
// A backend reports an ERROR itself and ends the run (endRunWithMessage); it reports a WARNING
// through msgWrite and goes on.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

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

enum class GridMode { input, output };

// One open grid file. Input: readHeader, readAsArray. Output: writeHeader, writeFromArray. The
// destructor closes an input, and gives up an output that was not closed with close().
class GridBackend {
 public:
  virtual ~GridBackend() = default;

  virtual GridHeader readHeader(int band);
  // Fills the cells of the header that was read, southern row first.
  virtual void readAsArray(std::span<float> values);

  virtual void writeHeader(const GridHeader& header, int count, const GRID_PARAMS_TYPE& options);
  virtual void writeFromArray(std::span<const float> values, const GRID_PARAMS_TYPE& options);

  // Finishes the file. A failure ends the run.
  virtual void close() = 0;

  virtual int numberOfBands() { return 1; }
  virtual void sync() {}
  virtual void beginTransaction() {}
  virtual void commitTransaction() {}
};

struct GridFormat {
  GridFormatCode code;
  std::string_view longLabel;
  std::string_view shortLabel;
  std::string_view extensions;   // of names that choose it, the one of new files first
  std::string_view readingLine;  // shown before the values are read; blank: output only
  // Nothing here: the format is known by name only.
  std::unique_ptr<GridBackend> (*open)(const std::string& path, GridMode mode);
};
std::span<const GridFormat> gridFormats();
const GridFormat* gridFormat(int code);

std::unique_ptr<GridBackend> openAscGrid(const std::string& path, GridMode mode);
std::unique_ptr<GridBackend> openFltGrid(const std::string& path, GridMode mode);

}  // namespace vortan
