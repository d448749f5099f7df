// Polygons: whether a point lies inside. Which cells of a grid do: polygon_cells.h.
//
// The usual test looks from the point to the left and counts the sides that it meets: an odd number
// is inside. So a point on a side that faces left is inside, one on a side that faces right is
// outside. The other tests say where they differ.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "common/geometry/point.h"

namespace vortan {

// Rings one after the other, each ending with the point it began with. A ring inside another is a
// hole. A region that was read from a layer has the same form.
template <typename Real>
struct PolygonOf {
  std::span<const PointOf<Real>> points;
  std::span<const std::size_t> ringStarts{};  // empty when there is one ring

  std::size_t ringCount() const { return ringStarts.empty() ? 1 : ringStarts.size(); }
  std::span<const PointOf<Real>> ring(std::size_t i) const {
    if (ringStarts.empty()) return points;
    const std::size_t end = i + 1 < ringStarts.size() ? ringStarts[i + 1] : points.size();
    return points.subspan(ringStarts[i], end - ringStarts[i]);
  }
};
using Polygon = PolygonOf<double>;

// A side that isn't horizontal. It says which horizontal lines the boundary passes through on it
// and which of their points lie on the side or to the right of it.
template <typename Real>
struct PolygonSide {
  PointOf<Real> from, to;
  bool passesAtStart;  // the boundary passes through the height of `from`, it doesn't turn back
                       // there

  bool crosses(Real y) const {
    if (y == from.y) return passesAtStart;
    return from.y < to.y ? from.y < y && y < to.y : to.y < y && y < from.y;
  }
  // Products in single precision: a point that misses the side by rounding only lies on it. Along a
  // line the answer changes only once.
  bool reaches(PointOf<Real> p) const {
    const float across = static_cast<float>(to.x - from.x) * static_cast<float>(p.y - to.y) -
                         static_cast<float>(to.y - from.y) * static_cast<float>(p.x - to.x);
    return from.y < to.y ? across <= 0 : across >= 0;
  }
};

template <typename Real, typename Visit>
void forEachSide(const PolygonOf<Real>& polygon, Visit visit) {
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    std::size_t last = ring.size();
    while (last > 0 && ring[last - 1].y == ring[0].y) --last;
    if (last == 0) continue;         // flat
    Real before = ring[last - 1].y;  // where the boundary comes from, at another height
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const PointOf<Real> from = ring[i - 1], to = ring[i];
      if (from.y == to.y) continue;
      visit(PolygonSide<Real>{from, to, (before < from.y) == (from.y < to.y)});
      before = from.y;
    }
  }
}

template <typename Real>
bool inside_polygon(PointOf<Real> p, const PolygonOf<Real>& polygon) {
  bool inside = false;
  forEachSide(polygon, [&](const PolygonSide<Real>& side) {
    if (side.crosses(p.y) && side.reaches(p)) inside = !inside;
  });
  return inside;
}

// Every point on the boundary is inside as well.
template <typename Real>
bool inside_or_on_polygon(PointOf<Real> p, const PolygonOf<Real>& polygon);

// Where the line through a and b, which isn't horizontal, has the height y.
template <typename Real>
Real crossingAt(PointOf<Real> a, PointOf<Real> b, Real y) {
  if (a.x == b.x) return a.x;
  const Real slope = (b.y - a.y) / (b.x - a.x);
  return (a.x * slope - a.y + y) / slope;
}

// A point on a side that faces left or down is outside, one on a side that faces right or up is
// inside.
template <typename Real>
bool inside_polygon_half_open(PointOf<Real> p, const PolygonOf<Real>& polygon) {
  bool inside = false;
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const PointOf<Real> a = ring[i - 1], b = ring[i];
      if ((a.y < p.y) != (b.y < p.y) && crossingAt(a, b, p.y) < p.x) inside = !inside;
    }
  }
  return inside;
}
// The same for many points: sets a flag for each and returns how many lie inside.
template <typename Real>
std::size_t points_inside_polygon(std::span<const PointOf<Real>> points,
                                  const PolygonOf<Real>& polygon, std::span<char> flags) {
  std::size_t count = 0;
  for (std::size_t i = 0; i < points.size(); ++i)
    count += static_cast<std::size_t>(flags[i] = inside_polygon_half_open(points[i], polygon));
  return count;
}

// Inside a convex ring or on one of its sides, in either orientation.
template <typename Real>
bool inside_convex_polygon(PointOf<Real> p, std::span<const PointOf<Real>> ring);

}  // namespace vortan
