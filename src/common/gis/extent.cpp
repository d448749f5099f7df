/*
 * Grows a box by the four outer corners of a block of cells in a turned grid.
 */
#include "common/gis/extent.h"

namespace vortan {

void gisExtentAddCellBlock(Box& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                           int firstColumn, int lastColumn) {
  const auto [a, b] = grid.column;
  // Cell 1 begins at the origin, so rows 2 to 3 reach from 1 to 3 steps.
  for (const int row : {firstRow - 1, lastRow})
    for (const int column : {firstColumn - 1, lastColumn})
      extent.add({grid.origin.x + a * column - b * row, grid.origin.y + b * column + a * row});
}

}  // namespace vortan
