// The cells of a regular grid that lie inside polygons.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/geometry/box.h"
#include "common/geometry/polygon.h"

namespace vortan {

// Each cell of a grid stands for one of its points. Rows and columns count from 0 at the lower
// left.
struct Lattice {
  static constexpr double centre = 0.5;
  static constexpr double upperRightCorner = 1;

  Point origin{};  // lower left corner of the grid
  double dx = 1, dy = 1;
  std::int64_t rows = 0, columns = 0;
  double place = centre;  // of the point in its cell

  double x(std::int64_t column) const {
    return origin.x + (static_cast<double>(column) + place) * dx;
  }
  double y(std::int64_t row) const { return origin.y + (static_cast<double>(row) + place) * dy; }
  Point point(std::int64_t row, std::int64_t column) const { return {x(column), y(row)}; }
};

// Which points on the boundary are inside.
enum class Edges {
  facingLeft,   // those of inside_polygon
  facingRight,  // or up, also those that miss a side by rounding only: a region along the lines
                // between cells has the upper right corners of exactly its own cells
  leftAndRight  // also those that miss a side by rounding only; of level sides only the upper ones
};

// Cells beside one another, both ends included.
struct CellRun {
  std::int64_t row, firstColumn, lastColumn;
};

// Finds cells for one polygon after the other, in the same memory.
class CellFinder {
 public:
  explicit CellFinder(const Lattice& lattice, Edges edges = Edges::facingLeft)
      : lattice_(lattice), edges_(edges) {}

  // Row by row from the lowest, from left to right; valid until the next call.
  std::span<const CellRun> grid_inside_polygon(const Polygon& polygon);

 private:
  // Where the boundary meets a row: the first column inside when a polygon begins here, the last
  // one when it ends here.
  struct Crossing {
    std::int64_t row, first, last;
    auto operator<=>(const Crossing&) const = default;
  };
  void addCrossings(const PolygonSide<double>& side);
  void addSnappedCrossings(const PolygonSide<double>& side);
  Crossing crossing(const PolygonSide<double>& side, std::int64_t row) const;

  Lattice lattice_;
  Edges edges_;
  std::vector<Crossing> crossings_;
  std::vector<CellRun> runs_;
};

// The box around points, in columns and rows from the grid's lower left corner. Where it misses a
// line between cells by rounding only, it lies on the line.
Box boxInCells(const Lattice& lattice, std::span<const Point> points);

// Marks every cell of which the polygon touches any part, and the corners of those parts: `nodes`
// has one row and one column more than the grid.
void grid_touched_by_polygon(const Polygon& polygon, const Lattice& lattice, std::span<char> cells,
                             std::span<char> nodes);

}  // namespace vortan
