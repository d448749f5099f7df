/*
 * Checks the statistics that cellmorph takes cell by cell across several grids, and the number of
 * the grid a value came from. One table of cases shares four input grids, each case with its own
 * options, output file and expected rows. The later tests run the program directly for file names,
 * unusual no-data values, large numbers of grids and refused input.
 */
#include <cstdlib>

#include "tools/cellmorph/grid_cases.h"

namespace vortan::test {
namespace {

class Statistics : public GridCases {};

TEST_P(Statistics, OfFourGrids) {
  folder.write("a.asc", asciiGrid({"1 -999 5", "4 -999 -999"}));
  folder.write("b.asc", asciiGrid({"4 2 5", "-999 -999 7"}));
  folder.write("c.asc", asciiGrid({"2 -999 5", "6 -999 7"}));
  folder.write("d.asc", asciiGrid({"3 -999 5", "5 -999 7"}));
  folder.write("dem.asc", asciiGrid({"0 1 0", "9 0 -999"}));
  // This order numbers the sources 1 to 4; dem.asc is not among them, as it is ground named by
  // -dem.
  check({"a.asc", "b.asc", "c.asc", "d.asc"});
}

// In the expected rows - is an empty cell. Minimum and plain mean need all four grids wet, maximum
// just one. Ranks sort empty cells lowest, so 4, -, 6, 5 has the median 5, third of four. On ties
// the maximum names the first grid and rank 4 the last. With -dem, ground stands in for empty
// cells: (1 + 2 + 1 + 1) / 4 = 1.25. With -bd10, partly wet cells take a neighbour's mean, such as
// 5 in the second cell.
const GridCase cases[] = {
    {"Minimum", {"-statMin"}, "a_Min_Val.asc", "1 - 5|- - -"},
    {"MinimumSource", {"-statMin"}, "a_Min_Src.asc", "1 - 1|- - -"},
    {"Maximum", {"-statMax"}, "a_Max_Val.asc", "4 2 5|6 - 7"},
    {"MaximumSource", {"-statMax"}, "a_Max_Src.asc", "2 2 1|3 - 2"},
    {"WetShare", {"-statFrac"}, "a_Frac_Wet.asc", "1 0.25 1|0.75 - 0.75"},
    {"Median", {"-statMedian"}, "a_Median_Val.asc", "3 - 5|5 - 7"},
    {"MedianSource", {"-statMedian"}, "a_Median_Src.asc", "4 4 3|4 - 3"},
    {"LowestRankInAnyCase", {"-statrank1"}, "a_Rank1_Val.asc", "1 - 5|- - -"},
    {"AllRanks", {"-statRankAll"}, "a_Rank4_Src.asc", "2 2 4|3 - 4"},
    {"Mean", {"-statMean"}, "a_Mean_Val.asc", "2.5 - 5|- - -"},
    {"MeanSourceAbove", {"-statMean"}, "a_Mean_Src.asc", "4 - 1|- - -"},
    {"MeanSourceClosest", {"-statMean", "-closest"}, "a_Mean_Src.asc", "3 - 1|- - -"},
    {"MeanOverGround", {"-statMean", "-dem", "dem.asc"}, "a_Mean_Val.asc", "2.5 1.25 5|6 - -"},
    {"MeanCarriedOutward", {"-statMean", "-bd10"}, "a_Mean_Val.asc", "2.5 5 5|2.5 - 5"},
    {"AllIntoOneName", {"-statAll", "-out", "all.asc"}, "all_Median_Val.asc", "3 - 5|5 - 7"},
};

INSTANTIATE_TEST_SUITE_P(All, Statistics, testing::ValuesIn(cases), nameOfCase);

TEST(StatisticsFiles, AreNamedAfterTheFirstGrid) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1"}));
  folder.write("b.asc", asciiGrid({"2"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-statMin", "-statFrac", "a.asc", "b.asc"}).status,
            0);
  // A share of wet grids has no single source, so only the minimum adds a Src grid.
  EXPECT_EQ(folder.names(),
            (std::vector<std::string>{"a.asc", "a_Frac_Wet.asc", "a_Min_Src.asc", "a_Min_Val.asc",
                                      "a_Src_legend.csv", "b.asc"}));
  EXPECT_EQ(folder.read("a_Src_legend.csv"),
            "\"Value in Grid\",\"Source Grid File\"\n1,a.asc\n2,b.asc\n");
}

TEST(StatisticsOfForeignGrids, TakeNoDataThatIsNoUsualNumber) {
  // A nan is unequal even to itself, and the other value is the largest float, which would win the
  // maximum if taken for data.
  for (const std::string noData : {"nan", "3.4028234663852886e+38"}) {
    const TemporaryFolder folder;
    folder.write("a.asc", asciiGrid({"1 " + noData}, noData));
    EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-statMax", "a.asc", "a.asc"}).status, 0);
    EXPECT_EQ(rowsOf(folder.path("a_Max_Val.asc")), "1 -") << noData;
  }
}

TEST(StatisticsOfManyGrids, TakeMoreGridsThanFilesCanBeOpen) {
  const TemporaryFolder folder;
  // Two bands, as memory for all grids holds one row of each.
  std::string rows;
  // The first row is all 2 and the second all 1, so swapped bands show in the first and last cell.
  for (int row = 2; row > 0; --row)
    for (int column = 0; column < 100'000; ++column)
      rows += std::to_string(row) + (column == 99'999 ? "\n" : " ");
  for (int i = 0; i < 90; ++i)
    folder.write("g" + std::to_string(i) + ".asc",
                 "ncols 100000\nnrows 2\nxllcorner 0\nyllcorner 0\ncellsize 1\n" + rows);
  // The limit of 80 open files, below the 90 grids, has to be set in the shell that starts the
  // program. The quotes keep that shell from expanding *.asc, so the program gets the pattern
  // itself.
  const std::string command = "cd " + folder.path() + " && ulimit -n 80 && '" +
                              builtProgram("cellmorph") +
                              "' -b -statMedian -src '*.asc' -out m.flt > log < /dev/null";
  ASSERT_EQ(std::system(command.c_str()), 0) << folder.read("log");
  const std::vector<float> cells = cellsOf(folder.path("m_Median_Val.flt"));
  EXPECT_EQ(std::pair(cells.front(), cells.back()), std::pair(2.0F, 1.0F));
}

TEST(StatisticsOfManyGrids, KeepTheMeanOfEqualOnes) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"812.34"}));
  std::vector<std::string> arguments(1000, "a.asc");
  arguments.insert(arguments.begin(), {"-b", "-statMean", "-src", "-flt", "-bd1e30"});
  const ProgramResult result = runIn(folder, "cellmorph", arguments);
  // Equality is exact because a sum of 1000 terms kept in single precision can drift from 812.34.
  EXPECT_EQ(cellsOf(folder.path("a_Mean_Val.flt")), std::vector<float>{812.34F});
  EXPECT_TRUE(result.printed("\nIteration 0 extra wet cells 0\nDone.")) << result.output;
}

TEST(StatisticsErrors, EndTheRunBeforeAnythingIsWritten) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1"}));
  folder.write("b.asc", asciiGrid({"2"}));
  folder.write("other.asc", asciiGrid({"2"}, "-998"));
  const std::vector<std::string> before = folder.names();
  // In the second run -statMin alone would be valid, so a file from it would show that rank 3 was
  // refused too late.
  const std::pair<std::vector<std::string>, const char*> runs[] = {
      {{"-statMin", "a.asc"}, "ERROR - Expecting more than 1 grid for \"-stat\" option.."},
      {{"-statMin", "-statRank3", "a.asc", "b.asc"}, "ERROR - Unable to process rank 3"},
      {{"-statMin", "a.asc", "other.asc"}, "data does not match for grid a.asc and other.asc"},
      {{"-statMean", "-bd50", "-dem", "b.asc", "a.asc", "b.asc"},
       "cannot be applied at the same time."}};
  // Each pair is copied, since runs is const and -b is inserted in front.
  for (auto [arguments, message] : runs) {
    arguments.insert(arguments.begin(), "-b");
    const ProgramResult result = runIn(folder, "cellmorph", arguments);
    EXPECT_EQ(result.status, 1) << message;
    EXPECT_TRUE(result.printed(message)) << result.output;
    EXPECT_EQ(folder.names(), before) << message;
  }
}

}  // namespace
}  // namespace vortan::test
