#include <gtest/gtest.h>

#include "support/program.h"
#include "tools/cellmorph/ascii_grids.h"

namespace vortan::test {
namespace {

struct Case {
  const char* name;
  std::vector<std::string> options;
  const char* output;
  const char* cells;
};

class Statistics : public testing::TestWithParam<Case> {};

TEST_P(Statistics, OfFourGrids) {
  const TemporaryFolder folder;
  folder.write("a.asc", grid(3, 2, "1 -999 5\n4 -999 -999\n"));
  folder.write("b.asc", grid(3, 2, "4 2 5\n-999 -999 7\n"));
  folder.write("c.asc", grid(3, 2, "2 -999 5\n6 -999 7\n"));
  folder.write("d.asc", grid(3, 2, "3 -999 5\n5 -999 7\n"));
  folder.write("dem.asc", grid(3, 2, "0 1 0\n9 0 -999\n"));
  const Case& test = GetParam();
  std::vector<std::string> arguments = {"-b", "-decimal2"};
  arguments.insert(arguments.end(), test.options.begin(), test.options.end());
  arguments.insert(arguments.end(), {"a.asc", "b.asc", "c.asc", "d.asc"});
  const ProgramResult result = runIn(folder, "cellmorph", arguments);
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(asciiCells(folder.read(test.output)), test.cells) << result.output;
}

const Case cases[] = {
    {"Minimum", {"-statMin"}, "a_Min_Val.asc", "1.00 -999.0 5.00|-999.0 -999.0 -999.0"},
    {"MinimumSource", {"-statMin"}, "a_Min_Src.asc", "1.00 -999.0 1.00|-999.0 -999.0 -999.0"},
    {"Maximum", {"-statMax"}, "a_Max_Val.asc", "4.00 2.00 5.00|6.00 -999.0 7.00"},
    {"MaximumSource", {"-statMax"}, "a_Max_Src.asc", "2.00 2.00 1.00|3.00 -999.0 2.00"},
    {"WetShare", {"-statFrac"}, "a_Frac_Wet.asc", "1.00 0.25 1.00|0.75 -999.0 0.75"},
    {"Median", {"-statMedian"}, "a_Median_Val.asc", "3.00 -999.0 5.00|5.00 -999.0 7.00"},
    {"MedianSource", {"-statMedian"}, "a_Median_Src.asc", "4.00 4.00 3.00|4.00 -999.0 3.00"},
    {"LowestRankInAnyCase",
     {"-statrank1"},
     "a_Rank1_Val.asc",
     "1.00 -999.0 5.00|-999.0 -999.0 -999.0"},
    {"AllRanks", {"-statRankAll"}, "a_Rank4_Src.asc", "2.00 2.00 4.00|3.00 -999.0 4.00"},
    {"Mean", {"-statMean"}, "a_Mean_Val.asc", "2.50 -999.0 5.00|-999.0 -999.0 -999.0"},
    {"MeanSourceAbove", {"-statMean"}, "a_Mean_Src.asc", "4.00 -999.0 1.00|-999.0 -999.0 -999.0"},
    {"MeanSourceClosest",
     {"-statMean", "-closest"},
     "a_Mean_Src.asc",
     "3.00 -999.0 1.00|-999.0 -999.0 -999.0"},
    {"MeanOverGround",
     {"-statMean", "-dem", "dem.asc"},
     "a_Mean_Val.asc",
     "2.50 1.25 5.00|6.00 -999.0 -999.0"},
    {"MeanCarriedOutward",
     {"-statMean", "-bd2"},
     "a_Mean_Val.asc",
     "2.50 5.00 5.00|2.50 -999.0 5.00"},
    {"AllIntoOneName",
     {"-statAll", "-out", "all.asc"},
     "all_Median_Val.asc",
     "3.00 -999.0 5.00|5.00 -999.0 7.00"},
};

INSTANTIATE_TEST_SUITE_P(All, Statistics, testing::ValuesIn(cases),
                         [](const auto& test) { return test.param.name; });

TEST(StatisticsFiles, AreNamedAfterTheFirstGrid) {
  const TemporaryFolder folder;
  folder.write("a.asc", grid(1, 1, "1\n"));
  folder.write("b.asc", grid(1, 1, "2\n"));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-statMin", "-statFrac", "a.asc", "b.asc"}).status,
            0);
  EXPECT_EQ(folder.names(),
            (std::vector<std::string>{"a.asc", "a_Frac_Wet.asc", "a_Min_Src.asc", "a_Min_Val.asc",
                                      "a_Src_legend.csv", "b.asc"}));
  EXPECT_EQ(folder.read("a_Src_legend.csv"),
            "\"Value in Grid\",\"Source Grid File\"\n1,a.asc\n2,b.asc\n");
}

TEST(StatisticsOfForeignGrids, TakeNoDataThatIsNoUsualNumber) {
  for (const std::string noData : {"nan", "3.4028234663852886e+38"}) {
    const TemporaryFolder folder;
    std::string text = grid(2, 1, "1 " + noData + "\n");
    folder.write("a.asc", text.replace(text.find("-999"), 4, noData));
    EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-statMax", "a.asc", "a.asc"}).status, 0);
    EXPECT_EQ(asciiCells(folder.read("a_Max_Val.asc")), "1.000 -999.0") << noData;
  }
}

TEST(StatisticsErrors, EndTheRunBeforeAnythingIsWritten) {
  const TemporaryFolder folder;
  folder.write("a.asc", grid(1, 1, "1\n"));
  folder.write("b.asc", grid(1, 1, "2\n"));
  std::string other = grid(1, 1, "2\n");
  folder.write("other.asc", other.replace(other.find("-999"), 4, "-998"));
  const std::vector<std::string> before = folder.names();
  const std::pair<std::vector<std::string>, const char*> runs[] = {
      {{"-statMin", "a.asc"}, "ERROR - Expecting more than 1 grid for \"-stat\" option.."},
      {{"-statMin", "-statRank3", "a.asc", "b.asc"}, "ERROR - Unable to process rank 3"},
      {{"-statMin", "a.asc", "other.asc"}, "data does not match for grid a.asc and other.asc"},
      {{"-statMean", "-bd5", "-dem", "b.asc", "a.asc", "b.asc"},
       "cannot be applied at the same time."}};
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
