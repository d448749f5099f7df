/*
 * Checks functions that work on whole lists of points, using a square and three points: one in its
 * middle, one on its right edge and one near a corner.
 */
#include "library/geometry/point_lists.h"

#include <gtest/gtest.h>

#include <vector>

namespace vortan {
namespace {

TEST(PointLists, TakeValuesWhereTheyLieInside) {
  const std::vector<Point> square{{0, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}};
  const Polygon polygon{square};
  const std::vector<Point> points{{1, 1}, {2, 1}, {0.2, 0.2}};
  EXPECT_FALSE(all_points_inside_polygon(std::span(points), polygon));
  EXPECT_TRUE(allPointsInsideOrOnPolygon(std::span(points), polygon));
  EXPECT_TRUE(all_points_inside_polygon(std::span<const Point>(), polygon));
  // The repeated first corner counts once: 4 / 4 is 1, while all five points would give 0.8.
  EXPECT_EQ(vertex_mean(square), (Point{1, 1}));

  const std::vector<char> flags{1, 0, 1};
  std::vector<int> whole{1, 1, 1};
  // False replaces and true adds, so the flagged numbers return to 0 and the unflagged one keeps
  // its 1.
  points_inside_polygon_op(flags, std::span(whole), -2.5f, false);
  points_inside_polygon_op(flags, std::span(whole), 2.5f, true);
  EXPECT_EQ(whole, (std::vector{0, 1, 0}));
  std::vector<float> real(3);
  points_inside_polygon_op(flags, std::span(real), 2.5f, false);
  const Triangle triangle{{0, 0}, {1, 0}, {0, 1}, 1, 2, 3};
  points_inside_polygon_op(flags, points, real, triangle, true);
  EXPECT_EQ(real[0], 2.5f);  // level with the third corner, where the triangle has no value
  EXPECT_EQ(real[1], 0);
  // The triangle's value is 1 + x + 2 y, which is 1.6 at (0.2, 0.2).
  EXPECT_FLOAT_EQ(real[2], 2.5f + 1.6f);
}

}  // namespace
}  // namespace vortan
