/*
 * Tests points against polygons so that rounding doesn't push a point off a side. The tests share
 * one check against a single side and apply it to consecutive points of a ring, so a ring must
 * repeat its first point to be closed.
 */
#include "common/geometry/polygon.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/measures.h"

namespace vortan {
namespace {

// But for rounding. The products are the side's length times how far the point lies beside the line
// through it, and beyond its ends.
template <typename Real>
bool isOnSide(PointOf<Real> p, PointOf<Real> a, PointOf<Real> b) {
  const float length = point_distance(a, b);
  // Both products carry the length as a factor, so the tolerance does too. A side of length 2
  // allows 1e-6 beside it, one of length 0.001 only 1e-7.
  const float most = std::min(sameCoordinate, length / 10'000) * length;
  return std::abs(triangle_cross(a, b, p)) <= most &&
         (a.x - p.x) * (b.x - p.x) + (a.y - p.y) * (b.y - p.y) <= most;
}

}  // namespace

template <typename Real>
bool isOnBoundary(PointOf<Real> p, const PolygonOf<Real>& polygon) {
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i)
      if (isOnSide(p, ring[i - 1], ring[i])) return true;
  }
  return false;
}
// The bodies stand in this source, so others can link only the types listed.
template bool isOnBoundary(PointOf<float>, const PolygonOf<float>&);
template bool isOnBoundary(PointOf<double>, const PolygonOf<double>&);

template <typename Real>
bool inside_or_on_polygon(PointOf<Real> p, const PolygonOf<Real>& polygon) {
  return isOnBoundary(p, polygon) || inside_polygon(p, polygon);
}
template bool inside_or_on_polygon(PointOf<float>, const PolygonOf<float>&);
template bool inside_or_on_polygon(PointOf<double>, const PolygonOf<double>&);

template <typename Real>
bool inside_convex_polygon(PointOf<Real> p, std::span<const PointOf<Real>> ring) {
  float first = 0;
  for (std::size_t i = 1; i < ring.size(); ++i) {
    if (isOnSide(p, ring[i - 1], ring[i])) return true;
    const float side = triangle_cross(ring[i - 1], ring[i], p);
    if (i == 1) first = side;
    // A point inside has all sides on the same hand, whichever way the ring runs. On the line
    // through a side but beyond its ends the product is 0, which is outside.
    if (i > 1 && side * first <= 0) return false;
  }
  return ring.size() > 1;
}
template bool inside_convex_polygon(PointOf<float>, std::span<const PointOf<float>>);
template bool inside_convex_polygon(PointOf<double>, std::span<const PointOf<double>>);

}  // namespace vortan
