// Names of grids, and the names that operations make of them. Only the extension of a grid format
// counts as one: "depth_cd0.1" has none.
#pragma once

#include <string>
#include <string_view>

#include "grid/formats.h"

namespace vortan::cellmorph {

bool has_file_extension(std::string_view name);
std::string withoutGridExtension(std::string_view name);

// Without the full stop that ended the sentence from which a name was copied.
std::string withoutFullStop(std::string name);

// A grid's name as a part of other names: no folder, no extension. "run.nc >> depth" and
// "run.nc >> run_depth" are both "run_depth".
std::string gridBaseName(const std::string& grid);
std::string gridStem(const std::string& grid);  // the same with its folder

// Where a grid is written.
struct GridPlace {
  const GridFormat* format = nullptr;
  LayerReference name{};  // the file with its extension; in formats with layers, the layer too

  // Of a grid that goes with it: "depth.asc" and "_src" give "depth_src.asc".
  GridPlace with(std::string_view suffix) const;
  // In formats with layers, the same layer in a file that goes with it: "run.nc" and "_stats" give
  // "run_stats.nc".
  GridPlace inFile(std::string_view suffix) const;
  // Of another file that goes with it: "depth.asc" and "_src_legend.csv" give
  // "depth_src_legend.csv". Beside a layer with a name of its own it may have another suffix.
  std::string companion(std::string_view suffix, std::string_view ofLayer = {}) const;
};

// The name may have the extension of any grid format, or none.
GridPlace placeOf(std::string_view name, const GridFormat& format);

}  // namespace vortan::cellmorph
