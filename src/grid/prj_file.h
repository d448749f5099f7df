// The .prj file beside an ASCII or binary float grid.
#pragma once

#include <string>

#include "common/files/claims.h"
#include "grid/grid.h"

namespace vortan {

// A KeepRule for the grid (shared_prj.h). The projection must outlive it.
KeepRule unlessOthersLieElsewhere(const GridProjection& projection);

void writePrjFile(const std::string& grid, const GridProjection& projection);

}  // namespace vortan
