// Grid files opened with the .prj file beside them, headers shown to the user, cells as a table.
#pragma once

#include <string>
#include <string_view>

#include "common/files/file_unit.h"
#include "grid/grid.h"

namespace vortan {

struct GridFileHeader : GridHeader {
  int id = 0;  // of the layer, which stays open: gridReadAsArray reads the values
  std::string projection;
};
GridFileHeader read_grid_header(const std::string& name);

// The header of an open layer, shown line by line.
GridHeader read_header_echo(int id, std::string_view name);

// The cells alone, as a table in an open text file: the northern row first, 4 decimals.
void write_grid_rows(const Grid& grid, FileUnit& file);

}  // namespace vortan
