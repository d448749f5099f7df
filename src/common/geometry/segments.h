// Segments and infinite lines: whether and where they meet, sides, and how a point lies to a line.
//
// Coordinates may be in single or double precision. Where a sign decides, differences are taken in
// the precision of the coordinates and multiplied in single precision.
#pragma once

#include <cmath>
#include <optional>

#include "common/geometry/compare.h"
#include "common/geometry/measures.h"
#include "common/geometry/point.h"

namespace vortan {

// Cross product of the vectors a to b and c to d: positive when the second turns left of the first.
template <typename Real>
float vectorCross(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c, PointOf<Real> d) {
  return static_cast<float>(b.x - a.x) * static_cast<float>(d.y - c.y) -
         static_cast<float>(b.y - a.y) * static_cast<float>(d.x - c.x);
}

// Positive when c and d lie on the same side of the line through a and b, negative when on opposite
// sides, 0 when one of them lies on it.
template <typename Real>
float same_side(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c, PointOf<Real> d) {
  return vectorCross(a, b, b, d) * vectorCross(a, b, a, c);
}

// Whether a to b and c to d touch or cross. Collinear segments always pass, overlapping or not.
template <typename Real>
bool segments_intersect(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c, PointOf<Real> d) {
  return same_side(c, d, a, b) <= 0 && same_side(a, b, c, d) <= 0;
}

template <typename Real>
bool point_on_line(PointOf<Real> a, PointOf<Real> b, PointOf<Real> p) {
  return same_side(a, b, p, p) == 0;
}

// 1 when the path a, b, c turns clockwise at b, else -1.
template <typename Real>
int turn_direction(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c) {
  return (a.x - b.x) * (c.y - b.y) > (c.x - b.x) * (a.y - b.y) ? 1 : -1;
}

template <typename Real>
bool points_coincide(PointOf<Real> a, PointOf<Real> b, Real tolerance) {
  return std::abs(a.x - b.x) < tolerance && std::abs(a.y - b.y) < tolerance;
}

// Where the lines through two segments cross. A segment holds its end but not its start.
enum class Crossing {
  coincident = -1,  // the lines are the same
  parallel = 0,
  firstOnly = 1,  // within the first segment, outside the second
  secondOnly = 2,
  both = 3,
  neither = 4
};

// `compare` gives 0 for equal values, 1 when the first is greater.
template <typename Real, typename Compare>
Crossing classifyCrossing(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c, PointOf<Real> d,
                          Compare compare) {
  const Real determinant = (d.y - c.y) * (b.x - a.x) - (d.x - c.x) * (b.y - a.y);
  const Real alongFirst = (d.x - c.x) * (a.y - c.y) - (d.y - c.y) * (a.x - c.x);
  const Real alongSecond = (b.x - a.x) * (a.y - c.y) - (b.y - a.y) * (a.x - c.x);
  if (compare(determinant, Real(0)) == 0)
    return compare(alongFirst, Real(0)) == 0 && compare(alongSecond, Real(0)) == 0
               ? Crossing::coincident
               : Crossing::parallel;
  const auto within = [&](Real along) {
    const Real position = along * (1 / determinant);  // 0 at the start, 1 at the end
    return compare(position, Real(0)) == 1 && compare(position, Real(1)) != 1;
  };
  const bool first = within(alongFirst);
  const bool second = within(alongSecond);
  if (first) return second ? Crossing::both : Crossing::firstOnly;
  return second ? Crossing::secondOnly : Crossing::neither;
}

template <typename Real>
Crossing INTERSECT_LINE_V2(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c, PointOf<Real> d) {
  return classifyCrossing(a, b, c, d, [](Real u, Real v) { return u > v ? 1 : u == v ? 0 : -1; });
}

// The same with values that differ by rounding only taken as equal.
template <typename Real>
Crossing intersect_segments_tol(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c,
                                PointOf<Real> d) {
  return classifyCrossing(a, b, c, d, [](Real u, Real v) { return compare_tol(u, v); });
}

// Where the infinite lines through a, b and c, d meet; nothing when they are parallel.
template <typename Real>
std::optional<PointOf<Real>> intersect_lines(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c,
                                             PointOf<Real> d) {
  // Slopes would cost digits where a line is nearly upright.
  const Real determinant = (d.y - c.y) * (b.x - a.x) - (d.x - c.x) * (b.y - a.y);
  if (determinant == 0) return std::nullopt;
  const Real part = ((d.x - c.x) * (a.y - c.y) - (d.y - c.y) * (a.x - c.x)) / determinant;
  return PointOf<Real>{a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

// A point against the line from a to b. When a and b are the same place, both distances are the
// one from there and the foot is a.

// From a to the foot of the perpendicular: negative before a, more than the length beyond b.
template <typename Real>
Real distance_along_line(PointOf<Real> a, PointOf<Real> b, PointOf<Real> p) {
  const Real length = point_distance(a, b);
  if (length == 0) return point_distance(a, p);
  return ((b.x - a.x) * (p.x - a.x) + (b.y - a.y) * (p.y - a.y)) / length;
}

template <typename Real>
Real distance_to_line(PointOf<Real> a, PointOf<Real> b, PointOf<Real> p) {
  const Real length = point_distance(a, b);
  if (length == 0) return point_distance(a, p);
  return std::abs((b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x)) / length;
}

template <typename Real>
PointOf<Real> foot_of_perpendicular(PointOf<Real> a, PointOf<Real> b, PointOf<Real> p) {
  const Real length = point_distance(a, b);
  if (length == 0) return a;
  const Real part = distance_along_line(a, b, p) / length;
  return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

template <typename Real>
PointOf<Real> segment_midpoint(PointOf<Real> a, PointOf<Real> b) {
  return {a.x + (b.x - a.x) / 2, a.y + (b.y - a.y) / 2};
}

}  // namespace vortan
