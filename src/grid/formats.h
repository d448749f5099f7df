// The grid formats: one class for each behind GridBackend, one row for each in gridFormats().
//
// To add a format, write its class in a file of its own with a function that opens it, and name
// that function in the table in formats.cpp.
//
// A backend reports an ERROR itself and ends the run (endRunWithMessage); a WARNING it writes with
// msgWrite and goes on.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "common/files/layer_reference.h"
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

// One open grid file. Input: readHeader, readAsArray. Output: writeHeader, writeFromArray. An
// output that is destroyed without close() is given up.
class GridBackend {
 public:
  virtual ~GridBackend() = default;

  virtual GridHeader readHeader(int band) = 0;
  // Fills the cells of the header that was read, the southern row first.
  virtual void readAsArray(std::span<float> values) = 0;

  virtual void writeHeader(const GridHeader& header, int count,
                           const GRID_PARAMS_TYPE& options) = 0;
  virtual void writeFromArray(std::span<const float> values, const GRID_PARAMS_TYPE& options) = 0;

  // The name under which the file was opened. An output takes another one than it was given when
  // the run has written that already.
  virtual std::string fileName() const = 0;

  // Finishes the file. A failure ends the run.
  virtual void close() = 0;
};

struct GridFormat {
  GridFormatCode code;
  std::string_view label, longLabel;
  std::string_view extensions;   // that choose it, with blanks between; new files take the first
  std::string_view readingLine;  // shown before values are read; blank: output only
  // nullptr: the format is known by name only and refused.
  std::unique_ptr<GridBackend> (*open)(const std::string& path, GridMode mode);
  bool hasLayers = false;  // several grids in a file: "run.gpkg >> depth"

  std::string_view extension() const { return extensions.substr(0, extensions.find(' ')); }
};
std::span<const GridFormat> gridFormats();
const GridFormat* gridFormat(int code);  // nullptr: no such code

// The file and the layer that a grid's name stands for.
LayerReference gridLayerReference(std::string_view name);

std::unique_ptr<GridBackend> openAscGrid(const std::string& path, GridMode mode);
std::unique_ptr<GridBackend> openFltGrid(const std::string& path, GridMode mode);

}  // namespace vortan
