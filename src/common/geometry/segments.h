// Infinite lines, each given by two of its points.
#pragma once

#include <optional>

#include "common/geometry/point.h"

namespace vortan {

// Where the infinite lines through a, b and c, d meet; nothing when they are parallel.
template <typename Real>
std::optional<PointOf<Real>> intersect_lines(PointOf<Real> a, PointOf<Real> b, PointOf<Real> c,
                                             PointOf<Real> d) {
  const bool firstVertical = a.x == b.x;
  const bool secondVertical = c.x == d.x;
  if (firstVertical && secondVertical) return std::nullopt;
  if (firstVertical) return PointOf<Real>{a.x, (a.x - c.x) * ((d.y - c.y) / (d.x - c.x)) + c.y};
  const Real slope = (b.y - a.y) / (b.x - a.x);
  if (secondVertical) return PointOf<Real>{c.x, (c.x - a.x) * slope + a.y};
  const Real otherSlope = (d.y - c.y) / (d.x - c.x);
  if (slope == otherSlope) return std::nullopt;
  const Real x = (a.y + (c.x * otherSlope - c.y) - a.x * slope) / (otherSlope - slope);
  return PointOf<Real>{x, (x - c.x) * otherSlope + c.y};
}

}  // namespace vortan
