// The .prj file beside an ASCII or binary float grid.
#pragma once

#include <string>

#include "grid/grid.h"

namespace vortan {

std::string whyInputLiesElsewhere(const std::string& grid, const GridProjection& projection);
void writePrjFile(const std::string& grid, const GridProjection& projection);

}  // namespace vortan
