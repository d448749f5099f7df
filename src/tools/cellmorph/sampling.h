// How operations look at a grid around a point and along a line.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "common/geometry/point.h"
#include "common/geometry/polygon_cells.h"
#include "common/text/text.h"
#include "grid/grid.h"

namespace vortan::cellmorph {

Point cellCentre(const GridHeader& grid, Cell cell);

// The 12-sided polygon, closed, within which a point searches; its first corner lies due north.
std::array<Point, 13> searchPolygon(Point centre, float radius);

// The points that its cells stand for.
Lattice latticeOf(const GridHeader& grid, double place);

// Whether all of a region does, but for rounding.
bool liesInGrid(std::span<const Point> ring, const GridHeader& grid);
// Whether the box around a region shares an area with it.
bool meetsGrid(std::span<const Point> ring, const GridHeader& grid);

// Calls visit(row, column) for each cell that holds data and whose point lies inside the polygon:
// row by row from the lowest, from left to right.
template <typename Visit>
void forEachCellInside(const Grid& grid, std::span<const Point> ring, double place, Visit visit,
                       Edges edges = Edges::facingLeft) {
  CellFinder finder(latticeOf(grid, place), edges);
  for (const CellRun& run : finder.grid_inside_polygon({ring}))
    for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column)
      if (hasValue(grid.at(run.row, column))) visit(run.row, column);
}

// One value from several cells: the highest, the lowest or the mean, as words like "max" say.
class Choice {
 public:
  explicit Choice(std::string_view options)
      : highest_(strContainsNoCase(options, "Max")),
        lowest_(!highest_ && strContainsNoCase(options, "Min")) {}

  void add(float value, Cell cell) {
    sum_ += value;
    if (count_++ > 0 && !(highest_ ? value > extreme_ : value < extreme_)) return;
    extreme_ = value;
    cell_ = cell;
  }
  int count() const { return count_; }
  // The cell of the highest or lowest value; none for a mean.
  std::optional<Cell> cell() const {
    return (highest_ || lowest_) && count_ > 0 ? std::optional(cell_) : std::nullopt;
  }
  float value() const {
    if (count_ == 0) return noValue;
    return cell() ? extreme_ : static_cast<float>(sum_ / count_);
  }

 private:
  bool highest_, lowest_;
  int count_ = 0;
  double sum_ = 0;
  float extreme_ = 0;
  Cell cell_{};
};

// insertVertices for a line of a layer, counted from 1. Ends the run when it would never end.
template <typename Real>
std::vector<Point> withVerticesInserted(std::span<const Point> line, Real spacing,
                                        std::int64_t number);

// Samples along a straight line through an origin, one cell size apart.
struct Samples {
  std::int64_t first, last;  // numbers; 0 is the origin, positive ones lie in the line's direction
};
struct Transect {
  Point origin;
  float cosine, sine;
  double step;

  // Across a line, to the left of its direction in degrees.
  Transect(Point from, float lineDirection, const GridHeader& grid);
  Point at(std::int64_t sample) const;
  // Those that may lie in the grid.
  Samples within(const GridHeader& grid, Samples samples) const;
};
// How many samples reach as far as a distance.
std::int64_t samplesTo(float distance, const GridHeader& grid);

// Calls visit(value, cell, position) for the samples that fall on cells with data.
template <typename Visit>
void forEachSample(const Grid& grid, const Transect& transect, Samples samples, Visit visit) {
  const auto [first, last] = transect.within(grid, samples);
  for (std::int64_t i = first; i <= last; ++i) {
    const Point p = transect.at(i);
    const Cell cell = cellWithNearestCorner(grid, p.x, p.y);
    if (!holdsCell(grid, cell)) continue;
    const float value = grid.at(cell.row, cell.column);
    if (hasValue(value)) visit(value, cell, p);
  }
}

}  // namespace vortan::cellmorph
