// Three-way comparison of two real numbers that lie within a tolerance of one another.
// 0: equal. 1: the first is greater. -1: the first is smaller, or one of them is NaN.
#pragma once

#include <optional>

namespace vortan {

// Tolerance: one unit in the last place of single (double) precision, scaled by the values above 1.
int compare_tol(float a, float b);
int compare_tol(double a, double b);
// Tolerance: the given one, or a few units in the last place of the larger value.
int compare_tol_8(double a, double b, std::optional<double> tolerance = std::nullopt);

// Zero has the sign of positive numbers.
constexpr bool ENTEX_SAME_SIGN(float a, float b) { return (a < 0) == (b < 0); }

}  // namespace vortan
