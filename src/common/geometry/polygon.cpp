#include "common/geometry/polygon.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/measures.h"

namespace vortan {
namespace {

// Whether a point lies on the line through a side, but for rounding: twice the area of the triangle
// that it forms with the side says so.
template <typename Real>
bool isOnLine(float area, PointOf<Real> a, PointOf<Real> b) {
  const float length = std::min(point_distance(a, b), 1.0f);
  return std::abs(area) <= 1e-6f * length * length;
}

}  // namespace

template <typename Real>
bool inside_or_on_polygon(PointOf<Real> p, const PolygonOf<Real>& polygon) {
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const PointOf<Real> a = ring[i - 1], b = ring[i];
      const float length = point_distance(a, b);
      if (isOnLine(triangle_cross(a, b, p), a, b) && point_distance(a, p) <= length &&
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
    if (between && isOnLine(side, a, b)) return true;
    if (i == 1) first = side;
    if (i > 1 && side * first <= 0) return false;
  }
  return ring.size() > 1;
}
template bool inside_convex_polygon(PointOf<float>, std::span<const PointOf<float>>);
template bool inside_convex_polygon(PointOf<double>, std::span<const PointOf<double>>);

}  // namespace vortan
