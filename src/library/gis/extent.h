// Extents that grow by blocks of cells.
#pragma once

#include "common/geometry/box.h"
#include "library/geometry/turned_grid.h"

namespace vortan {

// Columns and rows from 1, the last ones included. The first cell begins at the grid's origin.
void gisExtentAddCellBlock(Box& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                           int firstColumn, int lastColumn);

}  // namespace vortan
