// The header of classified ASCII grids, in columns and without a no-data line.
#pragma once

#include <string_view>

#include "common/files/file_unit.h"
#include "grid/grid.h"

namespace vortan::cellmorph {

// The name is only shown.
void write_asc_header(FileUnit& file, std::string_view name, const GridHeader& grid);

}  // namespace vortan::cellmorph
