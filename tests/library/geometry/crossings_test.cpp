#include "library/geometry/crossings.h"

#include <gtest/gtest.h>

namespace vortan {
namespace {

using Points = std::vector<Point>;

TEST(Crossings, BecomeVerticesOfTheLine) {
  const Points ring{{4, -1}, {6, -1}, {6, 1}, {4, 1}, {4, -1}};
  const struct {
    Points line, points, crossings;
    bool startsInside;
  } cases[] = {
      {{{0, 0}, {10, 0}}, {{0, 0}, {4, 0}, {6, 0}, {10, 0}}, {{4, 0}, {6, 0}}, false},
      {{{5, 0}, {10, 0}}, {{5, 0}, {6, 0}, {10, 0}}, {{6, 0}}, true},
      // Beginning on the ring and ending there.
      {{{4, 0}, {10, 0}}, {{4, 0}, {6, 0}, {10, 0}}, {{6, 0}}, false},
      {{{0, 0}, {4, 0}}, {{0, 0}, {4, 0}}, {}, false},
      // A vertex of the line on the ring, and a corner of the ring on the line.
      {{{0, 0}, {4, 0}, {5, 0}}, {{0, 0}, {4, 0}, {5, 0}}, {{4, 0}}, false},
      {{{3, 0}, {6, 3}}, {{3, 0}, {4, 1}, {6, 3}}, {{4, 1}}, false},
      {{}, {}, {}, false},
  };
  // The same with coordinates in degrees, where 10 is a metre.
  for (const double unit : {1.0, 1e-6}) {
    const auto scaled = [&](Points points) {
      for (Point& p : points) p = {150 + p.x * unit, -30 + p.y * unit};
      return points;
    };
    const Points polygon = scaled(ring);
    for (const auto& row : cases) {
      const Points line = scaled(row.line), points = scaled(row.points);
      const CrossedLine result = insert_line_crossings(line, {polygon});
      ASSERT_EQ(result.points.size(), points.size()) << unit;
      for (std::size_t i = 0; i < points.size(); ++i) {
        EXPECT_NEAR(result.points[i].x, points[i].x, 1e-3 * unit);
        EXPECT_NEAR(result.points[i].y, points[i].y, 1e-3 * unit);
      }
      EXPECT_EQ(result.crossings.size(), row.crossings.size()) << unit;
      EXPECT_EQ(count_line_crossings(line, {polygon}), row.crossings.size());
      EXPECT_EQ(result.startsInside, row.startsInside) << unit;
    }
  }
}

TEST(Crossings, MayBeVerticesOfBoth) {
  const Points line{{-1.7, 8}, {4.4, 2.3}, {3.6, 2.8}};
  EXPECT_EQ(count_line_crossings(line, {Points{{4.4, 2.3}, {3, 3.6}, {3.5, 2.5}, {4.4, 2.3}}}), 1u);
  // An inward corner is on the boundary, too.
  const Points notched{{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}, {0, 0}};
  EXPECT_FALSE(insert_line_crossings(Points{{2, 1}, {2, -1}}, {notched}).startsInside);
  // Whoever goes on along a side crosses the others at its corners.
  const Points along{{-1, -1.0 / 3}, {4, 4.0 / 3}};
  EXPECT_EQ(count_line_crossings(along, {Points{{0.3, 0.1}, {2.1, 0.7}, {1, 3}, {0.3, 0.1}}}), 2u);
}

TEST(Crossings, CountTheEndsOfOpenLines) {
  const Points line{{0, 0}, {10, 0}};
  const Points touching{{5, 0}, {5, 5}};
  EXPECT_EQ(count_line_crossings(line, {touching}), 1u);
  EXPECT_EQ(count_line_crossings(line, {Points{touching.rbegin(), touching.rend()}}), 1u);
}

}  // namespace
}  // namespace vortan
