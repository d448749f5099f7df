// File names that operations build. Only the extension of a grid format that can be written counts
// as one: "depth_cd0.1" has none.
#pragma once

#include <string>
#include <string_view>

namespace vortan::cellmorph {

bool has_file_extension(std::string_view name);
std::string withoutGridExtension(std::string_view name);

// A grid's name as a part of other names: no folder, no extension. "run.nc >> depth": "run_depth".
std::string gridBaseName(const std::string& grid);

}  // namespace vortan::cellmorph
