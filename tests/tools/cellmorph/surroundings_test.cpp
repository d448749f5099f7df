/*
 * Compares closestCell with a plain scan of the whole grid over 4000 random cases from a fixed
 * seed. A trial scatters up to 89 values over a 9 by 150 grid, picks a point and radius, and
 * measures to the north-east corner of the cells with data. Corner and distance must both match
 * exactly, or both searches must find nothing.
 */
#include "tools/cellmorph/surroundings.h"

#include <gtest/gtest.h>

#include <random>

#include "common/geometry/measures.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

// The search goes outwards and stops early. It must find what a look at every cell finds, the first
// of equal distances too.
TEST(Surroundings, ClosestCellIsThatOfAFullSearch) {
  std::mt19937 random(7);
  const auto below = [&](unsigned long count) { return static_cast<double>(random() % count); };
  int found = 0;
  for (int trial = 0; trial < 4000; ++trial) {
    GridHeader header;
    header.rows = 9;
    header.columns = 150;
    header.xll = 500000;
    header.yll = 7000000;
    header.dx = header.dy = 0.5;
    Grid grid(header, noValue);
    for (int i = 0; i < trial % 90; ++i)
      grid.values[random() % grid.values.size()] = static_cast<float>(below(5));
    // Quarter steps on a grid of half units make equal distances common, and points may lie up to
    // 2.75 units outside the grid.
    const Point point{header.xll - 2 + below(320) / 4, header.yll - 2 + below(36) / 4};
    const float radius = static_cast<float>(1 + below(90)) / 2;

    const auto polygon = searchPolygon(point, radius);
    std::optional<Point> expected;
    float distance = 99999;
    for (std::int64_t row = 0; row < grid.rows; ++row)
      for (std::int64_t column = 0; column < grid.columns; ++column) {
        const Point corner{grid.xll + static_cast<double>(column + 1) * grid.dx,
                           grid.yll + static_cast<double>(row + 1) * grid.dx};
        if (!hasValue(grid.at(row, column)) || !inside_polygon(corner, Polygon{polygon}) ||
            point_distance(corner, point) >= distance)
          continue;
        // Equal distances were skipped above, so the first cell in row order wins.
        distance = point_distance(corner, point);
        expected = corner;
      }
    const auto closest = closestCell(grid, DataCells(grid), point, radius);
    ASSERT_EQ(closest.has_value(), expected.has_value()) << "trial " << trial;
    if (!expected) continue;
    ++found;
    ASSERT_EQ(closest->corner, *expected) << "trial " << trial;
    ASSERT_EQ(closest->distance, distance) << "trial " << trial;
  }
  // Without this, trials that find nothing could pass unnoticed.
  EXPECT_GT(found, 1000);
}

}  // namespace
}  // namespace vortan::cellmorph
