/*
 * Exercises replacing cell values, sampling one grid into another and filling grids from the
 * triangles of a mesh. The grids are tiny and built by gridOf, so that each expected cell can be
 * worked out by hand. Values are listed from the southern row up, and comparable lets the results
 * be checked against lists that mark empty cells with none.
 */
#include "library/grid/cell_values.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "library/grid/mesh_samples.h"
#include "support/grids.h"

namespace vortan::test {
namespace {

using Cells = std::vector<float>;
constexpr float none = GridFile::empty;

// At (0, 0) with cells of 1; the southern row first.
Grid gridOf(std::int64_t columns, const Cells& cells) {
  // The row count follows from the list, 6 cells in 3 columns making 2 rows, so the length must be
  // a multiple of the columns.
  Grid grid({.rows = std::ssize(cells) / columns,
             .columns = columns,
             .xll = 0,
             .yll = 0,
             .dx = 1,
             .dy = 1},
            0);
  grid.values.assign(cells.begin(), cells.end());
  std::ranges::replace(grid.values, none, noValue);
  return grid;
}

TEST(CellValues, AreReplacedInAWindow) {
  // The window leaves out the third column, whose 5s stay. Inside it 5.00005 still counts as 5,
  // but 5.0002 does not.
  Grid grid = gridOf(3, {5, 5, 5, 5.00005F, 5.0002F, 5});
  gridReplaceValue(grid, {.firstRow = 0, .lastRow = 1, .firstColumn = 0, .lastColumn = 1}, 5, 7);
  EXPECT_EQ(comparable(grid.values), (Cells{7, 7, 5, 7, 5.0002F, 5}));
}

TEST(CellValues, AreSampledFromATurnedGrid) {
  // Turned by 90 degrees, the source's columns run north and its rows run west from (3, 0).
  Grid source = gridOf(2, {1, 2, 3, 4, 5, none});
  source.xll = 3;
  Grid target = gridOf(4, Cells(8, 0));
  // The first target cell has its middle at (0.5, 0.5), 2.5 cells west of x = 3, which is row 2,
  // column 0 of the source: 5. The seventh is switched off by its 0 and keeps its old value; the
  // fourth lies outside and becomes empty.
  gridSampleRotated(target, std::vector<std::uint8_t>{1, 1, 1, 1, 1, 1, 0, 1}, source, 90);
  EXPECT_EQ(comparable(target.values), (Cells{5, 3, 1, none, none, 4, 0, none}));

  // Half a cell off in both directions: the mean of four, or the nearest of them beside no data.
  source = gridOf(2, {1, 2, 3, 4, 5, none});
  target = gridOf(1, {0, 0});
  target.xll = 0.5;
  target.yll = 0.5;
  gridSampleRotated(target, std::vector<std::uint8_t>{1, 1}, source, 0);
  EXPECT_EQ(comparable(target.values), (Cells{2.5F, none}));
}

// Two triangles; the second is dry.
TEST(MeshSamples, FillTheCellsOfTheirTriangles) {
  const std::vector<MeshTriangle> triangles{{{0, 1, 2}, true}, {{3, 1, 2}, false}};
  const std::vector<std::array<float, 2>> values{{10, 1}, {20, 3}, {30, 8}, {40, 5}};
  // A cell names its triangle counting from 1, with 0 for none, then its two weights.
  const std::vector<MeshCell> cells{{1, 0.5F, 0.5F}, {2, 0, 1}, {0, 0, 0}, {1, 1, 1}};
  const std::vector<std::uint8_t> active{0, 1, 1, 1};
  const GridWindow whole{0, 1, 0, 1};
  MeshResult mesh{triangles, values};
  Grid output = gridOf(2, Cells(4, 0));
  Grid second = output;

  // ((3 - 1) * 0.5 + 1 - 8) * 0.5 + 8, and ((20 - 10) * 0.5 + 10 - 30) * 0.5 + 30
  meshSampleToGrid(mesh, cells, {}, whole, output, &second);
  EXPECT_EQ(comparable(output.values), (Cells{5, none, none, 3}));
  EXPECT_EQ(comparable(second.values), (Cells{22.5F, none, none, 20}));
  // The window is the southern row alone, and the 3 left in the northern row by the first call is
  // emptied too. Value 0 picks the first number of each pair, and 22.5 rounds to 23.
  meshSampleToGrid(mesh, cells, {.value = 0, .round = true}, {0, 0, 0, 1}, output);
  EXPECT_EQ(comparable(output.values), (Cells{23, none, none, none}));

  mesh.onlyWetTriangles = false;
  // Without interpolation a cell takes the value of its triangle's first corner: node 0 gives 1
  // and node 3 gives 5.
  meshSampleToGrid(mesh, cells, {.interpolate = false}, whole, output);
  EXPECT_EQ(comparable(output.values), (Cells{1, 5, none, 1}));
  // Node 0 is inactive now, which empties both cells of the first triangle.
  mesh.activeNodes = active;
  meshSampleToGrid(mesh, cells, {.interpolate = false}, whole, output);
  EXPECT_EQ(comparable(output.values), (Cells{none, 5, none, none}));
}

TEST(MeshSamples, BecomeResultsByTheirType) {
  const std::vector<MeshTriangle> triangles{{{0, 0, 0}}};
  const std::vector<std::array<float, 2>> velocity{{0, 7}};
  const std::vector<MeshCell> cells{{1, 0, 0}, {0, 0, 0}};
  const Cells levels{12, 13}, ground{10, 10.5F};
  const std::vector<std::uint8_t> isWet{0, 1};
  const std::pair<std::string_view, Cells> cases[] = {
      {"H", {12, 13}}, {"d", {none, 2.5F}}, {"zh", {none, 10.5F}}, {"V", {7, none}}};
  for (const auto& [type, expected] : cases) {
    Grid output = gridOf(2, {0, 0});
    // H ignores the wet flags, whereas d is 13 - 10.5 = 2.5 in the wet second cell and empty in
    // the dry first one. V is empty in the second cell because that has no triangle.
    meshResultToGrid(type, {levels, ground, isWet}, {triangles, velocity}, cells, {}, output);
    EXPECT_EQ(comparable(output.values), expected) << type;
  }
}

}  // namespace
}  // namespace vortan::test
