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
#include "grid/grid.h"

namespace vortan {

struct CellSize {
  double x = 1, y = 1;
};

Cell cellOf(Point point, CellSize size);

// The cells along a segment, from a to b: one for each column whose middle it passes, or for each
// row when it rises by more than it runs. In the cells where it ends it may also pass the middle of
// the other direction, or end right on one.
std::vector<Cell> gridline_5(Point a, Point b, CellSize size);
// Ending on a middle isn't enough here, and near the ends the other direction's middle may be
// passed in a further cell, which then counts twice.
std::vector<Cell> gridline(Point a, Point b, CellSize size);
// One for each column or row, whichever it passes the middles of more often. Touching is passing. A
// segment without length has the cell in which it lies; 0.0001 is none.
std::vector<Cell> gridline_centres(Point a, Point b, CellSize size);

// The cells that a box around points covers; there are none when the last row or column comes
// before the first.
struct BoxCells {
  GridWindow cells;
  Box box;
};
BoxCells bounding_box_cells(std::span<const Point> points, CellSize size, std::int64_t rows,
                            std::int64_t columns);

// Equal steps from one cell to another, no longer than one row and one column.
struct CellSteps {
  std::int64_t count;  // of the cells, both ends included
  double column, row;
};
// A negative row or column is that of the other end.
CellSteps cell_steps(Cell from, Cell to);
// The same steps of two quantities that change by so much along the way.
CellSteps cell_steps_scaled(Cell from, Cell to, double columnExtent, double rowExtent);

}  // namespace vortan
