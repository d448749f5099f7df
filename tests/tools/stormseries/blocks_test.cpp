// The inputs made of blocks: KAVEL records and plain rows of numbers.
#include <gtest/gtest.h>

#include "tools/stormseries/support.h"

namespace vortan::test {
namespace {

// Feeds stormseries with two text formats and checks its tables, messages and exit status. For the
// KAVEL tests, fields lays numbers out in columns ten wide, eight to a line, and a record is a
// heading followed by its times in hours and then its values. The tests for plain rows write
// titles and numbers freely. The cases show how series with unlike times share one table, and
// which damaged inputs are refused rather than read wrongly.
std::string fields(const std::vector<std::string>& texts) {
  std::string lines;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    // The width is unsigned, so a text may have ten characters at most.
    lines += std::string(10 - texts[i].size(), ' ') + texts[i];
    // Nine texts give a line of eight and a line of one. The second condition ends the last line
    // without adding an empty one when it is full.
    if (i % 8 == 7 || i + 1 == texts.size()) lines += "\n";
  }
  return lines;
}

// The heading holds a kind, a name and a count. Small letters are accepted, while the comment and
// the QTR line have to be passed over: the expected table has columns for two series.
const std::string kavelFile =
    "comment\n"
    "qt      12    9\n" +
    fields({"0", "0.5", "1", "1.5", "2", "2.5", "3", "3.5", "4"}) +
    fields({"0", "1", "2", "3", "4", "5", "6", "7", "8"}) + "QTR   99    2\n" + "HT   1A01    2\n" +
    fields({"1.25", "2.25"}) + fields({"10", "20"});

TEST(Kavel, GivesEachPointOfEachSeriesARow) {
  TemporaryFolder folder;
  folder.write("k.dat", kavelFile);
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"});
  EXPECT_EQ(run.status, 0) << run.output;
  // Steps of 30 minutes from 0 on, and of 60 minutes from 75 on.
  EXPECT_EQ(tableOf(folder, "k.dat.ts1"),
            "         2,        17\n"
            "Start_Index ,           1,           6\n"
            "End_Index   ,          17,          10\n"
            "Time (min)  ,QT00012,HT1A01\n"
            "        0.00,       0.000,            \n"
            "       15.00,       0.500,            \n"
            "       30.00,       1.000,            \n"
            "       45.00,       1.500,            \n"
            "       60.00,       2.000,            \n"
            "       75.00,       2.500,      10.000\n"
            "       90.00,       3.000,      12.500\n"
            "      105.00,       3.500,      15.000\n"
            "      120.00,       4.000,      17.500\n"
            "      135.00,       4.500,      20.000\n"
            "      150.00,       5.000,            \n"
            "      165.00,       5.500,            \n"
            "      180.00,       6.000,            \n"
            "      195.00,       6.500,            \n"
            "      210.00,       7.000,            \n"
            "      225.00,       7.500,            \n"
            "      240.00,       8.000,            \n");
}

TEST(Kavel, ShowsEachPointAtItsOwnTime) {
  TemporaryFolder folder;
  // Steps of 2 minutes beside others of a quarter of an hour and more.
  folder.write("k.dat", "QT   Flow     4\n" +
                            fields({"0.000000", "12.500000", "12.750000", "18.5"}) +
                            fields({"0", "0", "100", "0"}) + "QT   Gate     4\n" +
                            fields({"0.000000", "0.033333", "0.066667", "0.100000"}) +
                            fields({"1", "1", "1", "1"}));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"});
  EXPECT_EQ(run.status, 0);
  // The points lie at 0, 2, 4 and 6 minutes and at 750, 765 and 1110. The odd 765 leaves 1 minute
  // as the common step, and 1110 minutes take 1111 rows.
  EXPECT_TRUE(run.printed("Time increment:    1.0000\nMax increments:  1111\n")) << run.output;
  EXPECT_FALSE(run.printed("WARNING")) << run.output;
  const std::string table = folder.read("k.dat.ts1");
  // 12.75 hours are 765 minutes. A step of 2 would pass this peak by.
  EXPECT_NE(table.find("\n      765.00,     100.000,"), table.npos) << table;
  EXPECT_TRUE(table.ends_with("\n     1110.00,       0.000,            \n")) << table;
}

TEST(Kavel, NamesPeaksThatATableOfAMillionRowsMisses) {
  TemporaryFolder folder;
  folder.write("k.dat", "QT   Flow     3\n" + fields({"0", "10", "400"}) +
                            fields({"0", "50", "0"}) + "QT   Gate     3\n" +
                            fields({"0", "0.0003", "0.001"}) + fields({"0", "10", "0"}));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"});
  EXPECT_EQ(run.status, 0) << run.output;
  // 400 hours are 24,000 minutes; in steps of 2 seconds that makes 720,000, plus the row at 0.
  // Meeting the points of Gate at 1.08 and 3.6 seconds would take steps of 0.36 seconds and four
  // million rows.
  EXPECT_TRUE(run.printed("Time increment:    0.0333\nMax increments:720001\n")) << run.output;
  // The row at 2 seconds lies between the peak at 1.08 and the end at 3.6, so it shows 10 * 1.6 /
  // 2.52 = 6.349. The peak of Flow at 10 hours falls on a row and isn't named.
  EXPECT_TRUE(
      run.printed("It doesn't reach these peaks:\n"
                  "  QTGate:      10.000, in the table       6.349\n"))
      << run.output;
}

TEST(Kavel, RefusesTimesThatGoBackOrNeverEnd) {
  const struct {
    std::vector<std::string> hours;
    std::string message;
  } cases[] = {{{"22", "23", "0"}, "ERROR - The times of QTOne go back."},
               {{"inf", "1", "2"}, "ERROR - Reading input file at line           2"},
               {{"0", "nan", "2"}, "ERROR - Reading input file at line           2"}};
  for (const auto& wrong : cases) {
    TemporaryFolder folder;
    folder.write("k.dat", "QT   One      3\n" + fields(wrong.hours) + fields({"1", "2", "3"}));
    const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"});
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.printed(wrong.message)) << run.output;
  }
}

