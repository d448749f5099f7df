// Polygons: whether a point lies inside. Which cells of a grid do: polygon_cells.h.
//
// The usual test looks from the point to the left and counts the sides that it meets: an odd number
// is inside. A point on a side that faces left or down is inside, one on a side that faces right or
// up is outside: of two neighbours that share a side, exactly one has it. The other tests say where
// they differ.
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

// A side that isn't level. It is the same whichever way its ring runs, so that neighbours judge a
// side that they share in the same way.
template <typename Real>
struct PolygonSide {
  PointOf<Real> low, high;

  bool crosses(Real y) const { return low.y <= y && y < high.y; }
  // Whether a point at such a height lies on the side or to the right of it. The products have
  // single precision: a point that misses the side by rounding only lies on it. Along a line the
  // answer changes only once.
  bool reaches(PointOf<Real> p) const {
    return static_cast<float>(high.x - low.x) * static_cast<float>(p.y - low.y) <=
           static_cast<float>(high.y - low.y) * static_cast<float>(p.x - low.x);
  }
};

template <typename Real, typename Visit>
void forEachSide(const PolygonOf<Real>& polygon, Visit visit) {
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const PointOf<Real> a = ring[i - 1], b = ring[i];
      if (a.y < b.y) visit(PolygonSide<Real>{a, b});
      if (b.y < a.y) visit(PolygonSide<Real>{b, a});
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

// Whether the point lies on a side, but for rounding.
template <typename Real>
bool isOnBoundary(PointOf<Real> p, const PolygonOf<Real>& polygon);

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
bool insidePolygonHalfOpen(PointOf<Real> p, const PolygonOf<Real>& polygon) {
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
    count += static_cast<std::size_t>(flags[i] = insidePolygonHalfOpen(points[i], polygon));
  return count;
}

// Inside a convex ring or on one of its sides, in either orientation.
template <typename Real>
bool inside_convex_polygon(PointOf<Real> p, std::span<const PointOf<Real>> ring);

}  // namespace vortan
