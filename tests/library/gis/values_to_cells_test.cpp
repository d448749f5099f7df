/*
 * Checks how objects of a layer give their values to the cells of a grid or to the sides between
 * cells. The first test reads a layer of mixed objects onto a turned grid, the second passes
 * single objects straight to a small grid with default settings. The returned count covers the
 * values given, so a side that is reached twice counts twice.
 */
#include "library/gis/values_to_cells.h"

#include <gtest/gtest.h>

#include <numbers>

#include "common/files/session.h"
#include "support/layers.h"

namespace vortan::test {
namespace {

// A grid of 3 rows and 4 columns of 10 m that runs north from (100, 200): its first row lies east.
const CellGrid turned{.origin = {100, 200},
                      .angle = std::numbers::pi_v<float> / 2,
                      .dx = 10,
                      .dy = 10,
                      .rows = 3,
                      .columns = 4};

TEST(ValuesToCells, AreThoseOfTheObjectsThatTouchThem) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"Code Integer", "Name Char(9)"},
                    {{region("78 202, 98 202, 98 222, 78 222"), "7,\"a\""},
                     {"Pline 2\n75 195\n75 255", "123456789,\"b\""},
                     {"Point 95 235", "3,\"c\""},
                     {"Point 101 235", "4,\"outside\""},
                     {"Rect 70 200 80 210", "5,\"d\""}});
  const ProgramResult result = session(folder, [] {
    std::vector<std::int32_t> cells(12);
    int layer = gisOpenLayer("a.mif", LayerMode::input);
    gisReadHeader(layer);
    const std::int64_t count = gisValuesToCells(layer, turned, {.whole = cells});
    gisCloseLayer(layer);
    constexpr int line = 123456789;
    // Rows run west from x = 100. The region takes only cells whose middle it covers, so 4 and not
    // those it merely reaches at x = 78 or y = 222. The line at x = 75 fills the third row; its
    // value is too large for a float to hold exactly.
    EXPECT_EQ(cells, (std::vector<std::int32_t>{7, 7, 0, 3, 7, 7, 0, 0, line, line, line, line}));
    EXPECT_EQ(count, 4 + 4 + 1);
    std::exit(testing::Test::HasFailure() ? 1 : 7);
  });
  EXPECT_EQ(result.status, 7) << result.output << result.errors;
  EXPECT_TRUE(result.printed("WARNING 2073 - Object ignored."));
}

TEST(ValuesToCells, ReachTheSidesOfCells) {
  const CellGrid grid{.rows = 2, .columns = 2};
  std::vector<float> upper(4), right(4);
  const CellTargets targets{
      .upperSides = upper, .rightSides = right, .addsToSides = true, .isShared = true};
  const GIS_OBJECT_TYPE line{.kind = GisKind::line, .points = {{0.2, 0.5}, {1.8, 0.5}}};
  // Each of the two cells crossed gives half of 3 to its sides. The side between them gets 1.5
  // from both, which makes 3, and counts twice.
  EXPECT_EQ(gisObjectValuesToCells(line, {3}, grid, targets), 2 + 3);
  EXPECT_EQ(upper, (std::vector<float>{1.5, 1.5, 0, 0}));
  EXPECT_EQ(right, (std::vector<float>{3, 1.5, 0, 0}));

  const GIS_OBJECT_TYPE square{.kind = GisKind::region,
                               .points = {{0, 0}, {1.2, 0}, {1.2, 1.2}, {0, 1.2}, {0, 0}}};
  // Only the middle of the first cell lies in the square. Without adding or sharing, the full 8
  // replaces what its two sides held, and the other sides keep their values.
  EXPECT_EQ(gisObjectValuesToCells(square, {8}, grid, {.upperSides = upper, .rightSides = right}),
            2);
  EXPECT_EQ(upper, (std::vector<float>{8, 1.5, 0, 0}));
  EXPECT_EQ(right, (std::vector<float>{8, 1.5, 0, 0}));
}

}  // namespace
}  // namespace vortan::test
