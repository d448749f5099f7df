// The names of outputs.
#pragma once

#include <string>
#include <string_view>

#include "tools/resultcast/mesh.h"
#include "tools/resultcast/options.h"

namespace vortan::resultcast {

std::string_view outputExtension(const CAST_OPTIONS& options);  // "" for tables and profiles
std::string withExtension(std::string_view name, std::string_view extension);

// "_g005": the size of the cells; "" where outputs have no grid or names leave it out.
std::string gridSizeSuffix(const CAST_OPTIONS& options);
std::string vectorSuffix(const CAST_OPTIONS& options);  // "_Vx", "_Vy", "_Vdir" or ""

// What the names of a run begin with: the input's, or that of -out, which stands alone when there
// is one output only.
struct OutputBase {
  std::string name;
  bool isWhole = false;
};
OutputBase outputBase(const CAST_OPTIONS& options, std::size_t outputs);

}  // namespace vortan::resultcast
