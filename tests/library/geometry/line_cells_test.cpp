#include "library/geometry/line_cells.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vortan {
namespace {

using Cells = std::vector<Cell>;

TEST(LineCells, AreThoseWhoseMiddleIsPassed) {
  const CellSize size{1, 1};
  const struct {
    Point a, b;
    Cells gridline_5, gridline, centres;
  } cases[] = {
      {{0.2, 0.3},
       {3.7, 1.2},
       {{0, 0}, {0, 1}, {0, 2}, {1, 3}},
       {{0, 0}, {0, 1}, {0, 2}, {1, 3}},
       {{0, 0}, {0, 1}, {0, 2}, {1, 3}}},
      {{0.5, 0.5},
       {2.5, 0.5},
       {{0, 0}, {0, 1}, {0, 2}},
       {{0, 1}, {0, 2}},
       {{0, 0}, {0, 1}, {0, 2}}},
      // Along the middle of a row, short of the middle of the last column.
      {{0.2, 0.5},
       {3.2, 0.5},
       {{0, 0}, {0, 1}, {0, 2}, {0, 3}},
       {{0, 0}, {0, 1}, {0, 2}},
       {{0, 0}, {0, 1}, {0, 2}}},
      {{1.9, 0.2},
       {0.1, 3.0},
       {{0, 1}, {1, 1}, {2, 0}},
       {{0, 1}, {1, 1}, {2, 0}, {2, 0}},
       {{0, 1}, {1, 1}, {2, 0}}},
      {{0.2, 0.1}, {0.8, 0.2}, {{0, 0}}, {{0, 0}}, {{0, 0}}},
      {{0.1, 0.1}, {0.3, 0.2}, {}, {}, {}},
      {{0.1, 0.1}, {0.1, 0.1}, {}, {}, {{0, 0}}},
      {{0.1, 0.1}, {0.10001, 0.1}, {}, {}, {{0, 0}}},
      {{-0.7, 0.5}, {0.7, 0.5}, {{0, -1}, {0, 0}}, {{0, -1}, {0, 0}}, {{0, -1}, {0, 0}}},
  };
  for (const auto& [a, b, five, plain, centres] : cases) {
    EXPECT_EQ(gridline_5(a, b, size), five) << a.x;
    EXPECT_EQ(gridline(a, b, size), plain) << a.x;
    EXPECT_EQ(gridline_centres(a, b, size), centres) << a.x;
    Cells turned = gridline_5(b, a, size);
    std::ranges::reverse(turned);
    EXPECT_EQ(turned, five) << a.x;
  }
  EXPECT_EQ(gridline_5({1, 1.5}, {19, 5.5}, {10, 2}), (Cells{{1, 0}, {2, 1}}));
}

TEST(LineCells, BlocksAndSteps) {
  const Point points[] = {{-1.5, 0.2}, {2.5, 7}};
  const BoxCells found = bounding_box_cells(points, {1, 1}, 5, 5);
  EXPECT_EQ(found.cells, (GridWindow{0, 4, 0, 2}));
  EXPECT_EQ(found.box.minX, -1.5);

  const CellSteps steps = cell_steps({2, -1}, {0, 3});
  EXPECT_EQ(steps.count, 3);
  EXPECT_EQ(steps.row, -1);
  EXPECT_EQ(steps.column, 0);
  EXPECT_EQ(cell_steps_scaled({0, 0}, {2, 4}, 10, 20).column, 2.5);
}

}  // namespace
}  // namespace vortan
