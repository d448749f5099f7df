/*
 * Turns polygons into sets of grid cells in two ways. CellFinder collects where the sides meet the
 * points' line in each row, sorts these crossings and joins them in pairs into runs of columns;
 * its Edges value settles how a crossing on a point counts. The touch test instead converts the
 * polygon to units of cells, so that each cell is a unit square, and tries the cells around its
 * box one by one.
 */
#include "common/geometry/polygon_cells.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/geometry/compare.h"
#include "common/geometry/segments.h"

namespace vortan {
namespace {

// A whole number from a position that may lie anywhere, or be no number at all.
std::int64_t wholeWithin(double position, std::int64_t lowest, std::int64_t highest) {
  // The negated test sends NaN to the lowest value. Both limits come before the cast, which is
  // undefined for numbers that don't fit.
  if (!(position > static_cast<double>(lowest))) return lowest;
  if (position > static_cast<double>(highest)) return highest;
  return static_cast<std::int64_t>(position);
}

// Positions in rows and columns from the first point of the grid.
double columnAt(const Lattice& lattice, double x) {
  return (x - lattice.origin.x) / lattice.dx - lattice.place;
}
double rowAt(const Lattice& lattice, double y) {
  return (y - lattice.origin.y) / lattice.dy - lattice.place;
}

// Rounding doesn't decide on which side of a whole number a position lies.
double snapped(double position, double cellSize) {
  constexpr double sixDecimals = 1e-6;  // many files have no more, which counts in degrees
  // A millionth of a unit is a larger share of a smaller cell: for cells of 0.001 it is 0.001 of a
  // cell, so 6.9995 becomes 7; for cells of 1 the lower limit of 1e-5 applies.
  const double rounding = std::clamp(sixDecimals / cellSize, 1e-5, 0.01);
  const double nearest = std::round(position);
  return std::abs(position - nearest) < rounding ? nearest : position;
}

// In columns and rows from the grid's lower left corner.
Point inCells(const Lattice& lattice, Point p) {
  return {snapped((p.x - lattice.origin.x) / lattice.dx, lattice.dx),
          snapped((p.y - lattice.origin.y) / lattice.dy, lattice.dy)};
}

// The first column whose point the side reaches. The division finds it but for rounding; the test
// that single points use decides.
std::int64_t firstReached(const PolygonSide<double>& side, const Lattice& lattice, double y) {
  const double part = (y - side.low.y) / (side.high.y - side.low.y);
  const double x = side.low.x + (side.high.x - side.low.x) * part;
  std::int64_t column = wholeWithin(columnAt(lattice, x), 0, lattice.columns);
  // Stepping left and then right from the estimate finds the border because the answer changes
  // only once along a row. The result is `columns` when no point is reached.
  const auto reached = [&](std::int64_t c) { return side.reaches({lattice.x(c), y}); };
  while (column > 0 && reached(column - 1)) --column;
  while (column < lattice.columns && !reached(column)) ++column;
  return column;
}

}  // namespace

CellFinder::Crossing CellFinder::crossing(const PolygonSide<double>& side, std::int64_t row) const {
  const double y = lattice_.y(row);
  if (edges_ == Edges::facingLeft) {
    const std::int64_t first = firstReached(side, lattice_, y);
    return {row, first, first - 1};
  }
  const double column = columnAt(lattice_, crossingAt(side.low, side.high, y));
  const double nearest = std::round(column);
  const bool onPoint = compare_tol(static_cast<float>(column), static_cast<float>(nearest)) == 0;
  // A crossing at 3.4 gives first 4 and last 3; at 3 both are 3, so the point counts whether the
  // polygon begins or ends there. The limits differ by one so that a run wholly left of the grid
  // is empty, from 0 to -1.
  return {row, wholeWithin(onPoint ? nearest : std::ceil(column), 0, lattice_.columns),
          wholeWithin(onPoint ? nearest : std::floor(column), -1, lattice_.columns - 1)};
}

void CellFinder::addSnappedCrossings(const PolygonSide<double>& side) {
  const double low = snapped(rowAt(lattice_, side.low.y), lattice_.dy);
  const double high = snapped(rowAt(lattice_, side.high.y), lattice_.dy);
  const std::int64_t end = wholeWithin(std::floor(high) + 1, 0, lattice_.rows);
  // Runs from above low up to and including high, so it is empty when both snap to the same
  // height, and the division never meets 0.
  for (auto row = wholeWithin(std::floor(low) + 1, 0, lattice_.rows); row < end; ++row) {
    const double part = (static_cast<double>(row) - low) / (high - low);
    const double x = std::lerp(side.low.x, side.high.x, part);
    const double column = std::floor(snapped(columnAt(lattice_, x), lattice_.dx));
    const std::int64_t first = wholeWithin(column + 1, 0, lattice_.columns);
    crossings_.push_back({row, first, first - 1});
  }
}

void CellFinder::addCrossings(const PolygonSide<double>& side) {
  if (edges_ == Edges::facingRight) return addSnappedCrossings(side);
  const double low = side.low.y, high = side.high.y;
  constexpr double rounding = 0.001;  // of a row, far more than there is
  // Deliberately a little too wide, as the division rounds; the comparison of heights in the loop
  // decides.
  const std::int64_t first = wholeWithin(rowAt(lattice_, low) - rounding, 0, lattice_.rows);
  const std::int64_t end = wholeWithin(rowAt(lattice_, high) + 1 + rounding, 0, lattice_.rows);
  for (std::int64_t row = first; row < end; ++row) {
    const double y = lattice_.y(row);
    const bool crosses = edges_ == Edges::facingLeft ? side.crosses(y) : low < y && y <= high;
    if (crosses) crossings_.push_back(crossing(side, row));
  }
}

std::span<const CellRun> CellFinder::grid_inside_polygon(const Polygon& polygon) {
  crossings_.clear();
  runs_.clear();
  forEachSide(polygon, [&](const PolygonSide<double>& side) { addCrossings(side); });
  std::ranges::sort(crossings_);
  for (std::size_t i = 0; i + 1 < crossings_.size(); i += 2) {  // a closed ring crosses in pairs
    // The first column comes from the opening crossing, the last from the closing one: (2, 1), (6,
    // 5), (8, 7), (11, 10) give the runs 2 to 5 and 8 to 10, without the hole between.
    auto [row, first, last] = crossings_[i];
    last = crossings_[i + 1].last;
    if (!runs_.empty() && runs_.back().row == row)  // two parts may share a point
      first = std::max(first, runs_.back().lastColumn + 1);
    if (first <= last) runs_.push_back({row, first, last});
  }
  return runs_;
}

Box boxInCells(const Lattice& lattice, std::span<const Point> points) {
  const Box box = boxAround(points);
  const Point low = inCells(lattice, {box.minX, box.minY});
  const Point high = inCells(lattice, {box.maxX, box.maxY});
  return {low.x, high.x, low.y, high.y};
}

void grid_touched_by_polygon(const Polygon& region, const Lattice& lattice, std::span<char> cells,
                             std::span<char> nodes) {
  std::vector<Point> points(region.points.size());
  std::ranges::transform(region.points, points.begin(),
                         [&](Point p) { return inCells(lattice, p); });
  const Polygon polygon{points, region.ringStarts};
  const auto touches = [&](Point a, Point b) {
    const Box box = boxAround(std::array{a, b});  // other segments on the same line pass the test
    for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
      const auto ring = polygon.ring(r);
      for (std::size_t i = 1; i < ring.size(); ++i)
        if (boxAround(ring.subspan(i - 1, 2)).touches(box) &&
            segments_intersect(ring[i - 1], ring[i], a, b))
          return true;
    }
    return false;
  };
  const auto visit = [&](std::int64_t row, std::int64_t column) {
    const Point low{static_cast<double>(column), static_cast<double>(row)};
    const Point high{low.x + 1, low.y + 1};
    const std::array outline{low, Point{high.x, low.y}, high, Point{low.x, high.y}, low};
    const std::int64_t node = row * (lattice.columns + 1) + column;
    // In the order of the outline. A row of nodes has columns + 1 entries, so the upper right
    // corner comes columns + 2 after the lower left.
    const std::array corners{node, node + 1, node + lattice.columns + 2, node + lattice.columns + 1,
                             node};
    char& cell = cells[static_cast<std::size_t>(row * lattice.columns + column)];
    const auto mark = [&](std::size_t side) {
      cell = nodes[static_cast<std::size_t>(corners[side])] =
          nodes[static_cast<std::size_t>(corners[side + 1])] = 1;
    };
    for (std::size_t side = 0; side < 4; ++side)
      if (touches(outline[side], outline[side + 1])) mark(side);
    const auto isInCell = [&](Point p) { return inside_polygon(p, Polygon{outline}); };
    // Covers what can leave all four sides untouched: the cell lies within the polygon, or the
    // polygon within the cell. The lower and upper side together have all four corners.
    if (inside_polygon(segment_midpoint(low, high), polygon) ||
        (cell == 0 && std::ranges::any_of(polygon.points, isInCell)))
      for (const std::size_t side : {0, 2}) mark(side);
  };

  // Cells beside the box are tried too, since a polygon that ends on a line touches the cells on
  // both sides of it: heights 2 to 3 need rows 1 to 3.
  const Box box = boxAround(points);
  const std::int64_t endRow = wholeWithin(box.maxY + 1, 0, lattice.rows);
  const std::int64_t endColumn = wholeWithin(box.maxX + 1, 0, lattice.columns);
  for (auto row = wholeWithin(box.minY - 1, 0, lattice.rows); row < endRow; ++row)
    for (auto column = wholeWithin(box.minX - 1, 0, lattice.columns); column < endColumn; ++column)
      visit(row, column);
}

}  // namespace vortan
