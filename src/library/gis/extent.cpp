/*
 * Adds all four corner nodes of a block, since two opposite ones don't bound a turned one.
 */
#include "library/gis/extent.h"

namespace vortan {

void gisExtentAddCellBlock(Box& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                           int firstColumn, int lastColumn) {
  // Cell 1 lies between nodes 0 and 1.
  for (const int row : {firstRow - 1, lastRow})
    for (const int column : {firstColumn - 1, lastColumn}) extent.add(grid.node(row, column));
}

}  // namespace vortan
