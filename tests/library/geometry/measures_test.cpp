#include "library/geometry/measures.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vortan {
namespace {

TEST(Measures, AnglesAndCircles) {
  EXPECT_EQ(angle_between_lines({0, 0}, {1, 0}, {5, 5}, {4, 5}), 180);
  EXPECT_EQ(angle_between_lines({0, 0}, {-1, 0.1}, {0, 0}, {-1, 0.1}), 0);
  EXPECT_NEAR(angle_between_lines({0, 0}, {-1, 1}, {0, 0}, {-1, -1}), 90, 1e-4);
  EXPECT_EQ(angle_between_lines({0, 0}, {1, 0}, {0, 0}, {0, 1}), 0);  // one is vertical
  EXPECT_EQ(circle_width_at_depth(1, 1), 2);
  EXPECT_EQ(circle_width_at_depth(1, 2), 0);
  EXPECT_EQ(circle_width_at_depth(1, 0), 0);
}

TEST(Measures, LocalFrameAndBack) {
  const std::vector<Point> world{{500010, 7000020}, {500010, 7000000}};
  const Point origin{500000, 7000000};
  const float angle = 0.5f;
  std::vector<Point> local;
  for (const auto p : translate_rotate_coords(world, origin, angle)) local.push_back({p.x, p.y});
  EXPECT_NEAR(local[1].x, 10 * std::cos(0.5), 1e-5);
  EXPECT_NEAR(local[1].y, -10 * std::sin(0.5), 1e-5);
  const auto back = rotate_translate_coords(local, origin, angle);
  for (std::size_t i = 0; i < world.size(); ++i) {
    EXPECT_NEAR(back[i].x, world[i].x, 1e-5);
    EXPECT_NEAR(back[i].y, world[i].y, 1e-5);
  }
}

TEST(Measures, WetPartOfASegment) {
  const struct {
    float level, factor, area, width, length;
  } cases[] = {{1, 1, 0.5f, 1, std::sqrt(2.0f)},
               {3, 1, 4, 2, std::sqrt(8.0f)},
               {-1, 1, 0, 0, 0},
               {1, 0, 0, 0, 0}};
  for (const auto& c : cases)
    for (const bool rising : {true, false}) {
      const PointOf<float> a{0, rising ? 0.f : 2.f}, b{2, rising ? 2.f : 0.f};
      const WetProperties wet = segment_wet_properties(a, b, c.level, c.factor);
      EXPECT_FLOAT_EQ(wet.area, c.area) << c.level;
      EXPECT_FLOAT_EQ(wet.width, c.width) << c.level;
      EXPECT_FLOAT_EQ(wet.length, c.length) << c.level;
    }
  const auto halves = segment_wet_properties_halves({0, 0}, 1, {2, 2}, 1, 1.5f);
  EXPECT_FLOAT_EQ(halves[0].area, 1);
  EXPECT_FLOAT_EQ(halves[1].area, 0.125f);
  EXPECT_EQ(segment_wet_properties_halves({0, 0}, 0, {2, 2}, 1, 1.5f)[0].area, 0);
}

}  // namespace
}  // namespace vortan
