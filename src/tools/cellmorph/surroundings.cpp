#include "tools/cellmorph/surroundings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <tuple>

#include "common/geometry/measures.h"
#include "common/geometry/polygon.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

struct Position {
  const Grid& grid;
  Point point;

  NearCell cell(std::int64_t row, std::int64_t column) const {
    const Point corner{grid.xll + static_cast<double>(column + 1) * grid.dx,
                       grid.yll + static_cast<double>(row + 1) * grid.dx};
    return {grid.at(row, column), point_distance(corner, point), corner};
  }
};

// Rows or columns within reach of a coordinate, and the one that holds it or is nearest to it.
struct Reach {
  std::int64_t first, middle, last;

  Reach(double coordinate, float radius, double origin, double dx, std::int64_t count) {
    const auto index = [&](double at) {
      const double cells = std::floor((at - origin) / dx);
      return static_cast<std::int64_t>(std::clamp(cells, -2.0, static_cast<double>(count + 1)));
    };
    first = std::max<std::int64_t>(index(coordinate - radius) - 1, 0);
    middle = std::clamp<std::int64_t>(index(coordinate), 0, count - 1);
    last = std::min(index(coordinate + radius) + 1, count - 1);
  }
};

// Goes outwards from the point and stops where nothing nearer can follow.
class ClosestSearch {
 public:
  ClosestSearch(const Grid& grid, Point point, float radius)
      : position_{grid, point},
        polygon_(searchPolygon(point, radius)),
        columns_(point.x, radius, grid.xll, grid.dx, grid.columns) {}

  // False when this row and all beyond it are too far away.
  bool searchRow(std::int64_t row) {
    const double dy = position_.cell(row, 0).corner.y - position_.point.y;
    if (std::abs(static_cast<float>(dy)) > std::get<0>(order_)) return false;
    for (auto column = columns_.middle; column <= columns_.last && goOn(row, column);) ++column;
    for (auto column = columns_.middle - 1; column >= columns_.first && goOn(row, column);)
      --column;
    return true;
  }
  const std::optional<NearCell>& result() const { return best_; }

 private:
  bool goOn(std::int64_t row, std::int64_t column) {
    if (position_.grid.at(row, column) == position_.grid.noDataValue()) return true;
    const NearCell cell = position_.cell(row, column);
    if (cell.distance > std::get<0>(order_)) return false;
    const auto order = std::make_tuple(cell.distance, row, column);
    if (order < order_ && inside_polygon(cell.corner, Polygon{polygon_})) {
      best_ = cell;
      order_ = order;
    }
    return true;
  }

  Position position_;
  std::array<Point, 13> polygon_;
  Reach columns_;
  std::optional<NearCell> best_;
  std::tuple<float, std::int64_t, std::int64_t> order_{std::numeric_limits<float>::max(), 0, 0};
};

}  // namespace

std::optional<NearCell> closestCell(const Grid& grid, Point point, float radius) {
  const Reach rows(point.y, radius, grid.yll, grid.dx, grid.rows);
  ClosestSearch search(grid, point, radius);
  for (auto row = rows.middle; row <= rows.last && search.searchRow(row);) ++row;
  for (auto row = rows.middle - 1; row >= rows.first && search.searchRow(row);) --row;
  return search.result();
}

ExtremeCells extremeCells(const Grid& grid, Point point, float radius) {
  const Position position{grid, point};
  ExtremeCells found;
  forEachCellInside(grid, searchPolygon(point, radius), Lattice::upperRightCorner,
                    [&](std::int64_t row, std::int64_t column) {
                      const float value = grid.at(row, column);
                      if (!found.lowest || value < found.lowest->value)
                        found.lowest = position.cell(row, column);
                      if (!found.highest || value > found.highest->value)
                        found.highest = position.cell(row, column);
                    });
  return found;
}

}  // namespace vortan::cellmorph
