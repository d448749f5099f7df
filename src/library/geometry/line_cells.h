// The cells of a regular grid that a line passes.
//
// Coordinates start at the lower left corner of the grid, as do rows and columns, which count from
// 0. What lies before it has negative ones. Callers leave out the cells that their grid doesn't
// have.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/geometry/box.h"
#include "common/geometry/point.h"

namespace vortan {

struct CellIndex {
  std::int64_t row = 0, column = 0;

  friend bool operator==(const CellIndex&, const CellIndex&) = default;
};
struct CellSize {
  double x = 1, y = 1;
};

CellIndex cellOf(Point point, CellSize size);

// The cells along a segment, from a to b: one for each column whose middle it passes, or for each
// row when it rises by more than it runs. In the cells where it ends it may also pass the middle of
// the other direction, or end right on one.
std::vector<CellIndex> gridline_5(Point a, Point b, CellSize size);
// Ending on a middle isn't enough here, and near the ends the other direction's middle may be
// passed in a further cell, which then counts twice.
std::vector<CellIndex> gridline(Point a, Point b, CellSize size);
// One for each column or row, whichever it passes the middles of more often. Touching is passing. A
// segment without length has the cell in which it lies; 0.0001 is none.
std::vector<CellIndex> gridline_centres(Point a, Point b, CellSize size);

// The cells that a box around points covers, the last ones included; there are none when the last
// row or column comes before the first.
struct CellBlock {
  std::int64_t firstRow, firstColumn, lastRow, lastColumn;
  Box box;
};
CellBlock bounding_box_cells(std::span<const Point> points, CellSize size, std::int64_t rows,
                             std::int64_t columns);

// Equal steps from one cell to another, no longer than one row and one column.
struct CellSteps {
  std::int64_t count;  // of the cells, both ends included
  double column, row;
};
// A negative row or column is that of the other end.
CellSteps cell_steps(CellIndex from, CellIndex to);
// The same steps of two quantities that change by so much along the way.
CellSteps cell_steps_scaled(CellIndex from, CellIndex to, double columnExtent, double rowExtent);

}  // namespace vortan
