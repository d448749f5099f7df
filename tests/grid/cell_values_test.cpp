/*
 * Checks how two grids of vector components become magnitude and direction, in each way of giving
 * the direction.
 */
#include "grid/cell_values.h"

#include <gtest/gtest.h>

#include "support/grids.h"

namespace vortan::test {
namespace {

using Cells = std::vector<float>;
constexpr float none = GridFile::empty;

TEST(CellValues, OfTwoComponentsGiveMagnitudeAndDirection) {
  Grid x({.rows = 1, .columns = 5}, 0), y = x;
  x.values = {0, -3, 0, noValue, 1};
  y.values = {2, 0, -4, 1, noValue};
  // Degrees run anticlockwise from the x axis, bearings clockwise from north: (-3, 0) points west,
  // which is 180 or 270. A cell that is empty in either component is empty in both results.
  const std::tuple<VectorDirection, Cells, Cells> cases[] = {
      {VectorDirection::degrees, {2, 3, 4, none, none}, {90, 180, -90, none, none}},
      {VectorDirection::bearing, {2, 3, 4, none, none}, {0, 270, 180, none, none}},
      {VectorDirection::radians,
       {2, 3, 4, none, none},
       {1.5707964F, 3.1415927F, -1.5707964F, none, none}},
      {VectorDirection::components, {0, -3, 0, none, none}, {2, 0, -4, none, none}},
  };
  for (const auto& [direction, magnitudes, directions] : cases) {
    const GridVectors vectors = gridVectorMagnitudeDirection(x, &y, direction);
    EXPECT_EQ(comparable(vectors.magnitude.values), magnitudes);
    EXPECT_EQ(comparable(vectors.direction.values), directions);
  }
  // Without a second component the values pass through with their sign: -3 doesn't become 3.
  EXPECT_EQ(comparable(gridVectorMagnitudeDirection(x, nullptr).magnitude.values),
            comparable(x.values));
}

}  // namespace
}  // namespace vortan::test
