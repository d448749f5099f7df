#include "library/gis/extent.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(GisExtent, GrowsByBlocksOfTurnedCells) {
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