TEST(Kavel, KeepsEachSeriesOwnTimesInTs2) {
  TemporaryFolder folder;
  folder.write("k.dat", "QT   One      2\n" + fields({"0.5", "1"}) + fields({"3", "4"}) +
                            "RF   Two      1\n" + fields({"0.1234"}) + fields({"5.5"}));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "-ts2", "-e0", "k.dat"});
  EXPECT_EQ(run.status, 0) << run.output;
  // With -e0 a series gets one more point of value 0, here half an hour after its last: 1.5 for
  // One and 0.6234 for Two, though a single point has no step of its own. After that its cells
  // stay empty.
  EXPECT_EQ(folder.read("k.dat.ts2"),
            "\"Time_QTOne\",\"QTOne\",\"Time_RFTwo\",\"RFTwo\"\n"
            "      0.5000,       3.000,      0.1234,       5.500\n"
            "      1.0000,       4.000,      0.6234,       0.000\n"
            "      1.5000,       0.000,            ,            \n");
}

TEST(Kavel, LosesNoRecordWithoutACount) {
  const std::string record = "QT   Gate     2\n" + fields({"0", "1"}) + fields({"3", "4"});
  TemporaryFolder folder;
  folder.write("k.dat", "QT   Flow\n" + fields({"0", "1"}) + fields({"1", "90"}) + record);
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("ERROR - Reading input file at line           1\n")) << run.output;
  // A count of 0 is valid, and the record after it is still read.
  folder.write("k.dat", "QT   None     0\n" + record);
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-kavel", "k.dat"}).status, 0) << "has no points";
}

TEST(Rows, NamesBlocksAndNumbersTheirPoints) {
  TemporaryFolder folder;
  // Covers the ways a block can begin and end: a title, a blank line, or a new title right after
  // values. 7 8 has no title and takes the name of the file. Text after the exclamation mark is
  // dropped, and the comma in 4,5 separates two numbers.
  folder.write("data.txt",
               "Inflow, upper\n1 2 3\n4,5 ! last\n\n7 8\n"
               "Inflow B\n9\n");
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-rows", "-csv", "data.txt"});
  EXPECT_EQ(run.status, 0) << run.output;
  // Points count as minutes, so the first stands at 1 / 60 = 0.0167 hours. The comma of the title
  // becomes a blank, as it would otherwise split the column.
  EXPECT_EQ(folder.read("data.txt.csv"),
            "Time (hr)   ,Inflow  upper,data,Inflow B\n"
            "      0.0167,       1.000,       7.000,       9.000\n"
            "      0.0333,       2.000,       8.000,            \n"
            "      0.0500,       3.000,            ,            \n"
            "      0.0667,       4.000,            ,            \n"
            "      0.0833,       5.000,            ,            \n");
  EXPECT_FALSE(folder.has("data_peak_Q.txt.csv"));

  folder.write("two.txt", "A\n7 8\n");
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-rows", "-ts2", "two.txt"}).status, 0);
  // In this format the time column shows the plain number of the point instead.
  EXPECT_EQ(folder.read("two.txt.ts2"),
            "\"Time_A\",\"A\"\n      1.0000,       7.000\n      2.0000,       8.000\n");
}

