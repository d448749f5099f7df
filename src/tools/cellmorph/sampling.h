// How operations look at a grid around a point and along a line.
#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "common/geometry/point.h"
#include "common/geometry/polygon.h"
#include "grid/grid.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Reads the first input grid. Operations that take no further one say so with requireOneGrid.
Grid readInputGrid(const Settings& settings);
void requireOneGrid(const Settings& settings);

Point cellCentre(const GridHeader& grid, Cell cell);

// The 12-sided polygon, closed, within which a point searches; its first corner lies due north.
std::array<Point, 13> searchPolygon(Point centre, float radius);

// Calls visit(row, column) for each cell that holds data and whose point lies inside the polygon:
// row by row from the lowest, from left to right.
template <typename Visit>
void forEachCellInside(const Grid& grid, std::span<const Point> ring, double place, Visit visit) {
  const Lattice lattice{{grid.xll, grid.yll}, grid.dx, grid.dx, place};
  const float none = grid.noDataValue();
  for (const CellRun& run : runsInside(Polygon{ring}, lattice, grid.rows, grid.columns))
    for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column)
      if (grid.at(run.row, column) != none) visit(run.row, column);
}

// The line with further vertices, so that equal parts no longer than `spacing` replace each segment
// that is longer. None are added when the spacing is 0 or negative.
std::vector<Point> insertVertices(std::span<const Point> line, float spacing);

// Directions at a vertex, in degrees counter-clockwise from east: along the line and to its left.
float directionAt(std::span<const Point> line, std::size_t vertex);
inline float crossDirectionAt(std::span<const Point> line, std::size_t vertex) {
  return directionAt(line, vertex) + 90;
}
// Whether an inner vertex stands where the one before it does, which leaves its direction in doubt.
bool isDuplicateVertex(std::span<const Point> line, std::size_t vertex);

// Points along a straight line, one cell size apart, on both sides of its origin.
struct Transect {
  Point origin;
  float cosine, sine;
  double step;

  Transect(Point from, float direction, const GridHeader& grid);
  Point at(int sample) const;
};

// Calls visit(value, cell, position) for the samples `first` to `last` that fall on cells with
// data.
template <typename Visit>
void forEachSample(const Grid& grid, const Transect& transect, int first, int last, Visit visit) {
  for (int i = first; i <= last; ++i) {
    const Point p = transect.at(i);
    const Cell cell = cellWithNearestCorner(grid, p.x, p.y);
    if (!holdsCell(grid, cell)) continue;
    const float value = grid.at(cell.row, cell.column);
    if (value != grid.noDataValue()) visit(value, cell, p);
  }
}

}  // namespace vortan::cellmorph
