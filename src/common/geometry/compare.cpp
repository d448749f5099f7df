#include "common/geometry/compare.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace vortan {
namespace {

// Comparisons with NaN fail, so NaN ends at -1.
template <typename Real>
int compareWithin(Real tolerance, Real a, Real b) {
  const Real difference = a - b;
  if (tolerance >= std::abs(difference)) return 0;
  return difference >= tolerance ? 1 : -1;
}

// The larger value counts with its sign: a negative value beside a small positive one takes the
// tolerance of the small one.
template <typename Real>
int compareScaled(Real a, Real b) {
  constexpr Real epsilon = std::numeric_limits<Real>::epsilon();
  const Real magnitude = std::max(std::abs(a), std::abs(b));
  Real tolerance = epsilon;
  if (magnitude > Real(1.0e30))
    tolerance = magnitude * Real(1.0e-12);
  else if (magnitude > 1)
    tolerance = std::abs(2 * std::max(a, b)) * epsilon;
  return compareWithin(tolerance, a, b);
}

}  // namespace

int compare_tol(float a, float b) { return compareScaled(a, b); }
int compare_tol(double a, double b) { return compareScaled(a, b); }

int compare_tol_8(double a, double b, std::optional<double> tolerance) {
  return compareWithin(std::abs(tolerance.value_or(std::max(a, b) * 0x1.8p-50)), a, b);
}

}  // namespace vortan
