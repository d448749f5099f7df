// The names of outputs.
#pragma once

#include <string>
#include <string_view>

#include "tools/resultcast/mesh.h"
#include "tools/resultcast/options.h"

namespace vortan::resultcast {

std::string_view outputExtension(const CAST_OPTIONS& options);  // "" for tables and profiles

// What the names of a run begin with: the input's, or that of -out, which stands alone when there
// is one output only.
struct OutputBase {
  std::string name;
  bool isWhole = false;
};
OutputBase outputBase(const CAST_OPTIONS& options, std::size_t outputs);

// "x_h_t1.5000_Vx_g005.asc" for results of .dat files. Those of XMDF files have the size of the
// grid's cells before the time: "x_h_g005_t1.5000_Vx.asc".
struct OutputNameParts {
  std::string base;
  std::string time{};
  bool isVector = false;
  bool sizeFirst = false;
};
std::string build_output_name(const CAST_OPTIONS& options, const OutputNameParts& parts);

}  // namespace vortan::resultcast
