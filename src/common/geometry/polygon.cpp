#include "common/geometry/polygon.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/measures.h"

namespace vortan {
namespace {

constexpr float onLine = 1e-6f;  // twice the area of the triangle that a point forms with a side

// A whole number from a position that may lie anywhere, or be no number at all.
std::int64_t wholeWithin(double position, std::int64_t lowest, std::int64_t highest) {
  if (!(position > static_cast<double>(lowest))) return lowest;
  if (position > static_cast<double>(highest)) return highest;
  return static_cast<std::int64_t>(position);
}

// From here to the right, points of the row lie on the other side of the boundary.
struct Change {
  std::int64_t row, column;
  auto operator<=>(const Change&) const = default;
};

// The first column whose point the side reaches, or the number of columns. The division finds it
// but for rounding; the test that single points use decides.
std::int64_t firstReached(const PolygonSide<double>& side, const Lattice& lattice, double y,
                          std::int64_t columns) {
  const double part = (y - side.from.y) / (side.to.y - side.from.y);
  const double x = side.from.x + (side.to.x - side.from.x) * part;
  std::int64_t column =
      wholeWithin((x - lattice.origin.x) / lattice.dx - lattice.place, 0, columns);
  const auto reached = [&](std::int64_t c) { return side.reaches({lattice.x(c), y}); };
  while (column > 0 && reached(column - 1)) --column;
  while (column < columns && !reached(column)) ++column;
  return column;
}

}  // namespace

template <typename Real>
bool inside_or_on_polygon(PointOf<Real> p, const PolygonOf<Real>& polygon) {
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const PointOf<Real> a = ring[i - 1], b = ring[i];
      const float length = point_distance(a, b);
      if (std::abs(triangle_cross(a, b, p)) < onLine && point_distance(a, p) <= length &&
          point_distance(b, p) <= length)
        return true;
    }
  }
  return inside_polygon(p, polygon);
}
template bool inside_or_on_polygon(PointOf<float>, const PolygonOf<float>&);
template bool inside_or_on_polygon(PointOf<double>, const PolygonOf<double>&);

template <typename Real>
bool inside_convex_polygon(PointOf<Real> p, std::span<const PointOf<Real>> ring) {
  float first = 0;
  for (std::size_t i = 1; i < ring.size(); ++i) {
    const PointOf<Real> a = ring[i - 1], b = ring[i];
    const float side = triangle_cross(a, b, p);
    const bool between = (a.x - p.x) * (b.x - p.x) + (a.y - p.y) * (b.y - p.y) <= 0;
    if (std::abs(side) < onLine && between) return true;
    if (i == 1) first = side;
    if (i > 1 && side * first <= 0) return false;
  }
  return ring.size() > 1;
}
template bool inside_convex_polygon(PointOf<float>, std::span<const PointOf<float>>);
template bool inside_convex_polygon(PointOf<double>, std::span<const PointOf<double>>);

std::vector<CellRun> runsInside(const Polygon& polygon, const Lattice& lattice, std::int64_t rows,
                                std::int64_t columns) {
  std::vector<Change> changes;
  forEachSide(polygon, [&](const PolygonSide<double>& side) {
    const auto rowAt = [&](double y) {
      return (y - lattice.origin.y) / lattice.dy - lattice.place;
    };
    const auto [low, high] = std::minmax(side.from.y, side.to.y);
    const std::int64_t first = wholeWithin(rowAt(low) - 1, 0, rows);
    const std::int64_t end = wholeWithin(rowAt(high) + 2, 0, rows);
    for (std::int64_t row = first; row < end; ++row) {
      const double y = lattice.y(row);
      if (side.crosses(y)) changes.push_back({row, firstReached(side, lattice, y, columns)});
    }
  });
  std::ranges::sort(changes);

  std::vector<CellRun> runs;
  for (std::size_t i = 0; i + 1 < changes.size(); i += 2)  // a closed ring crosses a line in pairs
    if (changes[i].column < changes[i + 1].column)
      runs.push_back({changes[i].row, changes[i].column, changes[i + 1].column - 1});
  return runs;
}

}  // namespace vortan
