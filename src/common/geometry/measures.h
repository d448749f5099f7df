// Distances, and which way three points turn.
#pragma once

#include <cmath>

#include "common/geometry/point.h"

namespace vortan {

// Coordinates that differ by no more than this are the same place.
inline constexpr float sameCoordinate = 1e-6f;

inline float vector_length(float dx, float dy) {
  if (std::abs(dx) <= sameCoordinate && std::abs(dy) <= sameCoordinate) return 0;
  return std::sqrt(dx * dx + dy * dy);
}

// In single precision from the differences of the coordinates.
template <typename Real>
float point_distance(PointOf<Real> a, PointOf<Real> b) {
  return vector_length(static_cast<float>(b.x - a.x), static_cast<float>(b.y - a.y));
}

// For sums along lines, which single precision lets drift.
inline double segmentLength(Point a, Point b) {
  return point_distance(a, b) == 0 ? 0 : std::hypot(b.x - a.x, b.y - a.y);
}

// Twice the signed area of a triangle: positive when its corners run counter-clockwise.
template <typename Real>
float triangle_cross(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c) {
  return static_cast<float>((c.y - a.y) * (b.x - a.x) - (b.y - a.y) * (c.x - a.x));
}

}  // namespace vortan
