#include "library/geometry/turned_grid.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(TurnedGrid, PartsOfACell) {
  using Points = std::vector<Point>;
  const TurnedGrid grid{{100, 200}, {10, 0}};
  const std::pair<CellPart, Points> cases[] = {
      {CellPart::H, {{130, 220}}},
      {CellPart::C, {{125, 215}}},
      {CellPart::U, {{130, 215}}},
      {CellPart::uFace, {{130, 220}, {130, 210}}},
      {CellPart::V, {{125, 220}}},
      {CellPart::vFace, {{120, 220}, {130, 220}}},
      {CellPart::GRD, {{130, 220}, {130, 210}, {120, 210}, {120, 220}, {130, 220}}}};
  for (const auto& [part, points] : cases)
    EXPECT_EQ(geom_vn_cell_coords(grid, 2, 3, part), points) << static_cast<int>(part);
  EXPECT_EQ(geom_vn_cell_coords({{0, 0}, {3, 4}}, 0, 0, CellPart::C), (Points{{0.5, -3.5}}));
}

TEST(TurnedGrid, ExtentsGrowByBlocksOfCells) {
  Box extent;
  // Cells of 5 m: each column lies 3 m east and 4 m north of the one before, each row 4 m west and
  // 3 m north.
  gisExtentAddCellBlock(extent, {{100, 200}, {3, 4}}, 2, 2, 1, 2);
  EXPECT_EQ(extent.minX, 92);   // row 2, column 0
  EXPECT_EQ(extent.maxX, 102);  // row 1, column 2
  EXPECT_EQ(extent.minY, 203);  // row 1, column 0
  EXPECT_EQ(extent.maxY, 214);  // row 2, column 2
  extent.join({90, 95, 210, 220});
  EXPECT_EQ(extent.minX, 90);
  EXPECT_EQ(extent.maxX, 102);
  EXPECT_EQ(extent.minY, 203);
  EXPECT_EQ(extent.maxY, 220);
}

}  // namespace vortan
