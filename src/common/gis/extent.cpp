#include "common/gis/extent.h"

#include <algorithm>

namespace vortan {

void gisExtentAddBox(GPKG_BOX& extent, const GPKG_BOX& box) {
  extent = {std::min(extent.minX, box.minX), std::max(extent.maxX, box.maxX),
            std::min(extent.minY, box.minY), std::max(extent.maxY, box.maxY)};
}

void gisExtentAddCellBlock(GPKG_BOX& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                           int firstColumn, int lastColumn) {
  const auto [a, b] = grid.column;
  for (const int row : {firstRow - 1, lastRow})
    for (const int column : {firstColumn - 1, lastColumn})
      extent.add({grid.origin.x + a * column - b * row, grid.origin.y + b * column + a * row});
}

}  // namespace vortan
