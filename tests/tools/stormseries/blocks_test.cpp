// The inputs made of blocks: KAVEL records and plain rows of numbers.
#include <gtest/gtest.h>

#include "tools/stormseries/support.h"

namespace vortan::test {
namespace {

std::string fields(const std::vector<std::string>& texts) {
  std::string lines;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    lines += std::string(10 - texts[i].size(), ' ') + texts[i];
    if (i % 8 == 7 || i + 1 == texts.size()) lines += "\n";
  }
  return lines;
}

const std::string kavelFile =
    "comment\n"
    "qt      12    9\n" +
    fields({"0", "0.5", "1", "1.5", "2", "2.5", "3", "3.5", "4"}) +
    fields({"0", "1", "2", "3", "4", "5", "6", "7", "8"}) + "QTR   99    2\n" + "HT   1A01    2\n" +
    fields({"1.25", "2.25"}) + fields({"10", "20"});

TEST(Kavel, InterpolatesSeriesWithOtherTimes) {
  TemporaryFolder folder;
  folder.write("k.dat", kavelFile);
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"});
  EXPECT_EQ(run.status, 0) << run.output;
  // The second series runs from 75 to 135 minutes: half a step around it has its end values.
  EXPECT_EQ(tableOf(folder, "k.dat.ts1"),
            "         2,         9\n"
            "Start_Index ,           1,           4\n"
            "End_Index   ,           9,           5\n"
            "Time (min)  ,QT00012,HT1A01\n"
            "        0.00,       0.000,            \n"
            "       30.00,       1.000,            \n"
            "       60.00,       2.000,            \n"
            "       90.00,       3.000,      12.500\n"
            "      120.00,       4.000,      17.500\n"
            "      150.00,       5.000,            \n"
            "      180.00,       6.000,            \n"
            "      210.00,       7.000,            \n"
            "      240.00,       8.000,            \n");
}

TEST(Kavel, KeepsEachSeriesOwnTimesInTs2) {
  TemporaryFolder folder;
  folder.write("k.dat", "QT   One      2\n" + fields({"0.5", "1"}) + fields({"3", "4"}) +
                            "RF   Two      1\n" + fields({"0.1234"}) + fields({"5.5"}));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "-ts2", "-e0", "k.dat"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(folder.read("k.dat.ts2"),
            "\"Time_QTOne\",\"QTOne\",\"Time_RFTwo\",\"RFTwo\"\n"
            "      0.5000,       3.000,      0.1234,       5.500\n"
            "      1.0000,       4.000,      0.6234,       0.000\n"
            "      1.5000,       0.000,            ,            \n");
}

TEST(Kavel, WritesAnEmptyTableWithoutRecords) {
  TemporaryFolder folder;
  folder.write("k.dat", "nothing\n");
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "-ts2", "k.dat"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("k.dat: no time series found\n")) << run.output;
  EXPECT_EQ(folder.read("k.dat.ts2"), "\n");
}

TEST(Rows, NamesBlocksAndNumbersTheirPoints) {
  TemporaryFolder folder;
  folder.write("data.txt",
               "Inflow, upper\n1 2 3\n4,5 ! last\n\n7 8\n"
               "Inflow B\n9\n");
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-rows", "-csv", "data.txt"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(folder.read("data.txt.csv"),
            "Time (hr)   ,Inflow  upper,data,Inflow B\n"
            "      1.0000,       1.000,       7.000,       9.000\n"
            "      2.0000,       2.000,       8.000,            \n"
            "      3.0000,       3.000,            ,            \n"
            "      4.0000,       4.000,            ,            \n"
            "      5.0000,       5.000,            ,            \n");
  EXPECT_FALSE(folder.has("data_peak_Q.txt.csv"));
}

TEST(Rows, GivesLargeValuesTheRoomTheyNeed) {
  TemporaryFolder folder;
  folder.write("d.txt", "A\n1000000000 -0.0004\nB\n-9999999 -20000000\n");
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-rows", "-csv", "d.txt"}).status, 0);
  EXPECT_EQ(folder.read("d.txt.csv"),
            "Time (hr)   ,A,B\n"
            "      1.0000,1000000000.000,-9999999.000\n"
            "      2.0000,      -0.000,-20000000.000\n");
}

TEST(Rows, SplitsColumnsIntoBlocks) {
  TemporaryFolder folder;
  folder.write("d.txt", "A\n1 2\nB\n3 4\nC\n5 6\n");
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-rows", "-csv", "-col2", "d.txt"}).status, 0);
  EXPECT_EQ(folder.read("d.txt.csv"),
            "Time (hr)   ,A,B\n"
            "      1.0000,       1.000,       3.000\n"
            "      2.0000,       2.000,       4.000\n"
            "\n"
            "Time (hr)   ,C\n"
            "      1.0000,       5.000\n"
            "      2.0000,       6.000\n");
}

}  // namespace
}  // namespace vortan::test
