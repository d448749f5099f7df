#include "common/geometry/polygon_cells.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "common/files/run.h"
#include "common/geometry/segments.h"
#include "common/geometry/triangle.h"
#include "host/console.h"

namespace vortan {
namespace {

// The number of whole cells before a coordinate.
template <typename Real>
std::int64_t wholeCells(Real coordinate, Real size) {
  constexpr Real limit = 1e15f;
  return static_cast<std::int64_t>(std::clamp(coordinate * (1 / size), -limit, limit));
}

// `below` widens the box by one cell downwards and to the left.
template <typename Real>
CellBox boxOf(const CellFrame<Real>& frame, const PolygonOf<Real>& polygon, int below) {
  if (polygon.points.empty()) return {};
  const auto [left, right] = std::ranges::minmax(polygon.points, {}, &PointOf<Real>::x);
  const auto [bottom, top] = std::ranges::minmax(polygon.points, {}, &PointOf<Real>::y);
  const auto first = [&](Real coordinate, Real size, std::int64_t margin) {
    return std::max({wholeCells(coordinate, size) - below, margin - 1, std::int64_t{0}});
  };
  const auto last = [&](Real coordinate, Real size, std::int64_t end) {
    return std::min(wholeCells(coordinate, size), end - 1);
  };
  return {first(bottom.y, frame.dy, frame.rowMargin),
          last(top.y, frame.dy, frame.rows - frame.rowMargin),
          first(left.x, frame.dx, frame.columnMargin),
          last(right.x, frame.dx, frame.columns - frame.columnMargin)};
}

template <typename Real>
void clearBox(const CellFrame<Real>& frame, const CellBox& box, std::span<char> marks) {
  for (std::int64_t row = box.firstRow; row <= box.lastRow; ++row)
    std::fill(&marks[frame.index(row, box.firstColumn)],
              &marks[frame.index(row, box.lastColumn)] + 1, '\0');
}

// The array that an operation needs and doesn't have.
std::string_view missingArray(const CellOperation& operation) {
  using enum CellOperation::Kind;
  if (operation.kind == none) return {};
  if (operation.kind == integer) return operation.ig.empty() ? "ig" : "";
  if (operation.rg.empty()) return "rg";
  return operation.kind == interpolate && operation.z.size() < 3 ? "z" : "";
}

template <typename Real>
class CellChange {
 public:
  CellChange(const CellFrame<Real>& frame, const PolygonOf<Real>& polygon,
             const CellOperation& operation)
      : frame_(frame), operation_(operation), kind_(operation.kind) {
    using enum CellOperation::Kind;
    const bool triangle = polygon.points.size() == 4 && polygon.ringCount() == 1;
    if (kind_ == interpolate && !triangle) kind_ = none;
    if (kind_ == none) return;
    if (const std::string_view missing = missingArray(operation); !missing.empty()) {
      printLine("Should not be here!! Trying to modify an undifined array '", missing,
                "' in subroutine fill_grid_inside_polygon_op.");
      failRun();
    }
    if (kind_ != interpolate) return;
    triangle_ = {polygon.points[0], polygon.points[1], polygon.points[2],
                 operation.z[0],    operation.z[1],    operation.z[2]};
  }

  void operator()(std::int64_t row, std::int64_t column) const {
    using enum CellOperation::Kind;
    const std::size_t cell = frame_.index(row, column);
    const auto put = [&](auto& target, auto value) {
      target = operation_.add ? target + value : value;
    };
    if (kind_ == integer)
      put(operation_.ig[cell], static_cast<std::int32_t>(std::lround(operation_.value)));
    if (kind_ == constant) put(operation_.rg[cell], operation_.value);
    if (kind_ == interpolate)
      put(operation_.rg[cell], interpolate_triangle_tol({static_cast<Real>(column + 1) * frame_.dx,
                                                         static_cast<Real>(row + 1) * frame_.dy},
                                                        triangle_));
  }

 private:
  const CellFrame<Real>& frame_;
  const CellOperation& operation_;
  CellOperation::Kind kind_;
  TriangleOf<Real> triangle_{};
};

template <typename Real>
void findCrossings(const CellFrame<Real>& frame, const PolygonOf<Real>& polygon, const CellBox& box,
                   std::vector<RowCrossing<Real>>& crossings) {
  crossings.clear();
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const auto [low, high] = std::minmax(ring[i - 1].y, ring[i].y);
      const std::int64_t first = std::max(wholeCells(low, frame.dy), box.firstRow);
      const std::int64_t last = std::min(wholeCells(high, frame.dy) - 1, box.lastRow);
      for (std::int64_t row = first; row <= last; ++row) {
        const Real y = static_cast<Real>(row + 1) * frame.dy;
        crossings.push_back({row, crossingAt(ring[i - 1], ring[i], y) / frame.dx});
      }
    }
  }
  std::ranges::sort(crossings, [](const auto& a, const auto& b) {
    return a.row != b.row ? a.row < b.row : a.position < b.position;
  });
}

