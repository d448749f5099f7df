/*
 * Checks where segments and endless lines cross, how points lie to a line, and which value a
 * triangle of three known values gives at a point. Most figures are small enough to work out by
 * hand; others use coordinates in the millions or offsets near the rounding of a float. Functions
 * that return an optional are unwrapped with a fallback that can't match the expected value, so a
 * missing result fails like a wrong one.
 */
#include "common/geometry/segments.h"

#include <gtest/gtest.h>

#include "common/geometry/triangle.h"

namespace vortan {
namespace {

using P = Point;

TEST(Segments, Meet) {
  EXPECT_TRUE(segments_intersect(P{0, 0}, P{1, 0}, P{2, 0}, P{3, 0}));  // collinear
  EXPECT_TRUE(segments_intersect(P{0, 0}, P{1, 0}, P{1, 0}, P{1, 1}));  // end to end
  EXPECT_FALSE(segments_intersect(P{0, 0}, P{1, 0}, P{2, 1}, P{2, -1}));

  // The expected value tells which segments hold the point where their endless lines cross. For
  // firstOnly the lines cross at (1, 0), which is inside the first but below the start of the
  // second. Segments on one line are coincident even when a gap parts them.
  const struct {
    P a, b, c, d;
    Crossing crossing;
  } cases[] = {{{0, 0}, {2, 0}, {1, -1}, {1, 1}, Crossing::both},
               {{0, 0}, {2, 0}, {0, 1}, {2, 1}, Crossing::parallel},
               {{0, 0}, {2, 0}, {3, 0}, {4, 0}, Crossing::coincident},
               {{0, 0}, {1, 0}, {0, -1}, {0, 1}, Crossing::secondOnly},
               {{0, 0}, {1, 0}, {1, -1}, {1, 1}, Crossing::both},
               {{0, 0}, {2, 0}, {1, 1}, {1, 2}, Crossing::firstOnly},
               {{0, 0}, {2, 0}, {3, 1}, {3, 2}, Crossing::neither}};
  for (const auto& c : cases) {
    EXPECT_EQ(INTERSECT_LINE_V2(c.a, c.b, c.c, c.d), c.crossing);
    EXPECT_EQ(intersect_segments_tol(c.a, c.b, c.c, c.d), c.crossing);
  }
  // Where the second line crosses the first, as a part of its length of 1.
  const auto at = [](float x) {
    using F = PointOf<float>;
    return intersect_segments_tol(F{0, 0}, F{1, 0}, F{x, -1}, F{x, 1});
  };
  // The tolerance is not the same at both ends. One float step past the end still counts as on the
  // segment, three steps (4e-7) do not, while at the start a crossing 1e-8 inside is already left
  // out.
  EXPECT_EQ(at(1 + 1.2e-7f), Crossing::both);
  EXPECT_EQ(at(2.5e-7f), Crossing::both);
  EXPECT_EQ(at(1e-8f), Crossing::secondOnly);
  EXPECT_EQ(at(1 + 4e-7f), Crossing::secondOnly);
}

TEST(Segments, LinesMeetInAPoint) {
  EXPECT_EQ(intersect_lines(P{2, 0}, P{2, 1}, P{0, 0}, P{1, 1}), (P{2, 2}));
  EXPECT_EQ(intersect_lines(P{0, 0}, P{1, 1}, P{2, 0}, P{2, 1}), (P{2, 2}));
  EXPECT_EQ(intersect_lines(P{0, 0}, P{1, 1}, P{0, 4}, P{1, 3}), (P{2, 2}));
  EXPECT_FALSE(intersect_lines(P{2, 0}, P{2, 1}, P{3, 0}, P{3, 1}));
  EXPECT_FALSE(intersect_lines(P{0, 0}, P{1, 1}, P{3, 0}, P{4, 1}));
  // The second line rises 200 over about 1e-10, so a y computed from its slope would turn the
  // rounding of x at 5e5 into an error of about 100.
  const auto nearlyUpright = intersect_lines(P{499'990, 6e6}, P{500'010, 6e6}, P{5e5, 5'999'900},
                                             P{5e5 + 1e-10, 6'000'100});
  EXPECT_NEAR(nearlyUpright.value_or(P{}).y, 6e6, 1e-6);
}

TEST(Segments, PointsAgainstLines) {
  const P a{0, 0}, b{10, 0}, p{-1, 5};
  EXPECT_EQ(distance_along_line(a, b, p), -1);
  EXPECT_EQ(distance_to_line(a, b, p), 5);
  EXPECT_EQ(foot_of_perpendicular(a, b, p), (P{-1, 0}));
  EXPECT_EQ(distance_to_line(a, a, P{3, 4}), 5);
  EXPECT_EQ(segment_midpoint(a, b), (P{5, 0}));
  // The result is the product of the two cross products with a-b: 10 * 30 = 300. Only its sign
  // tells the side.
  EXPECT_EQ(same_side(a, b, P{1, 1}, P{2, 3}), 300);
  EXPECT_EQ(same_side(a, b, P{1, 1}, P{2, -3}), -300);
  EXPECT_TRUE(point_on_line(a, b, P{25, 0}));
  EXPECT_FALSE(point_on_line(a, b, P{5, 1e-9}));
  EXPECT_EQ(turn_direction(a, P{1, 0}, P{1, -1}), 1);
  EXPECT_EQ(turn_direction(a, P{1, 0}, P{1, 1}), -1);
  // Going straight on counts as a left turn, so there is no third answer for points on one line.
  EXPECT_EQ(turn_direction(a, P{1, 0}, P{2, 0}), -1);
}

TEST(Triangle, Interpolation) {
  // These corner values make the plane x + 2y, so (0.5, 0.5) gives 1.5.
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
  // The point is straight below c and the side a-b is upright too, so the line from c through the
  // point never meets that side.
  EXPECT_FALSE(interpolate_triangle(P{1, 1}, upright));
  EXPECT_EQ(interpolate_triangle(upright.c, upright), 3.0f);
  const Triangle flat{{1, 1}, {1, 1}, {3, 1}, 1, 2, 3};
  // Corners a and b coincide with values 1 and 2, and the point on them gets their mean.
  EXPECT_EQ(interpolate_triangle(P{1, 1}, flat), 1.5f);
}

TEST(Triangle, InterpolationGivesTheCornersTheirValues) {
  const Triangle t{{0, 0}, {7, 1}, {3, 5}, 0.1f, 1234.567f, -3.3f};
  for (const auto& [corner, value] : {std::pair{t.a, 0.1f}, {t.b, 1234.567f}, {t.c, -3.3f}})
    EXPECT_EQ(interpolate_triangle_tol(corner, t), value);
}

TEST(Triangle, InterpolationBesideTheThirdCorner) {
  const Triangle slope{{500'000, 6e6}, {500'010, 6e6}, {500'004, 6'000'010}, 10, 10, 20};
  // The value depends on the height alone, 10 + 10 * 2 / 10 = 12, however close to upright the
  // line from the third corner gets.
  for (const double aside : {0.0, 1e-10, 3e-10, 1e-8, 1e-3}) {
    const P p{500'004 + aside, 6'000'002};
    EXPECT_FLOAT_EQ(interpolate_triangle(p, slope).value_or(-1), 12) << aside;
    EXPECT_FLOAT_EQ(interpolate_triangle_tol(p, slope), 12) << aside;
  }
}

}  // namespace
}  // namespace vortan
