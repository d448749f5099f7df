#include <gtest/gtest.h>

#include "tools/stormseries/support.h"

namespace vortan::test {
namespace {

// Values are right-aligned to 4 blanks before the end of their field, 5 to a line.
std::string values(std::size_t width, const std::vector<std::string>& texts) {
  std::string lines;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    lines += std::string(width - 4 - texts[i].size(), ' ') + texts[i] + "    ";
    if (i % 5 == 4 || i + 1 == texts.size()) lines += "\r\n";
  }
  return lines;
}

std::string name(const std::string& text) { return "         1" + text + "\r\n"; }

TEST(Rafts, ReadsFieldsOfEachWidth) {
  TemporaryFolder folder;
  folder.write("Q100.tot", "    1    3    7         2.500\r\n" + name("Wide") +
                               values(20, {"1", "2", "3", "4", "5", "6", "7.125"}) +
                               name("Middle") + values(16, {"0", "0", "0.5", "0", "0", "0", "0"}) +
                               name("Narrow") +
                               values(12, {"-1.5", "0", "0", "0", "0", "0", "1.5E+01"}) + "\r\n");
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-rafts", "Q100.tot"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(tableOf(folder, "Q100.tot.ts1"),
            "         3,         7\n"
            "Start_Index ,           1,           1,           1\n"
            "End_Index   ,           7,           7,           7\n"
            "Time (min)  ,Wide,Middle,Narrow\n"
            "        2.50,       1.000,       0.000,      -1.500\n"
            "        5.00,       2.000,       0.000,       0.000\n"
            "        7.50,       3.000,       0.500,       0.000\n"
            "       10.00,       4.000,       0.000,       0.000\n"
            "       12.50,       5.000,       0.000,       0.000\n"
            "       15.00,       6.000,       0.000,       0.000\n"
            "       17.50,       7.125,       0.000,      15.000\n");
  EXPECT_EQ(folder.read("Q100_peak_Q.tot.csv"),
            "\"ID\",\"Q Peak\"\n"
            "\"Wide\",           7.125\n"
            "\"Middle\",           0.500\n"
            "\"Narrow\",          15.000\n");
}

// Storms of fewer than 5 steps, whose numbers aren't 1 and 2.
const std::string twoStorms = "    7    2    3        10.000\r\n" + name("A") +
                              values(20, {"1", "2", "3"}) + name("B") +
                              values(20, {"4", "5", "6"}) + "   90    1    2        30.000\r\n" +
                              name("B") + values(16, {"7", "8"});

TEST(Rafts, WritesEachStormUnderItsName) {
  TemporaryFolder folder;
  folder.write("all.loc", twoStorms);
  folder.write("event.txt", "'1 in 5'\n100yr/2h ! the longest\n\n");
  const ProgramResult run =
      runIn(folder, "stormseries", {"-b", "-rafts", "-ts1", "-mr", "event.txt", "all.loc"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(tableOf(folder, "all_1 in 5.loc.ts1"),
            "         2,         3\n"
            "Start_Index ,           1,           1\n"
            "End_Index   ,           3,           3\n"
            "Time (min)  ,A,B\n"
            "       10.00,       1.000,       4.000\n"
            "       20.00,       2.000,       5.000\n"
            "       30.00,       3.000,       6.000\n");
  EXPECT_EQ(tableOf(folder, "all_100yr_2h.loc.ts1"),
            "         1,         2\n"
            "Start_Index ,           1\n"
            "End_Index   ,           2\n"
            "Time (min)  ,B\n"
            "       30.00,       7.000\n"
            "       60.00,       8.000\n");
  EXPECT_EQ(folder.read("all_peak_Q.loc.csv"),
            "Time (min)  ,1 in 5,100yr/2h\n"
            "\"A\",           3.000,      -99999.000\n"
            "\"B\",           6.000,           8.000\n");
}

TEST(Rafts, NamesFilesThatEndTooEarly) {
  const std::string text = "    1    4    2        10.000\n" + name("A") + values(20, {"1", "2"}) +
                           name("B") + values(20, {"3", "4"});
  for (const std::string& rest : {std::string(), name("C"), name("C") + values(20, {"5"})}) {
    TemporaryFolder folder;
    folder.write("cut.tot", text + rest);
    const ProgramResult run = runIn(folder, "stormseries", {"-b", "-rafts", "cut.tot"});
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.printed("  cut.tot: ends after 2 of 4 hydrographs\n")) << run.output;
    EXPECT_TRUE(folder.read("cut.tot.ts1").ends_with("\n       20.00,       2.000,       4.000\n"));
  }
}

TEST(Rafts, SaysWhatIsWrong) {
  const struct {
    std::string input, events;
    std::vector<std::string> arguments;
    std::string message;
  } cases[] = {
      {twoStorms,
       "",
       {},
       "ERROR - Multiple RAFTS events detected; use -mr with an event-name file."},
      {twoStorms,
       "a\n",
       {"-mr", "e.txt"},
       "ERROR - The 2 events identified in x.tot is greater than the number of events specified "
       "within e.txt"},
      {twoStorms,
       "a\nb\nc\n",
       {"-mr", "e.txt"},
       "ERROR - The 2 events identified in x.tot is less than the number of events specified "
       "within e.txt"},
      {"    1    1    2    ten\n", "", {}, "ERROR - Reading input file at line           1"},
  };
  for (const auto& wrong : cases) {
    TemporaryFolder folder;
    folder.write("x.tot", wrong.input);
    folder.write("e.txt", wrong.events);
    std::vector<std::string> arguments = {"-b", "-rafts", "x.tot"};
    arguments.insert(arguments.end(), wrong.arguments.begin(), wrong.arguments.end());
    const ProgramResult run = runIn(folder, "stormseries", arguments);
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.printed(wrong.message)) << run.output;
    EXPECT_FALSE(folder.has("x.tot.ts1"));
  }
}

}  // namespace
}  // namespace vortan::test
