/*
 * Checks values interpolated between corners, and that a point outside them gets none.
 */
#include "library/geometry/triangle.h"

#include <gtest/gtest.h>

#include <vector>

namespace vortan {
namespace {

TEST(Triangle, Quadrilaterals) {
  const std::vector<Point> corners{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  const std::vector<float> values{0, 1, 3, 2};  // x + 2 y
  EXPECT_FLOAT_EQ(interpolate_tri_quad({0.25, 0.5}, corners, values).value_or(-1), 1.25f);
  EXPECT_FALSE(interpolate_tri_quad({1.5, 0.5}, corners, values));
  // Three corners leave the fourth value unused; 0.5 + 2 * 0.25 is 1.
  EXPECT_FLOAT_EQ(
      interpolate_tri_quad({0.5, 0.25}, std::span(corners).first(3), values).value_or(-1), 1);
}

}  // namespace
}  // namespace vortan
