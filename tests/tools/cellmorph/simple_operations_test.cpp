/*
 * Runs the cellmorph program on grids of a few cells and checks the files it leaves behind. Inputs
 * are written as text into a temporary folder, runIn runs the program there, and cellsOf or
 * readGridFile reads the result back, with empty cells given as none whatever no-data value the
 * file uses.
 */
#include <gtest/gtest.h>

#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

constexpr float none = GridFile::empty;
using Cells = std::vector<float>;

TEST(CellmorphCutOff, KeepsCellsFromTheThresholdOn) {
  const TemporaryFolder folder;
  folder.write("depth.asc", asciiGrid({"0.25 0.2 -999 3"}));
  folder.write("level.asc", asciiGrid({"10 11 12 -9999"}, "-9999"));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-cd0.25", "depth.asc"}).status, 0);
  // The threshold itself is kept: 0.25 stays and 0.2 goes.
  EXPECT_EQ(cellsOf(folder.path("depth_cd0.25.asc")), (Cells{0.25, none, none, 3}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-cd0.25", "depth.asc", "level.asc"}).status, 0);
  // With a second grid the first is the mask: 11 and 12 go because depth is 0.2 and empty there,
  // and the last cell is empty in level itself.
  EXPECT_EQ(cellsOf(folder.path("level_filtered0.25.asc")), (Cells{10, none, none, none}));
  // "_cd1." ends in no extension.
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-cd1", "depth.asc"}).status, 0);
  EXPECT_EQ(cellsOf(folder.path("depth_cd1..asc")), (Cells{none, none, none, 3}));
}

TEST(CellmorphTransform, ScalesAndShiftsInSinglePrecision) {
  const TemporaryFolder folder;
  folder.write("dem.asc", asciiGrid({"100 -999"}));
  ASSERT_EQ(runIn(folder, "cellmorph",
                  {"-b", "-trans_m0.3048", "-trans_c10", "dem.asc", "-decimal6", "-flt"})
                .status,
            0);
  // The factor applies before the shift, about 40.48 here, and the F suffixes make the expected
  // value round as floats do.
  EXPECT_EQ(cellsOf(folder.path("dem_trans.flt")), (Cells{0.3048F * 100.0F + 10.0F, none}));
}

TEST(CellmorphConvert, CopiesEachGridIntoTheFormat) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1.5 -999", "2 3"}));
  folder.write("b.asc", asciiGrid({"4 -9999.99"}, "-9999.99"));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "a.asc", "b.asc"}).status, 0);
  const GridFile a = readGridFile(folder.path("a.flt"));
  EXPECT_EQ(a.cells, (Cells{1.5, none, 2, 3}));
  EXPECT_EQ(std::tuple(a.xll, a.yll, a.cellSize, a.noData), std::tuple(100, 200, 10, -999));
  EXPECT_EQ(cellsOf(folder.path("b.flt")), (Cells{4, none}));

  // The -5 after -ndv must be taken as its value, not as another option.
  ASSERT_EQ(
      runIn(folder, "cellmorph", {"-b", "-conv", "-ndv", "-5", "a.flt", "-out", "c.asc"}).status,
      0);
  EXPECT_EQ(readGridFile(folder.path("c.asc")).noData, -5);
  EXPECT_EQ(cellsOf(folder.path("c.asc")), (Cells{1.5, none, 2, 3}));
}

TEST(CellmorphConvert, RefusesOneNameForSeveralGridsAndKeepsItsInput) {
  const TemporaryFolder folder;
  const std::string input = asciiGrid({"1.23456 2"});
  folder.write("a.asc", input);
  folder.write("b.asc", input);
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "a.asc", "b.asc", "-out", "c.flt"}).status,
            1);
  EXPECT_EQ(folder.names().size(), 2u);
  // Source and target have the same name here, so the text must survive with all five decimals.
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.asc"}).status, 0);
  EXPECT_EQ(folder.read("a.asc"), input);
}

}  // namespace
}  // namespace vortan::test
