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
  EXPECT_EQ(directions({{0, 0}, {10, 0}, {10, 10}}), (std::vector<float>{0, 45, 90}));
  EXPECT_EQ(directions({{0, 0}, {0, 0}, {10, 0}, {10, 1e-7}, {10, 0}, {10, 10}, {10, 10}}),
            (std::vector<float>{0, 0, 45, 45, 45, 90, 90}));
  EXPECT_EQ(directions({{5, 5}, {5, 5}}), (std::vector<float>{0, 0}));
  EXPECT_TRUE(neighboursAlong(Line{}).empty());
}

TEST(Lines, AreCutIntoEqualParts) {
  EXPECT_EQ(insertVertices(Line{{0, 0}, {10, 0}, {10, 32}}, 10.0),
            (Line{{0, 0}, {10, 0}, {10, 8}, {10, 16}, {10, 24}, {10, 32}}));
  EXPECT_EQ(insertVertices(Line{{0, 0}, {10, 0}}, 0.0), (Line{{0, 0}, {10, 0}}));
}

TEST(Lines, TellHowFarAlongThemAPlaceLies) {
  const Line line{{0, 0}, {10, 0}, {10, 10}, {10, 10}};
  const struct {
    Point place;
    float clamped, free;
  } cases[] = {{{12, 5}, 15, 15}, {{-3, 1}, 0, -3}, {{10, 14}, 20, 24}, {{13, -2}, 10, 10}};
  for (const auto& [place, clamped, free] : cases) {
    EXPECT_EQ(nearest_chainage(line, place), clamped) << place.x;
    EXPECT_EQ(nearest_chainage(line, place, false), free) << place.x;
  }
  EXPECT_EQ(nearest_chainage(Line{{5, 5}}, {9, 9}, false), 0);
}

}  // namespace
}  // namespace vortan