TEST(Rows, ReadsWhateverIsANumber) {
  TemporaryFolder folder;
  // The first line starts with a number and is a title all the same. 3D0 is a Fortran exponent and
  // means 3, and 2*4.5 repeats 4.5 twice, so the block has five values.
  folder.write("d.txt", "10 year flow\n\t1 +2 3D0\n2*4.5\nOne value\n6\n");
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-rows", "-csv", "d.txt"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(folder.read("d.txt.csv"),
            "Time (hr)   ,10 year flow,One value\n"
            "      0.0167,       1.000,       6.000\n"
            "      0.0333,       2.000,            \n"
            "      0.0500,       3.000,            \n"
            "      0.0667,       4.500,            \n"
            "      0.0833,       4.500,            \n");
  for (const std::string line : {"4 5 6x", "4 5 NaN", "4 5 ****", "NaN"}) {
    folder.write("bad.txt", "Flow\n1 2 3\n" + line + "\n7 8 9\n");
    const ProgramResult bad = runIn(folder, "stormseries", {"-b", "-rows", "bad.txt"});
    EXPECT_EQ(bad.status, 1);
    EXPECT_TRUE(bad.printed("ERROR - Reading input file at line           3")) << line;
  }
}

TEST(Rows, PointsOutTitlesThatMayBeDamagedValues) {
  TemporaryFolder folder;
  // 2.5* stands right after a value and is taken as a title. The run still succeeds, with a
  // warning, because it may be a real one.
  const std::pair<std::string, bool> cases[] = {{"Flow\n1\n2.5*\n3\n4\n", true},
                                                {"Flow\n1\n2\n\nGate\n3\n", false},
                                                {"A\n1 2\nB\n3\n", false}};
  for (const auto& [text, warns] : cases) {
    folder.write("r.txt", text);
    const ProgramResult run = runIn(folder, "stormseries", {"-b", "-rows", "r.txt"});
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(run.printed("WARNING - A title follows a value without a blank line between: 2.5*"),
              warns)
        << run.output;
  }
}

TEST(Rows, GivesLargeValuesTheRoomTheyNeed) {
  TemporaryFolder folder;
  folder.write("d.txt", "A\n1000000000 -0.0004\nB\n-9999999 -20000000\n");
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-rows", "-csv", "d.txt"}).status, 0);
  // Columns are 12 wide but must not cut a number: 1000000000.000 needs 14 characters and pushes
  // the line out. -9999999.000 fits exactly. -0.0004 rounds to zero and keeps its sign.
  EXPECT_EQ(folder.read("d.txt.csv"),
            "Time (hr)   ,A,B\n"
            "      0.0167,1000000000.000,-9999999.000\n"
            "      0.0333,      -0.000,-20000000.000\n");
}

TEST(Rows, SplitsColumnsIntoBlocks) {
  TemporaryFolder folder;
  folder.write("d.txt", "A\n1 2\nB\n3 4\nC\n5 6\n");
  // Two series go into a block, so the third gets a block of its own after a blank line, with the
  // times repeated.
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-rows", "-csv", "-col2", "d.txt"}).status, 0);
  EXPECT_EQ(folder.read("d.txt.csv"),
            "Time (hr)   ,A,B\n"
            "      0.0167,       1.000,       3.000\n"
            "      0.0333,       2.000,       4.000\n"
            "\n"
            "Time (hr)   ,C\n"
            "      0.0167,       5.000\n"
            "      0.0333,       6.000\n");
}

}  // namespace
}  // namespace vortan::test