// The cell whose point lies on the crossing, else the one before or the one after it.
template <typename Real>
std::int64_t columnAt(Real position, const CellBox& box, int after) {
  const Real within = std::clamp(position, static_cast<Real>(box.firstColumn),
                                 static_cast<Real>(box.lastColumn + 2));
  const bool onPoint =
      compare_tol(static_cast<float>(position), static_cast<float>(std::round(position))) == 0;
  return (onPoint ? std::lround(within) : static_cast<std::int64_t>(within) + after) - 1;
}

}  // namespace

template <typename Real>
CellBox grid_inside_polygon(const CellFrame<Real>& frame, const PolygonOf<Real>& polygon,
                            std::span<char> inside, std::vector<RowCrossing<Real>>& work,
                            bool clear, const CellOperation& operation) {
  CellBox box = boxOf(frame, polygon, 0);
  if (box.empty()) return box;
  if (clear) clearBox(frame, box, inside);
  const CellChange<Real> change(frame, polygon, operation);
  findCrossings(frame, polygon, box, work);
  std::int64_t done = 0;  // the last column seen to in this row: two parts may share a point
  for (std::size_t i = 0; i + 1 < work.size(); i += 2) {
    const std::int64_t row = work[i].row;
    if (i == 0 || work[i - 1].row != row) done = box.firstColumn - 1;
    const std::int64_t last = std::min(columnAt(work[i + 1].position, box, 0), box.lastColumn);
    for (std::int64_t column = std::max(columnAt(work[i].position, box, 1), done + 1);
         column <= last; ++column) {
      inside[frame.index(row, column)] = 1;
      change(row, column);
      ++box.count;
      done = column;
    }
  }
  return box;
}
template CellBox grid_inside_polygon(const CellFrame<float>&, const PolygonOf<float>&,
                                     std::span<char>, std::vector<RowCrossing<float>>&, bool,
                                     const CellOperation&);
template CellBox grid_inside_polygon(const CellFrame<double>&, const PolygonOf<double>&,
                                     std::span<char>, std::vector<RowCrossing<double>>&, bool,
                                     const CellOperation&);

CellBox grid_touched_by_polygon(const CellFrame<float>& frame, const PolygonOf<float>& polygon,
                                std::span<char> inside, std::span<char> nodes, bool clear) {
  using Corner = PointOf<float>;
  const auto node = [&](std::int64_t row, std::int64_t column) {
    return Corner{static_cast<float>(column) * frame.dx, static_cast<float>(row) * frame.dy};
  };
  const auto mark = [&](std::int64_t row, std::int64_t column) -> char& {
    return nodes[static_cast<std::size_t>(row * (frame.columns + 1) + column)];
  };
  const auto markCell = [&](std::int64_t row, std::int64_t column) {
    if (row < frame.rows && column < frame.columns) inside[frame.index(row, column)] = 1;
  };
  const auto touchedBySide = [&](Corner a, Corner b) {
    for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
      const auto ring = polygon.ring(r);
      for (std::size_t i = 1; i < ring.size(); ++i)
        if (segments_intersect(ring[i - 1], ring[i], a, b)) return true;
    }
    return false;
  };

  CellBox box = boxOf(frame, polygon, 1);
  if (box.empty()) return box;
  if (clear) {
    clearBox(frame, box, inside);
    for (std::int64_t row = box.firstRow; row <= box.lastRow + 1; ++row)
      std::fill(&mark(row, box.firstColumn), &mark(row, box.lastColumn + 1) + 1, '\0');
  }
  const auto markWhole = [&](std::int64_t row, std::int64_t column) {
    markCell(row, column);
    for (const std::int64_t up : {0, 1})
      for (const std::int64_t right : {0, 1}) mark(row + up, column + right) = 1;
  };
  for (std::int64_t row = box.firstRow; row <= box.lastRow; ++row) {
    for (std::int64_t column = box.firstColumn; column <= box.lastColumn; ++column) {
      const Corner lowerLeft = node(row, column), lowerRight = node(row, column + 1);
      const Corner upperLeft = node(row + 1, column), upperRight = node(row + 1, column + 1);
      const Corner centre{(static_cast<float>(column) + 0.5f) * frame.dx,
                          (static_cast<float>(row) + 0.5f) * frame.dy};
      if (inside_polygon(centre, polygon)) markWhole(row, column);
      if (touchedBySide(lowerRight, upperRight)) {
        markCell(row, column);
        markCell(row, column + 1);
        mark(row, column + 1) = mark(row + 1, column + 1) = 1;
      }
      if (touchedBySide(upperLeft, upperRight)) {
        markCell(row, column);
        markCell(row + 1, column);
        mark(row + 1, column) = mark(row + 1, column + 1) = 1;
      }
      if (inside[frame.index(row, column)] == 1) continue;
      const std::array outline{lowerLeft, lowerRight, upperRight, upperLeft, lowerLeft};
      if (std::ranges::any_of(polygon.points, [&](Corner vertex) {
            return inside_polygon(vertex, PolygonOf<float>{outline});
          }))
        markWhole(row, column);
    }
  }
  for (std::int64_t row = box.firstRow; row <= box.lastRow; ++row)
    box.count += std::count(&inside[frame.index(row, box.firstColumn)],
                            &inside[frame.index(row, box.lastColumn)] + 1, 1);
  return box;
}

}  // namespace vortan
