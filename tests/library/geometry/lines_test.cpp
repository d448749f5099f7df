#include "library/geometry/lines.h"

#include <gtest/gtest.h>

#include <vector>

namespace vortan {
namespace {

TEST(Lines, TellHowFarAlongThemAPlaceLies) {
  const std::vector<Point> line{{0, 0}, {10, 0}, {10, 10}, {10, 10}};
  const struct {
    Point place;
    float clamped, free;
  } cases[] = {{{12, 5}, 15, 15}, {{-3, 1}, 0, -3}, {{10, 14}, 20, 24}, {{13, -2}, 10, 10}};
  for (const auto& [place, clamped, free] : cases) {
    EXPECT_EQ(nearest_chainage(line, place), clamped) << place.x;
    EXPECT_EQ(nearest_chainage(line, place, false), free) << place.x;
  }
  EXPECT_EQ(nearest_chainage(std::vector<Point>{{5, 5}}, {9, 9}, false), 0);
}

}  // namespace
}  // namespace vortan
