// Extents that grow by more than single points.
#pragma once

#include "common/gpkg/geometry.h"

namespace vortan {

void gisExtentAddBox(GPKG_BOX& extent, const GPKG_BOX& box);

// A grid that is turned about its origin, the corner of its first cell. `column` is the step from
// one column to the next; the rows run at a right angle to it, to the left.
struct TurnedGrid {
  Point origin;
  Point column;
};
// Columns and rows from 1, the last ones included.
void gisExtentAddCellBlock(GPKG_BOX& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                           int firstColumn, int lastColumn);

}  // namespace vortan
