/*
 * Checks that tiny distances become zero and that sines and cosines in degrees are exact where
 * their values are simple.
 */
#include "common/geometry/measures.h"

#include <gtest/gtest.h>

#include "common/geometry/angles.h"

namespace vortan {
namespace {

TEST(Measures, DistancesBelowRoundingAreNone) {
  EXPECT_EQ(point_distance(Point{0, 0}, Point{3, 4}), 5);
  // The points are about 7e-7 apart, which counts as none, while 2e-6 in the next check is kept.
  EXPECT_EQ(point_distance(Point{0, 0}, Point{5e-7, 5e-7}), 0);
  EXPECT_EQ(point_distance(Point{0, 0}, Point{2e-6, 0}), 2e-6f);
}

TEST(Measures, RightAnglesAreExact) {
  const float sines[] = {0, 1, 0, -1};
  for (int quarter = -8; quarter <= 8; ++quarter) {
    const float angle = static_cast<float>(quarter) * 90;
    // Adding 8 keeps the index from going negative: quarter -3 gives 5 % 4 = 1, and the sine of
    // -270 degrees is 1. The cosine is the sine one quarter further on.
    EXPECT_EQ(sinDegrees(angle), sines[(quarter + 8) % 4]) << angle;
    EXPECT_EQ(cosDegrees(angle), sines[(quarter + 9) % 4]) << angle;
  }
  EXPECT_EQ(sinDegrees(150), 0.5f);
  EXPECT_EQ(cosDegrees(240), -0.5f);
  EXPECT_EQ(atan2Degrees(-1, -1), -135);
}

}  // namespace
}  // namespace vortan
