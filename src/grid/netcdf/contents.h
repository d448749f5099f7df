// What a netCDF file holds, whoever has written it.
#pragma once

#include <functional>
#include <string>

namespace vortan {

// The names of variables and groups, with commas between, but for those that are known. What
// belongs to others isn't named: axes, their bounds and projections.
std::string ncListContents(const std::string& file,
                           const std::function<bool(const std::string& name)>& isKnown);

}  // namespace vortan
