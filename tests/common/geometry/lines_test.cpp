/*
 * Checks the directions in degrees along a line, the cutting of its sides and the sum of its
 * length, with lines short enough to follow by hand except in the last test.
 */
#include "common/geometry/lines.h"

#include <gtest/gtest.h>

#include "common/geometry/point.h"

namespace vortan {
namespace {

using Line = std::vector<Point>;

std::vector<float> directions(const Line& line) {
  std::vector<float> result;
  for (const Neighbours& neighbours : neighboursAlong(line))
    result.push_back(neighbours.direction());
  return result;
}

TEST(Lines, HaveTheirDirectionWhereVerticesStandTwice) {
  // A corner gets the direction midway between its two sides, here 45 between 0 and 90. Vertices
  // at the same place, or 1e-7 from it, share that direction; a line that never leaves its place
  // has 0.
  EXPECT_EQ(directions({{0, 0}, {10, 0}, {10, 10}}), (std::vector<float>{0, 45, 90}));
  EXPECT_EQ(directions({{0, 0}, {0, 0}, {10, 0}, {10, 1e-7}, {10, 0}, {10, 10}, {10, 10}}),
            (std::vector<float>{0, 0, 45, 45, 45, 90, 90}));
  EXPECT_EQ(directions({{5, 5}, {5, 5}}), (std::vector<float>{0, 0}));
  EXPECT_TRUE(neighboursAlong(Line{}).empty());
}

TEST(Lines, AreCutIntoEqualParts) {
  // No part may be longer than 10: the side of 32 needs four parts of 8, and the side of 10 stays
  // whole. A spacing of 0 adds nothing.
  EXPECT_EQ(insertVertices(Line{{0, 0}, {10, 0}, {10, 32}}, 10.0),
            (Line{{0, 0}, {10, 0}, {10, 8}, {10, 16}, {10, 24}, {10, 32}}));
  EXPECT_EQ(insertVertices(Line{{0, 0}, {10, 0}}, 0.0), (Line{{0, 0}, {10, 0}}));
}

TEST(Lines, KeepTheirLengthOverManyVertices) {
  Line line;
  // 50,000 steps of 1.003 make 50,150. A sum in single precision could not meet the tolerance, as
  // floats of that size are about 0.004 apart.
  for (int i = 0; i < 50'001; ++i) line.push_back({500'000 + 1.003 * i, 6e6});
  EXPECT_NEAR(chainagesAlong(line).back(), 50'150, 1e-5);
}

}  // namespace
}  // namespace vortan
