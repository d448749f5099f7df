// File names that operations build. Only the extension of a grid format that can be written counts
// as one: "depth_cd0.1" has none.
#pragma once

#include <string>
#include <string_view>

#include "grid/parameters.h"

namespace vortan::cellmorph {

bool has_file_extension(std::string_view name);
std::string withoutGridExtension(std::string_view name);

// "run.gpkg >> depth" in its two parts, for names in a format with layers. A file without a layer
// holds one of its own name.
GridLayerReference splitLayerReference(std::string_view name, int format);
bool isOwnLayer(const GridLayerReference& reference);

// A grid's name as a part of other names: no folder, no extension. "run.nc >> depth": "run_depth".
std::string gridBaseName(const std::string& grid);

}  // namespace vortan::cellmorph
