/*
 * Finds the cells of a grid that a segment or a box covers, with cell 0 starting at coordinate 0.
 * Walk turns a segment so that the same code serves both axes, and turns its cells back to row and
 * column. gridline and gridline_5 take one walk along the longer axis; gridline_centres takes both
 * and keeps the one with more cells. The last functions clip cell ranges and work out steps
 * between two cells.
 */
#include "library/geometry/line_cells.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/geometry/compare.h"

namespace vortan {
namespace {

std::int64_t indexOf(double place, double size) {
  // floor and not a plain cast, which would put -0.5 with size 1 in cell 0 instead of -1.
  return static_cast<std::int64_t>(std::floor(place / size));
}
double middleOf(std::int64_t index, double size) {
  return (static_cast<double>(index) + 0.5) * size;
}

// A segment that is walked along one axis of the grid, cell by cell. Seen from it, x runs along
// this axis and y across.
class Walk {
 public:
  Walk(Point a, Point b, CellSize size, bool alongRows)
      : from(alongRows ? Point{a.y, a.x} : a),
        to(alongRows ? Point{b.y, b.x} : b),
        size_(alongRows ? CellSize{size.y, size.x} : size),
        alongRows_(alongRows) {}

  std::int64_t first() const { return indexOf(from.x, size_.x); }
  std::int64_t last() const { return indexOf(to.x, size_.x); }
  // Which part of the segment lies before the middle of a cell; 0 to 1 when it gets there. NaN when
  // it runs in parallel, on the middle.
  double before(std::int64_t index) const {
    return (middleOf(index, size_.x) - from.x) / (to.x - from.x);
  }
  double beforeAcross(Point end) const {
    return (middleOf(indexOf(end.y, size_.y), size_.y) - from.y) / (to.y - from.y);
  }
  bool isInLine(Point end) const {
    return compare_tol(middleOf(indexOf(end.x, size_.x), size_.x), end.x) == 0 ||
           compare_tol(middleOf(indexOf(end.y, size_.y), size_.y), end.y) == 0;
  }

  Cell cellAt(Point place) const {
    return cell(indexOf(place.x, size_.x), indexOf(place.y, size_.y));
  }
  Cell cellAt(double part) const {
    return cellAt(Point{from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part});
  }
  Cell cellInMiddle(std::int64_t index) const {
    const double y = from.y + (to.y - from.y) * before(index);
    return cell(index, indexOf(y, size_.y));
  }

  const Point from, to;

 private:
  Cell cell(std::int64_t along, std::int64_t across) const {
    return alongRows_ ? Cell{along, across} : Cell{across, along};
  }

  CellSize size_;
  bool alongRows_;
};

// A middle at the start is left out and one at the end counts, so two joined segments don't both
// take it. NaN fails too.
bool isWithin(double part) { return part > 0 && part <= 1; }

std::vector<Cell> cellsAlong(Point a, Point b, CellSize size, bool testsEnds) {
  std::vector<Cell> cells;
  // Keeps the divisor in before() from being 0: the longer axis then has a length.
  if (a == b) return cells;
  const Walk walk(a, b, size, std::abs(b.y - a.y) > std::abs(b.x - a.x));
  const std::int64_t first = walk.first(), last = walk.last(), step = first < last ? 1 : -1;
  cells.reserve(static_cast<std::size_t>(std::abs(last - first)) + 1);
  for (std::int64_t i = first;; i += step) {
    const Point end = i == first ? walk.from : walk.to;
    const bool isEnd = i == first || i == last;
    if (testsEnds && isEnd && walk.isInLine(end)) {
      cells.push_back(walk.cellAt(end));
    } else if (isWithin(walk.before(i))) {
      // In cells of 10, a line from (7, 4) to (28, 4) passes the middles 15 and 25 but not 5, so
      // column 0 is left out.
      cells.push_back(walk.cellInMiddle(i));
    } else if (const double part = walk.beforeAcross(end); isEnd && isWithin(part)) {
      // An end cell whose middle isn't reached along the walk may have it passed across. With
      // testsEnds the place must lie in the end's own cell.
      const Cell cell = walk.cellAt(part);
      if (!testsEnds || cell == walk.cellAt(end)) cells.push_back(cell);
    }
    if (i == last) return cells;
  }
}

}  // namespace

Cell cellOf(Point point, CellSize size) {
  return {indexOf(point.y, size.y), indexOf(point.x, size.x)};
}

std::vector<Cell> gridline_5(Point a, Point b, CellSize size) {
  return cellsAlong(a, b, size, true);
}

std::vector<Cell> gridline(Point a, Point b, CellSize size) {
  return cellsAlong(a, b, size, false);
}

std::vector<Cell> gridline_centres(Point a, Point b, CellSize size) {
  constexpr double shortest = 1e-4F;
  if (std::abs(a.x - b.x) < shortest && std::abs(a.y - b.y) < shortest) return {cellOf(a, size)};
  std::vector<Cell> best;
  for (const bool alongRows : {false, true}) {
    const Walk walk(a, b, size, alongRows);
    const std::int64_t last = walk.last(), step = walk.first() < last ? 1 : -1;
    std::vector<Cell> cells;
    for (std::int64_t i = walk.first();; i += step) {
      const double part = walk.before(i);
      // Unlike isWithin, this takes a middle at the start too. A segment that passes no middle
      // gives an empty result.
      if (part >= 0 && part <= 1) cells.push_back(walk.cellInMiddle(i));
      if (i == last) break;
    }
    if (cells.size() > best.size()) best = std::move(cells);
  }
  return best;
}

BoxCells bounding_box_cells(std::span<const Point> points, CellSize size, std::int64_t rows,
                            std::int64_t columns) {
  // The last index -1 lies before the first, so loops over the range do nothing. A box outside the
  // grid gives such a range too: first row 12 of 10 rows gives 12 to 9.
  if (points.empty()) return {{0, -1, 0, -1}, {0, 0, 0, 0}};
  const Box box = boxAround(points);
  const Cell first = cellOf({box.minX, box.minY}, size);
  const Cell last = cellOf({box.maxX, box.maxY}, size);
  return {{std::max<std::int64_t>(first.row, 0), std::min(last.row, rows - 1),
           std::max<std::int64_t>(first.column, 0), std::min(last.column, columns - 1)},
          box};
}

CellSteps cell_steps(Cell from, Cell to) {
  for (const auto index : {&Cell::row, &Cell::column}) {
    // A negative index takes the other cell's, so there is no step in that direction. If both are
    // negative, they become equal.
    if (from.*index < 0) from.*index = to.*index;
    if (to.*index < 0) to.*index = from.*index;
  }
  return cell_steps_scaled(from, to, static_cast<double>(to.column - from.column),
                           static_cast<double>(to.row - from.row));
}

CellSteps cell_steps_scaled(Cell from, Cell to, double columnExtent, double rowExtent) {
  // The direction with more cells sets the count: from cell_steps, 5 columns and 2 rows apart give
  // 6 cells with steps of 1 and 0.4.
  const std::int64_t steps =
      std::max(std::abs(to.column - from.column), std::abs(to.row - from.row));
  if (steps == 0) return {1, 0, 0};
  return {steps + 1, columnExtent / static_cast<double>(steps),
          rowExtent / static_cast<double>(steps)};
}

}  // namespace vortan
