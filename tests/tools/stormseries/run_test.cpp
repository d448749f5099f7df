// The command line, the choice of inputs and the end of a run.
#include <gtest/gtest.h>

#include <random>
#include <tuple>

#include "tools/stormseries/support.h"

namespace vortan::test {
namespace {

const std::string someRows = "A\n1 2 3\n";

TEST(Stormseries, ShowsItsUsage) {
  TemporaryFolder folder;
  const ProgramResult run = runIn(folder, "stormseries", {});
  EXPECT_EQ(run.status, 0);
  EXPECT_TRUE(run.printed("\nBuild: 2027.0.0\n\n"));
  EXPECT_TRUE(run.printed("\n Options:\n\n     -kavel  KAVEL fixed field formatted files.\n"));
  EXPECT_TRUE(folder.names().empty());
}

TEST(Stormseries, RefusesWhatCannotWork) {
  const struct {
    std::vector<std::string> arguments;
    std::string message;
  } cases[] = {
      {{"-rafts", "-mr", "e.txt", "a.txt", "b.txt"},
       "ERROR - Multiple input filename via wildcard not currently supported with the -mr switch "
       "enabled\n \n"},
      {{"-mr", "e.txt", "a.txt"}, "ERROR - -mr switch compatible with RAFTS results only."},
      {{"-mw", "-rafts", "a.txt"}, "ERROR - -mw switch compatible with WBNM results only."},
      {{"-rows", "-dt", "a.txt"}, "ERROR - Reading argument value: -dt\n"},
      {{"-rows", "-COLtwo", "a.txt"}, "ERROR - Reading argument value: -COLtwo\n"},
      {{"-rows", "-b"}, "ERROR - No input file was named."},
      {{"-rows", "-mw", "a.txt"},
       "Multiple event reads are currently supported for RAFTS and WBNM ouputs only."},
      {{"-ts2", "a.txt"}, "Output Format not supported for WBNM format or multiple event switch."},
      {{"-rafts", "-mr", "-csv", "a.txt"}, "ERROR - File -csv does not exist."},
  };
  for (const auto& refused : cases) {
    TemporaryFolder folder;
    folder.write("a.txt", someRows);
    folder.write("b.txt", someRows);
    folder.write("e.txt", "one\n");
    const ProgramResult run = runIn(folder, "stormseries", refused.arguments);
    EXPECT_EQ(run.status, 1) << refused.message;
    EXPECT_TRUE(run.printed(refused.message)) << run.output;
  }
}

TEST(Stormseries, ConvertsWhatItCanAndNamesTheRest) {
  TemporaryFolder folder;
  folder.write("a.txt", someRows);
  folder.write("b.txt", "no numbers\n");
  folder.write("C.DAT", someRows);
  const ProgramResult run = runIn(
      folder, "stormseries", {"/rows", "none.txt", "*.txt", "*.none", "-xyz", "c.dat", "a.txt"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("Found 4 input files\n")) << run.output;
  EXPECT_TRUE(
      run.printed("\nERROR - Not all inputs were converted:\n"
                  "  none.txt: no such file\n"
                  "  b.txt: no time series found\n"))
      << run.output;
  EXPECT_TRUE(run.printed("WARNING - Unknown option: -xyz\n")) << run.output;
  EXPECT_FALSE(run.printed("Finished."));
  const std::string table = tableOf(folder, "a.txt.ts1");
  EXPECT_EQ(table,
            "         1,         3\n"
            "Start_Index ,           1\n"
            "End_Index   ,           3\n"
            "Time (min)  ,A\n"
            "        1.00,       1.000\n"
            "        2.00,       2.000\n"
            "        3.00,       3.000\n");
  EXPECT_EQ(tableOf(folder, "C.DAT.ts1"), table);
  EXPECT_EQ(tableOf(folder, "a.txt_2.ts1"), table) << "named twice";
  EXPECT_FALSE(folder.has("b.txt.ts1"));
}

// Only what begins as a result is one, whatever its name.
TEST(Stormseries, ReadsAndKeepsFilesThatAreNamedAsResults) {
  const std::vector<std::string> commands[] = {
      {"flows", "flows.csv"}, {"flows*"}, {"flows"}, {"flows.csv", "flows", "stormseries.log"}};
  for (const std::vector<std::string>& inputs : commands) {
    TemporaryFolder folder;
    folder.write("flows", "A\n1 2\n");
    folder.write("flows.csv", "B\n7 8\n");
    folder.write("stormseries.log", "older");
    std::vector<std::string> arguments = {"-b", "-rows", "-csv"}, names;
    arguments.insert(arguments.end(), inputs.begin(), inputs.end());
    for (int repeated = 0; repeated < 3; ++repeated) {
      const ProgramResult run = runIn(folder, "stormseries", arguments);
      EXPECT_EQ(run.status, 0) << run.output;
      if (repeated == 0) names = folder.names();
      EXPECT_EQ(folder.names(), names);
    }
    EXPECT_EQ(folder.read("flows.csv"), "B\n7 8\n");
    EXPECT_TRUE(folder.read("flows_2.csv").starts_with("Time (hr)   ,A\n"));
    const bool isRead = inputs != std::vector<std::string>{"flows"};
    EXPECT_EQ(folder.read("flows.csv.csv").starts_with("Time (hr)   ,B\n"), isRead);
  }
  TemporaryFolder folder;
  folder.write("creek.ts1", "");
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "creek.ts1"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("  creek.ts1: no time series found")) << run.output;
}

// Whatever they are called, and whether they were found or typed.
TEST(Stormseries, ReadsNoTableOfItsOwn) {
  const std::string saved = "\r\n           1,       7.000\r\n           2,       8.000\r\n";
  const std::pair<std::string, bool> cases[] = {
      {"! File created from: b.txt using stormseries", true},
      {"! Zero flow added at end of hydrographs", true},
      {"Time (hr)   ,Weir", true},
      {"\"Time (min)  \",\"60\"", true},
      {"\"ID\",\"Q Peak\"", true},
      {"ID;Q Peak", true},
      {"Time (hr)   ;Weir", true},
      {"\"Time_A\",\"A\"", true},
      {"Time_A,A,Time_B,B", true},
      {"\"Time_Weir, \"\"old\"\"\",\"Weir, \"\"old\"\"\"", true},
      {"Time (min)", false},
      {"Time (hr)       ", false},
      {"Time_A,Flow", false},
      {"ID", false},
  };
  for (const auto& [title, isOwn] : cases) {
    TemporaryFolder folder;
    folder.write("A.txt", someRows);
    folder.write("old", title + saved);
    const std::vector<std::string> commands[] = {{"-b", "-rows", "*"},
                                                 {"-b", "-rows", "old", "a.txt"}};
    for (const int repeated : {0, 1, 0, 1}) {
      const ProgramResult run = runIn(folder, "stormseries", commands[repeated]);
      EXPECT_EQ(run.status, 0) << title << run.output;
      EXPECT_EQ(run.printed("   Passed over: old, a table of stormseries.\n"), isOwn) << title;
      EXPECT_EQ(folder.has("old.ts1"), !isOwn) << title;
      EXPECT_EQ(folder.names().size(), isOwn ? 4U : 5U) << title;
    }
    if (!isOwn) continue;
    const ProgramResult alone = runIn(folder, "stormseries", {"-b", "-rows", "old", "*.none"});
    EXPECT_EQ(alone.status, 1);
    EXPECT_TRUE(
        alone.printed("  old: is only a table of stormseries\n"
                      "  *.none: no such file\n"))
        << alone.output;
  }
}

TEST(Stormseries, EndsWithStatusZeroAlsoWhenItWaitsForEnter) {
  TemporaryFolder folder;
  std::filesystem::copy(exampleFile("creek_2h.q"), folder.path());
  const ProgramResult run = runIn(folder, "stormseries", {"-urbs", "creek_2h.q"}, "\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_TRUE(folder.has("creek_2h.q.ts1"));
  EXPECT_TRUE(run.printed("\n Finished.\n"));
  EXPECT_TRUE(run.printed("Press Enter to Close"));
}

TEST(Stormseries, KeepsOlderTablesWhenThereIsNothingToWrite) {
  const std::pair<std::string, std::string> cases[] = {
      {"-kavel", "ERROR - Reading input file at line           3\n"},
      {"-rorb", "  a.dat: no time series found\n"},
  };
  for (const auto& [model, message] : cases) {
    TemporaryFolder folder;
    folder.write("a.dat", "QT  One      2\n         1         2\n         x         2\n");
    folder.write("a.dat.ts1", "precious");
    folder.write("a_peak_Q.dat.csv", "precious");
    const ProgramResult run = runIn(folder, "stormseries", {"-b", model, "a.dat"});
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.printed(message)) << run.output;
    EXPECT_EQ(folder.read("a.dat.ts1"), "precious");
    EXPECT_EQ(folder.read("a_peak_Q.dat.csv"), "precious");
  }
}

// What is there is converted.
TEST(Stormseries, NamesFilesThatAreIncomplete) {
  const std::string urbs = "DATA PARAMETERS : Locations = 2 Values = 3\n------------\n";
  const std::string rorb =
      "Hydrograph summary\n  Inc  Time     Hyd001\n1 0 1\n2 1 2\n  Inc  Time     Hyd002\n";
  const std::string kavel = "QT      A    2\n         0         1\n         3         4\n";
  const std::string wbnm =
      "#####START_META_FILE######\nWBNM Version : 2017_v2b\n#####START_SIMULATION:: x\n"
      "#####START_HYDROGRAPHS_A:\nheadings\n0 1 2 3 4 5 6 7 8\n5 1 2 3 4 5 6 7 9\n"
      "#####START_HYDROGRAPHS_B:\nheadings\n0 1 2 3 4 5 6 7 8\n";
  const std::string lastPoint = "5 1 2 3 4 5 6 7 9\n";
  const std::string peaks = "#####START_PEAK_SUMMARY\n1\n2\n3\n4\n5\n6\nA           ";
  const struct {
    std::string model, text, message, names, lastRow;
  } cases[] = {
      {"-urbs", urbs + "A B\n0 1 2\n1 3 4\n",
       "holds 2 times and 2 locations, but its header counts 3 and 2", "A,B",
       "60.00,       3.000,       4.000"},
      {"-urbs", urbs + "A B\n0 1 2\n1 3 4\n2 5",
       "holds 2 times and 2 locations, but its header counts 3 and 2", "A,B",
       "60.00,       3.000,       4.000"},
      {"-urbs", urbs + "A B\n0 1 2\n1 3 4\n2 5 6\n3 7 8\n\nend\n",
       "holds 4 times and 2 locations, but its header counts 3 and 2", "A,B",
       "180.00,       7.000,       8.000"},
      {"-urbs", urbs + "A B C\n0 1 2 3\n1 3 4 5\n2 5 6 7\n",
       "holds 3 times and 3 locations, but its header counts 3 and 2", "A,B,C",
       "120.00,       5.000,       6.000,       7.000"},
      {"-rorb", rorb + "1 0 5\n", "ends within its last table", "Hyd001,Hyd002",
       "60.00,       2.000,            "},
      {"-rorb", rorb, "ends within its last table", "Hyd001", "60.00,       2.000"},
      {"-rorb", rorb.substr(0, rorb.find("\n  Inc  Time     Hyd002")) + "\n3 2",
       "ends within its last table", "Hyd001", "60.00,       2.000"},
      {"-kavel", kavel + "QT      B    2\n", "ends within QTB", "QTA", "60.00,       4.000"},
      {"-kavel", kavel + "QT      B    2\n         0         1\n         7", "ends within QTB",
       "QTA,QTB", "60.00,       4.000,            "},
      {"-wbnm", wbnm, "some of its hydrographs are incomplete", "A,B",
       "5.00,       9.000,            "},
      {"-wbnm", wbnm + "5 1 2", "some of its hydrographs are incomplete", "A,B",
       "5.00,       9.000,            "},
      {"-wbnm", wbnm + lastPoint + peaks + "1 2 3 4 5 6 7 8\n",
       "some of its hydrographs are incomplete", "A,B", "5.00,       9.000,       9.000"},
      {"-wbnm", wbnm + lastPoint, "Finished.", "A,B", "5.00,       9.000,       9.000"},
      {"-wbnm", wbnm + "#####END\n", "Finished.", "A,B", "5.00,       9.000,            "},
  };
  for (const auto& input : cases) {
    TemporaryFolder folder;
    folder.write("x.txt", input.text);
    const ProgramResult run = runIn(folder, "stormseries", {"-b", input.model, "x.txt"});
    EXPECT_EQ(run.status, input.message == "Finished." ? 0 : 1) << run.output;
    EXPECT_TRUE(run.printed(input.message)) << run.output;
    const std::string table = folder.read(input.model == "-wbnm" ? "x_tot.ts1" : "x.txt.ts1");
    EXPECT_NE(table.find("Time (min)  ," + input.names + "\n"), table.npos) << table;
    EXPECT_TRUE(table.ends_with(" " + input.lastRow + "\n")) << table;
  }
}

// A wrong time or a repeat count in a small file must not fill memory or disk.
TEST(Stormseries, RefusesTablesWithoutEnd) {
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"-rorb", "Hydrograph summary\n Inc Time Hyd0001\n1 0 1.5\n2 1e9 1.5\n3 1000000000.02 1.5\n",
       "ERROR - The times of the series are too far apart for a table."},
      {"-urbs", "DATA PARAMETERS : Locations = 1 Values = 3\n------------\nA\n0 1\n1 2\n1e300 3\n",
       "ERROR - The times of the series are too far apart for a table."},
      {"-rorb", "Hydrograph summary\n Inc Time Hyd0001\n1 99999999*1 1\n",
       "  x.txt: ends within its last table"},
  };
  for (const auto& [model, text, message] : cases) {
    TemporaryFolder folder;
    folder.write("x.txt", text);
    const ProgramResult run = runIn(folder, "stormseries", {"-b", model, "x.txt"});
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.printed(message)) << run.output;
    EXPECT_FALSE(folder.has("x.txt.ts1"));
  }
}

