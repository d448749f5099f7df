// A regular grid that is turned about its origin.
#pragma once

#include <vector>

#include "common/geometry/box.h"
#include "common/geometry/point.h"

namespace vortan {

struct TurnedGrid {
  Point origin;  // the node of row 0 and column 0
  Point column;  // the step from one column to the next; the next row lies as far to its left

  // Between nodes, too.
  Point node(double rows, double columns) const {
    return {origin.x + column.x * columns - column.y * rows,
            origin.y + column.y * columns + column.x * rows};
  }
};

// Parts of a cell. It lies before its node in both directions.
enum class CellPart {
  H,      // the node
  C,      // the centre
  U,      // the middle of the side between this column and the next
  uFace,  // that side, from the node to the row before
  V,      // the middle of the side between this row and the next
  vFace,  // that side, from the column before to the node
  GRD     // the outline, closed
};
inline std::vector<Point> geom_vn_cell_coords(const TurnedGrid& grid, int row, int column,
                                              CellPart part) {
  const auto before = [&](double rows, double columns) {
    return grid.node(row - rows, column - columns);
  };
  switch (part) {
    case CellPart::H:
      return {before(0, 0)};
    case CellPart::C:
      return {before(0.5, 0.5)};
    case CellPart::U:
      return {before(0.5, 0)};
    case CellPart::uFace:
      return {before(0, 0), before(1, 0)};
    case CellPart::V:
      return {before(0, 0.5)};
    case CellPart::vFace:
      return {before(0, 1), before(0, 0)};
    case CellPart::GRD:
      return {before(0, 0), before(1, 0), before(1, 1), before(0, 1), before(0, 0)};
  }
  return {};
}

// Makes an extent hold a block of cells. Columns and rows from 1, the last ones included; the first
// cell begins at the grid's origin.
inline void gisExtentAddCellBlock(Box& extent, const TurnedGrid& grid, int firstRow, int lastRow,
                                  int firstColumn, int lastColumn) {
  for (const int row : {firstRow - 1, lastRow})
    for (const int column : {firstColumn - 1, lastColumn}) extent.add(grid.node(row, column));
}

}  // namespace vortan
