#include "common/geometry/segments.h"

#include <gtest/gtest.h>

#include "common/geometry/triangle.h"

namespace vortan {
namespace {

using P = Point;

TEST(Segments, LinesMeetInAPoint) {
  EXPECT_EQ(intersect_lines(P{2, 0}, P{2, 1}, P{0, 0}, P{1, 1}), (P{2, 2}));
  EXPECT_EQ(intersect_lines(P{0, 0}, P{1, 1}, P{2, 0}, P{2, 1}), (P{2, 2}));
  EXPECT_EQ(intersect_lines(P{0, 0}, P{1, 1}, P{0, 4}, P{1, 3}), (P{2, 2}));
  EXPECT_FALSE(intersect_lines(P{2, 0}, P{2, 1}, P{3, 0}, P{3, 1}));
  EXPECT_FALSE(intersect_lines(P{0, 0}, P{1, 1}, P{3, 0}, P{4, 1}));
}

TEST(Triangle, Interpolation) {
  const Triangle plane{{0, 0}, {2, 0}, {0, 2}, 0, 2, 4};
  const struct {
    P p;
    float value;
  } cases[] = {{{0.5, 0.5}, 1.5f}, {{0, 2}, 4}, {{1, 0}, 1}, {{0, 1}, 2}};
  for (const auto& c : cases) {
    EXPECT_FLOAT_EQ(interpolate_triangle(c.p, plane).value_or(-1), c.value);
    EXPECT_FLOAT_EQ(interpolate_triangle_tol(c.p, plane), c.value);
  }
  const Triangle upright{{3, 0}, {3, 9}, {1, 5}, 1, 2, 3};
  EXPECT_FALSE(interpolate_triangle(P{1, 1}, upright));
  EXPECT_EQ(interpolate_triangle(upright.c, upright), 3.0f);
  const Triangle flat{{1, 1}, {1, 1}, {3, 1}, 1, 2, 3};
  EXPECT_EQ(interpolate_triangle(P{1, 1}, flat), 1.5f);
}

}  // namespace
}  // namespace vortan
