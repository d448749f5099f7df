// A grid file together with the .prj file beside it, which holds its projection as one line.
#pragma once

#include <string_view>

#include "grid/grid.h"

namespace vortan {

// Writes the grid in this format and, unless it is blank, the projection. The name needs no
// extension. ASCII grids take 3 decimals when the number is negative, and values of at least the
// given width: see AscForm.
void write_grid_file(int format, std::string_view name, Grid grid, std::string_view projection = {},
                     int decimals = -1, int width = 0);

}  // namespace vortan
