// Extents that grow by blocks of cells.
#pragma once

#include "common/geometry/box.h"

namespace vortan {

// A grid that is turned about its origin, the corner of its first cell. `column` is the step from
// one column to the next; the rows run at a right angle to it, to the left.
struct TurnedGrid {
  Point origin;
  Point column;
};
// Columns and rows from 1, the last ones included.
void gisExtentAddCellBlock(Box& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                           int firstColumn, int lastColumn);

}  // namespace vortan
