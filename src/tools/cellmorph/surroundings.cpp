#include "tools/cellmorph/surroundings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <tuple>

#include "common/geometry/measures.h"
#include "common/geometry/polygon.h"
#include "tools/cellmorph/cells.h"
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
      const auto highest = static_cast<double>(count + 1);
      return static_cast<std::int64_t>(std::max(-2.0, std::min(highest, cells)));  // NaN as well
    };
    first = std::max<std::int64_t>(index(coordinate - radius) - 1, 0);
    middle = std::clamp<std::int64_t>(index(coordinate), 0, count - 1);
    last = std::min(index(coordinate + radius) + 1, count - 1);
  }
};

// Goes outwards from the point and stops where nothing nearer can follow.
class ClosestSearch {
 public:
  ClosestSearch(const Grid& grid, const DataCells& data, Point point, float radius)
      : position_{grid, point},
        data_(data),
        polygon_(searchPolygon(point, radius)),
        columns_(point.x, radius, grid.xll, grid.dx, grid.columns) {}

  // False when this row and all beyond it are too far away.
  bool searchRow(std::int64_t row) {
    const double dy = position_.cell(row, 0).corner.y - position_.point.y;
    if (std::abs(static_cast<float>(dy)) > std::get<0>(order_)) return false;
    const auto [first, middle, last] = columns_;
    for (auto column = data_.eastwards(row, middle, last); column <= last && goOn(row, column);)
      column = data_.eastwards(row, column + 1, last);
    for (auto column = data_.westwards(row, middle - 1, first);
         column >= first && goOn(row, column);)
      column = data_.westwards(row, column - 1, first);
    return true;
  }
  const std::optional<NearCell>& result() const { return best_; }

 private:
  bool goOn(std::int64_t row, std::int64_t column) {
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
  const DataCells& data_;
  std::array<Point, 13> polygon_;
  Reach columns_;
  std::optional<NearCell> best_;
  std::tuple<float, std::int64_t, std::int64_t> order_{std::numeric_limits<float>::max(), 0, 0};
};

}  // namespace

DataCells::DataCells(const Grid& grid)
    : rowWords_((grid.columns + 63) / 64), bits_(static_cast<std::size_t>(grid.rows * rowWords_)) {
  forRows(grid, [&](std::int64_t row) {
    std::uint64_t* const words = bits_.data() + row * rowWords_;
    std::int64_t column = 0;
    for (const float value : grid.row(row)) {
      words[column / 64] |= std::uint64_t{hasValue(value)} << (column % 64);
      ++column;
    }
  });
}

std::int64_t DataCells::eastwards(std::int64_t row, std::int64_t column, std::int64_t last) const {
  const std::uint64_t* const words = wordsOf(row);
  while (column <= last) {
    const std::uint64_t rest = words[column / 64] >> (column % 64);
    if (rest != 0) return column + std::countr_zero(rest);
    column += 64 - column % 64;
  }
  return column;
}

std::int64_t DataCells::westwards(std::int64_t row, std::int64_t column, std::int64_t last) const {
  const std::uint64_t* const words = wordsOf(row);
  while (column >= last) {
    const std::uint64_t rest = words[column / 64] << (63 - column % 64);
    if (rest != 0) return column - std::countl_zero(rest);
    column -= column % 64 + 1;
  }
  return column;
}

std::optional<NearCell> closestCell(const Grid& grid, const DataCells& data, Point point,
                                    float radius) {
  const Reach rows(point.y, radius, grid.yll, grid.dx, grid.rows);
  ClosestSearch search(grid, data, point, radius);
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
