#include "grid/grid.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vortan {
namespace {

TEST(CellWithNearestCorner, IsThatOfTheNodeOnWhichAPointLies) {
  for (const double size : {0.05, 0.1, 0.2, 0.4, 0.8, 3.0}) {
    GridHeader grid;
    grid.xll = 500000;
    grid.yll = 5800000;
    grid.dx = size;
    for (std::int64_t node = 1; node < 1000; ++node) {
      const double offset = static_cast<double>(node) * size;
      const Cell cell = cellWithNearestCorner(grid, grid.xll + offset, grid.yll + offset);
      const Cell below = cellWithNearestCornerBelow(grid, grid.xll + offset, grid.yll + offset);
      const double halfWay = grid.xll + offset + 0.5 * size;
      ASSERT_EQ(cellWithNearestCornerBelow(grid, halfWay, grid.yll).column, node - 1) << size;
      ASSERT_EQ(cell.row, node - 1) << size;
      ASSERT_EQ(below.row, node - 1) << size;
      ASSERT_EQ(below.column, node - 1) << size;
    }
  }
}

TEST(CellWithNearestCorner, TakesTheNextCellFromItsCentreOnInDegrees) {
  GridHeader grid;
  grid.xll = grid.yll = 15.1234;
  grid.dx = 5e-5;
  for (std::int64_t cell = 0; cell < 1000; ++cell) {
    const double centre = 15.1234 + (static_cast<double>(cell) + 0.5) * 5e-5;
    const double edge = 15.1234 + static_cast<double>(cell) * 5e-5;
    ASSERT_EQ(cellWithNearestCorner(grid, centre, centre).row, cell);
    ASSERT_EQ(cellAround(grid, edge, edge).column, cell);
  }
}

TEST(CellAround, LiesOnTheSideOfAPointFarAway) {
  const GridHeader grid{.rows = 2, .columns = 2, .dx = 1};
  EXPECT_GT(cellAround(grid, 1e300, 0).column, 2);
  EXPECT_LT(cellAround(grid, -1e300, 0).column, 0);
  EXPECT_FALSE(holdsCell(grid, cellAround(grid, std::nan(""), 0)));
}

}  // namespace
}  // namespace vortan
