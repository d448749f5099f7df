/*
 * Fixes the answers of the comparisons with tolerance: 0 for equal, -1 for less and 1 for greater,
 * with set answers for infinity and NaN as well.
 */
#include "common/geometry/compare.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vortan {
namespace {

TEST(Compare, SinglePrecision) {
  constexpr float infinity = INFINITY;
  // The tolerance grows with the values but doesn't vanish at zero: 1.0e-8 equals 0 and 1.0e-6
  // doesn't. At a million, a quarter is four float steps and counts. The pair near 1.7e38 has a
  // sum beyond the largest float and must still be told apart.
  const struct {
    float a, b;
    int expected;
  } cases[] = {
      {1, 1 + 0x1p-23f, 0},  // a difference as large as the tolerance counts as equal
      {1.0e6f, 1.0e6f + 0.25f, -1},
      {1.0e6f + 0.25f, 1.0e6f, 1},
      {0, 1.0e-8f, 0},
      {0, 1.0e-6f, -1},
      {-1000, -1000.0001f, 0},
      {-1000, 0.5f, -1},
      {1.70141e38f, 1.70142e38f, -1},
      {infinity, 5, 0},
      {infinity, infinity, -1},
      {NAN, NAN, -1},
      {NAN, 1, -1},
      {1, NAN, -1},
  };
  for (const auto& c : cases) EXPECT_EQ(compare_tol(c.a, c.b), c.expected) << c.a << " " << c.b;
}

TEST(Compare, DoublePrecision) {
  EXPECT_EQ(compare_tol(1.0, 1 + 0x1p-52), 0);
  EXPECT_EQ(compare_tol(1.0, 1 + 0x1p-50), -1);
  EXPECT_EQ(compare_tol_8(0, 0), 0);
  // Unlike the float version above, this one has no lower bound: beside 0, even 1.0e-300 differs.
  EXPECT_EQ(compare_tol_8(0, 1.0e-300), -1);
  EXPECT_EQ(compare_tol_8(1, 1 + 1.0e-15), 0);
  EXPECT_EQ(compare_tol_8(1 + 3.0e-15, 1), 1);
  EXPECT_EQ(compare_tol_8(INFINITY, 5), 0);
  EXPECT_EQ(compare_tol_8(-INFINITY, 5), -1);
  // The values lie 0.3 apart, which a third argument of -0.5 covers and 0.1 doesn't.
  EXPECT_EQ(compare_tol_8(5, 5.3, -0.5), 0);
  EXPECT_EQ(compare_tol_8(5, 5.3, 0.1), -1);
  EXPECT_EQ(compare_tol_8(5, 5.3, NAN), -1);
}

TEST(Compare, Signs) {
  EXPECT_TRUE(ENTEX_SAME_SIGN(-1, -2));
  // Zero goes with the positive numbers.
  EXPECT_TRUE(ENTEX_SAME_SIGN(0, 2));
  EXPECT_FALSE(ENTEX_SAME_SIGN(0, -2));
}

}  // namespace
}  // namespace vortan
