// A value at a point from the values at the corners of a triangle.
//
// The line from the third corner through the point is cut with the side between the other two;
// values are linear along that side, and from there to the third corner. Inside the triangle this
// is the plane through the corners. Nothing here tests whether the point lies inside.
#pragma once

#include <cmath>
#include <optional>

#include "common/geometry/point.h"
#include "common/geometry/segments.h"

namespace vortan {

template <typename Real>
struct TriangleOf {
  PointOf<Real> a, b, c;
  float valueA, valueB, valueC;
};
using Triangle = TriangleOf<double>;

// Nothing when the line from the third corner runs parallel to the opposite side.
template <typename Real>
std::optional<float> interpolate_triangle(PointOf<Real> p, const TriangleOf<Real>& t) {
  if (p == t.c) return t.valueC;
  const auto cut = intersect_lines(t.a, t.b, t.c, p);
  if (!cut) return std::nullopt;
  const auto between = [](float whole, float part, float from, float to) {
    return whole < sameCoordinate ? (to - from) * 0.5f + from : part * (to - from) / whole + from;
  };
  const float onSide =
      between(point_distance(t.a, t.b), point_distance(t.a, *cut), t.valueA, t.valueB);
  return between(point_distance(t.c, *cut), point_distance(t.c, p), t.valueC, onSide);
}

// What the place of a point in a triangle says about its value, whatever the corners hold.
struct TriangleShares {
  float alongSide = 0;  // from a to b, where the line from c through the point meets the side
  float fromC = 0;      // from c to there

  float value(float a, float b, float c) const {
    const float onSide = alongSide * (b - a) + a;
    return fromC * (onSide - c) + c;
  }
};
// Coordinates that differ by rounding only count as equal; there are always shares.
template <typename Real>
TriangleShares triangleShares(PointOf<Real> p, PointOf<Real> a, PointOf<Real> b, PointOf<Real> c) {
  if (p == c) return {};
  const bool sideVertical = compare_tol(a.x, b.x) == 0;
  const bool lineVertical = compare_tol(c.x, p.x) == 0;
  const Real sideSlope = (b.y - a.y) / (b.x - a.x);
  const Real lineSlope = (p.y - c.y) / (p.x - c.x);
  PointOf<Real> cut = a;
  if (sideVertical && !lineVertical) {
    cut.y = (a.x - c.x) * lineSlope + c.y;
  } else if (!sideVertical && lineVertical) {
    cut = {c.x, (c.x - a.x) * sideSlope + a.y};
  } else if (!sideVertical) {
    cut.x = (c.x * lineSlope - c.y + a.y - a.x * sideSlope) / (lineSlope - sideSlope);
    cut.y = (cut.x - c.x) * lineSlope + c.y;
  }

  const auto distance = [](PointOf<Real> from, PointOf<Real> to) {
    return std::sqrt((to.y - from.y) * (to.y - from.y) + (to.x - from.x) * (to.x - from.x));
  };
  const auto share = [](Real part, Real whole) {
    return whole < sameCoordinate ? 0.5f : static_cast<float>(part / whole);
  };
  return {share(distance(a, cut), distance(a, b)), share(distance(c, p), distance(c, cut))};
}

template <typename Real>
float interpolate_triangle_tol(PointOf<Real> p, const TriangleOf<Real>& t) {
  return triangleShares(p, t.a, t.b, t.c).value(t.valueA, t.valueB, t.valueC);
}

}  // namespace vortan
