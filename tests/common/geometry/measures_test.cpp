#include "common/geometry/measures.h"

#include <gtest/gtest.h>

#include "common/geometry/angles.h"

namespace vortan {
namespace {

TEST(Measures, DistancesAndAngles) {
  EXPECT_EQ(point_distance(Point{0, 0}, Point{3, 4}), 5);
  EXPECT_EQ(point_distance(Point{0, 0}, Point{5e-7, 5e-7}), 0);
  EXPECT_EQ(point_distance(Point{0, 0}, Point{2e-6, 0}), 2e-6f);
  EXPECT_EQ(angle_between_lines({0, 0}, {1, 0}, {5, 5}, {4, 5}), 180);
  EXPECT_EQ(angle_between_lines({0, 0}, {-1, 0.1}, {0, 0}, {-1, 0.1}), 0);
  EXPECT_NEAR(angle_between_lines({0, 0}, {-1, 1}, {0, 0}, {-1, -1}), 90, 1e-4);
  EXPECT_EQ(angle_between_lines({0, 0}, {1, 0}, {0, 0}, {0, 1}), 0);  // one is vertical
  EXPECT_EQ(circle_width_at_depth(1, 1), 2);
  EXPECT_EQ(circle_width_at_depth(1, 2), 0);
  EXPECT_EQ(circle_width_at_depth(1, 0), 0);
}

TEST(Measures, RightAnglesAreExact) {
  const float sines[] = {0, 1, 0, -1};
  for (int quarter = -8; quarter <= 8; ++quarter) {
    const float angle = static_cast<float>(quarter) * 90;
    EXPECT_EQ(sinDegrees(angle), sines[(quarter + 8) % 4]) << angle;
    EXPECT_EQ(cosDegrees(angle), sines[(quarter + 9) % 4]) << angle;
  }
  EXPECT_EQ(sinDegrees(150), 0.5f);
  EXPECT_EQ(cosDegrees(240), -0.5f);
  EXPECT_EQ(atan2Degrees(-1, -1), -135);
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
