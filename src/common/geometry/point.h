// A point of the plane, in the units of the layer or grid that it comes from.
#pragma once

namespace vortan {

template <typename Real>
struct PointOf {
  Real x = 0;
  Real y = 0;

  friend bool operator==(const PointOf&, const PointOf&) = default;
};
using Point = PointOf<double>;

}  // namespace vortan
