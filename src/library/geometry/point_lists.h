// Lists of points against a polygon, and values for those that lie inside.
//
//   points_inside_polygon(points, polygon, flags);         // polygon.h
//   points_inside_polygon_op(flags, values, 2.5f, false);  // 2.5 for each point that was flagged
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstddef>
#include <optional>
#include <span>

#include "common/geometry/polygon.h"
#include "common/geometry/triangle.h"

namespace vortan {

template <typename Real>
bool all_points_inside_polygon(std::span<const PointOf<Real>> points,
                               const PolygonOf<Real>& polygon) {
  return std::ranges::all_of(points, [&](auto p) { return inside_polygon(p, polygon); });
}
// Points on the boundary are inside as well.
template <typename Real>
bool allPointsInsideOrOnPolygon(std::span<const PointOf<Real>> points,
                                const PolygonOf<Real>& polygon) {
  return std::ranges::all_of(points, [&](auto p) { return inside_or_on_polygon(p, polygon); });
}

// Sets the values of the flagged points, or adds to them. Whole numbers take the nearest one.
template <typename Value>
void points_inside_polygon_op(std::span<const char> flags, std::span<Value> values, float value,
                              bool adds) {
  const auto change = static_cast<Value>(std::integral<Value> ? std::round(value) : value);
  for (std::size_t i = 0; i < flags.size(); ++i)
    if (flags[i]) values[i] = adds ? values[i] + change : change;
}
// The same with the value that a triangle has at each point.
inline void points_inside_polygon_op(std::span<const char> flags, std::span<const Point> points,
                                     std::span<float> values, const Triangle& triangle, bool adds) {
  for (std::size_t i = 0; i < flags.size(); ++i) {
    if (!flags[i]) continue;
    const std::optional<float> value = interpolate_triangle(points[i], triangle);
    if (value) values[i] = adds ? values[i] + *value : *value;
  }
}

// The mean of a ring's vertices; the last one closes it and doesn't count again.
inline Point vertex_mean(std::span<const Point> ring) {
  if (ring.size() < 2) return ring.empty() ? Point{} : ring[0];
  Point sum;
  for (const Point p : ring.first(ring.size() - 1)) sum = {sum.x + p.x, sum.y + p.y};
  const auto count = static_cast<double>(ring.size() - 1);
  return {sum.x / count, sum.y / count};
}

}  // namespace vortan
