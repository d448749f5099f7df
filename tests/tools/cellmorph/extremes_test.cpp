#include <gtest/gtest.h>

#include <algorithm>

#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

constexpr float none = GridFile::empty;
using Cells = std::vector<float>;

TEST(CellmorphExtremes, TakeTheBestValueAndNameItsSource) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 5 -999", "2 -999 -999"}));
  folder.write("b.asc", asciiGrid({"3 4 -999", "2 7 -999"}));
  folder.write("c.asc", asciiGrid({"3 6 0.5", "-3 -999 -999"}));

  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-max", "a.asc", "b.asc", "c.asc"}).status, 0);
  EXPECT_EQ(cellsOf(folder.path("a(maxmax).asc")), (Cells{3, 6, 0.5, 2, 7, none}));
  EXPECT_EQ(cellsOf(folder.path("a(maxmax)_src.asc")), (Cells{2, 3, 3, 1, 2, none}));
  EXPECT_EQ(folder.read("a(maxmax)_src_legend.csv"),
            "\"Value in Grid\",\"Source Grid File\"\n1,a.asc\n2,b.asc\n3,c.asc\n");

  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-min", "?.asc", "-out", "low.flt"}).status, 0);
  EXPECT_EQ(cellsOf(folder.path("low.flt")), (Cells{1, 4, 0.5, -3, 7, none}));
  EXPECT_EQ(cellsOf(folder.path("low_src.flt")), (Cells{1, 2, 3, 3, 2, none}));
}

// Or the older sources would lie beside new values.
TEST(CellmorphExtremes, AndOtherPairsOfOutputsTakeTheirNamesTogether) {
  const struct {
    std::vector<std::string> command;
    std::string values, refused;
  } cases[] = {{{"-max", "a.asc", "b.asc"}, "m.asc", "m_src.asc"},
               {{"-max", "a.asc", "b.asc"}, "m.asc", "m_src_legend.csv"},
               {{"-statMax", "a.asc", "b.asc"}, "m_Max_Val.asc", "m_Max_Src.asc"},
               {{"-dif", "a.asc", "b.asc"}, "m.asc", "m_wd.asc"},
               {{"-remap", "-wl", "a.asc", "-dem", "b.asc"}, "a_remap_h.asc", "a_remap_d.asc"}};
  for (auto [command, values, refused] : cases) {
    const TemporaryFolder folder;
    folder.write("a.asc", asciiGrid({"1 5", "2 4"}));
    folder.write("b.asc", asciiGrid({"3 4", "1 1"}));
    const std::string older = asciiGrid({"9 9", "9 9"});
    folder.write(values, older);
    folder.write(refused + "/file", "");
    command.insert(command.end(), {"-b", "-out", "m.asc"});
    EXPECT_EQ(runIn(folder, "cellmorph", command).status, 1) << refused;
    EXPECT_EQ(folder.read(values), older) << refused;
  }
}

TEST(CellmorphExtremes, WriteNoSourceGridWhenToldSo) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-max", "-src", "a.asc", "-out", "m.asc"}).status, 0);
  EXPECT_EQ(folder.names(), (std::vector<std::string>{"a.asc", "m.asc"}));
}

TEST(CellmorphExtremes, LeaveOutCellsWithoutDataWhateverTheirValue) {
  for (const std::string noData :
       {"9999", "0", "nan", "3.4028235e+38", "-3.4028235e+38", "-9999.99"}) {
    const TemporaryFolder folder;
    folder.write("a.asc", asciiGrid({"1 " + noData + " " + noData}, noData));
    folder.write("b.asc", asciiGrid({"-1 -2 -999"}));
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-max", "-out", "max", "a.asc", "b.asc"}).status,
              0);
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-min", "-out", "min", "a.asc", "b.asc"}).status,
              0);
    EXPECT_EQ(cellsOf(folder.path("max.asc")), (Cells{1, -2, none})) << noData;
    EXPECT_EQ(cellsOf(folder.path("min.asc")), (Cells{-1, -2, none})) << noData;
  }
}

TEST(CellmorphExtremes, LargeGridsAreWholeThoughReadInBands) {
  constexpr std::size_t side = 3000;
  const TemporaryFolder folder;
  const auto writeFlt = [&](const std::string& name, const Cells& cells) {
    folder.write(
        name + ".hdr",
        "ncols 3000\nnrows 3000\nxllcorner 0\nyllcorner 0\ncellsize 1\nbyteorder LSBFIRST\n");
    folder.write(name + ".flt", {reinterpret_cast<const char*>(cells.data()), 4 * cells.size()});
  };
  Cells a(side * side), b(side * side);
  for (std::size_t i = 0; i < a.size(); ++i) {
    a[i] = static_cast<float>(i * 7 % 10007);
    b[i] = static_cast<float>(i * 11 % 10009);
  }
  writeFlt("a", a);
  writeFlt("b", b);
  std::ranges::transform(a, b, a.begin(),
                         [](float one, float other) { return std::max(one, other); });
  writeFlt("expected", a);
  for (const std::string operation : {"-max", "-statMax"}) {
    runIn(folder, "cellmorph", {"-b", operation, "-src", "-out", "best.flt", "a.flt", "b.flt"});
    const std::string name = operation == "-max" ? "best.flt" : "best_Max_Val.flt";
    EXPECT_TRUE(folder.read(name) == folder.read("expected.flt")) << operation;
  }
}

TEST(CellmorphExtremes, RefuseGridsThatDoNotMatch) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  folder.write("b.asc", asciiGrid({"1 2", "3 4"}));
  const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-max", "a.asc", "b.asc"});
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(
      result.printed("ERROR - number of rows for input grids do not match. Rows = 1 and 2\n"));
  EXPECT_EQ(folder.names().size(), 2u);
}

TEST(CellmorphExtremes, TellOfCellSizesThatMoveTheLastCells) {
  const TemporaryFolder folder;
  std::string values;
  for (int i = 0; i < 60; ++i) values += " 1";
  const auto write = [&](const std::string& name, const std::string& cellSize) {
    folder.write(name, "ncols 60\nnrows 1\nxllcorner 0\nyllcorner 0\ncellsize " + cellSize +
                           "\nNODATA_value -999\n" + values + "\n");
  };
  write("a.asc", "0.5");
  for (const auto& [cellSize, isTold] : {std::pair("0.502", false), {"0.505", true}}) {
    write("b.asc", cellSize);
    const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-max", "a.asc", "b.asc"});
    EXPECT_EQ(result.status, 0);
    EXPECT_EQ(result.printed("WARNING - The cell sizes of the input grids are 0.5 and 0.505."),
              isTold);
  }
}

}  // namespace
}  // namespace vortan::test
