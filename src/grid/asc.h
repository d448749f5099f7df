// The cells of ESRI ASCII grids as text: one line for each row, the northern one first.
//
// Text decides how long a run takes. So both work in pieces of whole rows, one piece in each
// thread, and the bytes are the same for any number of threads.
#pragma once

#include <span>

#include "common/files/file_unit.h"
#include "grid/grid.h"

namespace vortan {

// Reads the next rows from the unit's position on and leaves it behind them. A row may go on over
// several lines; cells left out between two commas hold no data. True: some rows hold more values
// than the grid has columns.
bool readAscCells(FileUnit& unit, const GridHeader& header, std::span<float> cells);

struct AscForm {
  int decimals = 3;
  bool isInteger = false;  // whole numbers, without a point
  // The least one of each value, so that files of one kind have the same columns. 0: the values
  // choose it, and where all are small they get exponents.
  int width = 0;
};
void writeAscCells(FileUnit& unit, const GridHeader& header, std::span<const float> cells,
                   const AscForm& form);

}  // namespace vortan