// Cut off and with a few bytes changed, no text file does more than end the run.
TEST(Stormseries, SurvivesDamagedFiles) {
  const struct {
    std::string model, text;
  } cases[] = {
      {"-urbs",
       "DATA PARAMETERS : Locations = 2 Values = 2\n------------\nA        B\nCalc Recd Recd\n"
       "0 1 2\n1 3 4\n"},
      {"-rorb", "Hydrograph summary\n  Inc  Time     Hyd001    Hyd002\n1 0 1 2\n2 1 3 4\n"},
      {"-kavel", "QT  One      2\n         1         2\n         1         2\n"},
      {"-rafts", "    1    1    2         5.000\n         1Name\n 1.0        2.0\n"},
      {"-wbnm",
       "#####START_META_FILE######\nWBNM Version : 2017_v1a\n#####START_SIMULATION::1\n"
       "#####START_HYDROGRAPHS_A:\nheadings\n0 1 2 3 4 5 6 7 8\n5 1 2 3 4 5 6 7 8\n"
       "#####START_PEAK_SUMMARY\n1\n2\n3\n4\n5\n6\nA           1 2 3 4 5 6 7 8\n"},
  };
  std::minstd_rand random(3);
  for (const auto& input : cases) {
    for (int i = 0; i < 12; ++i) {
      std::string damaged = input.text;
      for (int k = 0; k < 2; ++k) damaged[random() % damaged.size()] = static_cast<char>(random());
      damaged.resize(damaged.size() / 2 + random() % (damaged.size() / 2 + 1));
      TemporaryFolder folder;
      folder.write("x.txt", damaged);
      const ProgramResult run = runIn(folder, "stormseries", {"-b", input.model, "x.txt"});
      EXPECT_LE(run.status, 1) << damaged;
      EXPECT_FALSE(run.errors.find("Sanitizer") != std::string::npos) << damaged << run.errors;
    }
  }
}

}  // namespace
}  // namespace vortan::test
