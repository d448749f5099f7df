#include <gtest/gtest.h>

#include <filesystem>
#include <regex>

#include "tools/stormseries/support.h"

namespace vortan::test {
namespace {

const std::string metaBlock =
    "#####START_META_FILE######\n"
    "WBNM Version : 2017_v2b - built in June\n"
    "#####END_META_FILE######\n";

// Times every 5 minutes; local flow 6th + 7th, total flow 9th number.
const std::string rowsOfA =
    "  Time c2 c3 c4 c5 c6 c7 c8 c9\n"
    "  0.00 9 9 9 9 0.100 0.200 9 1.000\n"
    "  5.00 9 9 9 9 0.500 0.250 9 2.500\n";
const std::string rowsOfB =
    "  Time c2 c3 c4 c5 c6 c7 c8 c9\n"
    "  0.00 9 9 9 9 1.000 1.000 9 4.000\n"
    "  5.00 9 9 9 9 0.000 0.125 9 12.345\n";

std::string peakSummary(const std::string& rows) {
  return "#####START_PEAK_SUMMARY\n1\n2\n3\n4\n5\n6\n" + rows;
}

std::string singleStorm(const std::string& peaks) {
  return metaBlock + "#####START_SIMULATION:: 60 min\n#####START_HYDROGRAPHS_A: flows\n" + rowsOfA +
         "#####START_HYDROGRAPHS_B: flows\n" + rowsOfB + peakSummary(peaks);
}

TEST(Wbnm, WritesTotalAndLocalFlowsOfEverySubarea) {
  TemporaryFolder folder;
  // Each block ends where the next begins, and the last one where the file does.
  folder.write("Q100_Meta.out", singleStorm("A           1 2 3 4 5 6 7 2.5\n"
                                            "B           1 2 3 4 5 6 7 12.345"));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-wbnm", "Q100_Meta.out"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(tableOf(folder, "Q100_Meta_tot.ts1"),
            "         2,         2\n"
            "Start_Index ,           1,           1\n"
            "End_Index   ,           2,           2\n"
            "Time (min)  ,A,B\n"
            "        0.00,       1.000,       4.000\n"
            "        5.00,       2.500,      12.345\n");
  EXPECT_EQ(folder.read("Q100_Meta_loc.ts1"),
            "! File created from: Q100_Meta.out\n"
            "         2,         2\n"
            "Start_Index ,           1,           1\n"
            "End_Index   ,           2,           2\n"
            "Time (min)  ,A,B\n"
            "        0.00,       0.300,       2.000\n"
            "        5.00,       0.750,       0.125\n");
  EXPECT_EQ(folder.read("Q100_Meta_peak_Q.out.csv"),
            "\"ID\",\"Q Peak\"\n"
            "\"A\",           2.500\n"
            "\"B\",          12.345\n");
}

TEST(Wbnm, KeepsThePeaksOfAGroupByName) {
  TemporaryFolder folder;
  folder.write("100yr_a.out", singleStorm("A           1 2 3 4 5 6 7 10\n"
                                          "B           1 2 3 4 5 6 7 200\n"));
  folder.write("100yr_b.out", singleStorm("B           1 2 3 4 5 6 7 150\n"
                                          "C           1 2 3 4 5 6 7 3\n"
                                          "A           1 2 3 4 5 6 7 11\n"));
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "100yr*.out"}).status, 0);
  EXPECT_EQ(folder.read("100yr_b_peak_Q.out.csv"),
            "\"ID\",\"Q Peak\"\n"
            "\"B\",         200.000\n"
            "\"C\",           3.000\n"
            "\"A\",          11.000\n");
  EXPECT_FALSE(folder.has("100yr_b_peak_F.out.csv"));
}

std::string simulation(const std::string& name, const std::string& flow) {
  return "#####START_SIMULATION:: " + name +
         "\n"
         "##### WBNM - START_SUBAREAL_HYDROGRAPHS Upper, east : flows\nheadings\n"
         "0 0 0 0 0 0 0 0 0\n10 0 0 0 0 0 0 0 " +
         flow + "\n#####END_HYDROGRAPHS\n" +
         peakSummary("Upper, east 1 2 3 4 5 6 7 " + flow + "\n") + "#####END\n";
}

TEST(Wbnm, WritesEachStormOfAFileSince2019) {
  const std::string text = "#####START_META_FILE######\nWBNM Version : 2019_1Beta\n#####END\n" +
                           simulation("30 (1 in 100)", "7") +
                           "#####START_SIMULATION:: failed\nno results\n" +
                           simulation("60/a", "8") + simulation("60/a", "9");
  TemporaryFolder folder;
  folder.write("all.out", text);

  const ProgramResult refused = runIn(folder, "stormseries", {"-b", "all.out"});
  EXPECT_EQ(refused.status, 1);
  EXPECT_TRUE(refused.printed("WBNM 2019 version or later should use -mw switch... exiting"));
  EXPECT_FALSE(refused.printed("Finished."));

  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-mw", "-csv", "all.out"});
  EXPECT_EQ(run.status, 0) << run.output;
  const auto table = [](const std::string& flow) {
    return "Time (hr)   ,Upper  east\n      0.0000,       0.000\n      0.1667,       " + flow +
           ".000\n";
  };
  EXPECT_EQ(folder.read("all_30min_tot.csv"), table("7"));
  EXPECT_EQ(folder.read("all_60_amin_tot.csv"), table("8"));
  EXPECT_EQ(folder.read("all_60_amin_tot_2.csv"), table("9")) << "two storms of one name";
  const std::vector<std::string> names = folder.names();
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-mw", "-csv", "all*"}).status, 0);
  EXPECT_EQ(folder.names(), names) << "its own tables are no inputs";
  folder.write("cut.out", text + "#####START_SIMULATION:: 90\n");
  const ProgramResult cut = runIn(folder, "stormseries", {"-b", "-mw", "-csv", "cut.out"});
  EXPECT_EQ(cut.status, 1);
  EXPECT_TRUE(cut.printed("ERROR - #####START_HYDROGRAPHS not found")) << cut.output;
  EXPECT_EQ(folder.read("cut_30min_tot.csv"), table("7")) << "what is there is converted";
  EXPECT_EQ(folder.read("all_peak_Q.out.csv"),
            "Time (hr)   ,30,60/a,60/a\n"
            "\"Upper, east\",           7.000,           8.000,           9.000\n");
}

// Some versions write a blank before some of the markers.
TEST(Wbnm, FindsMarkersBehindABlank) {
  const std::string peaks = "A           1 2 3 4 5 6 7 2.5\nB           1 2 3 4 5 6 7 12.345\n";
  std::string described =
      "#####START_META_FILE######\nWBNM Version :2017_001\n#####START_STORM_BLOCK#\n2\n";
  for (const std::string storm : {"1\nARI 60", "2\nARI 90"})
    described += "#####START_STORM#" + storm + " Mins\n#####END\n";
  const std::string texts[] = {
      singleStorm(peaks), described + simulation("a", "7") + simulation("b", "8"),
      "#####START_META_FILE######\nWBNM Version : 2019_1\n#####END\n" + simulation("30", "7") +
          simulation("60", "8"),
      "#####START_META_FILE######\nWBNM Version : 2014_a\n#####START_STORM_BLOCK\n1\n#####END\n"
      "#####START_STORM#1\nARI 60 Mins\n#####START_HYDROGRAPHS_A\n" +
          rowsOfA + peakSummary(peaks)};
  for (const std::string& text : texts) {
    const TemporaryFolder usual, indented;
    usual.write("x.out", text);
    indented.write("x.out", " " + std::regex_replace(text, std::regex("\n#"), "\n #"));
    const std::vector<std::string> arguments = {"-b", &text == texts ? "-wbnm" : "-mw", "x.out"};
    EXPECT_EQ(runIn(usual, "stormseries", arguments).status, 0);
    const ProgramResult run = runIn(indented, "stormseries", arguments);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_EQ(indented.names(), usual.names());
    std::filesystem::remove(usual.path("x.out"));
    for (const std::string& name : usual.names()) EXPECT_EQ(indented.read(name), usual.read(name));
  }
}

TEST(Wbnm, KnowsWhereTheLastStormWasCutOff) {
  const std::string meta = "#####START_META_FILE######\nWBNM Version : 2019_1\n#####END\n";
  const std::string storm = simulation("30", "7");
  const std::string withoutPeaks = storm.substr(0, storm.find("#####START_PEAK_SUMMARY"));
  const std::string headings = withoutPeaks + "#####START_PEAK_SUMMARY\n1\n2\n";
  const std::pair<std::string, int> cases[] = {{storm + withoutPeaks, 1},
                                               {storm + headings, 1},
                                               {headings, 1},
                                               {storm + withoutPeaks + storm, 0},
                                               {withoutPeaks + withoutPeaks, 0}};
  for (const auto& [text, status] : cases) {
    TemporaryFolder folder;
    folder.write("x.out", meta + text);
    const ProgramResult run = runIn(folder, "stormseries", {"-b", "-mw", "x.out"});
    EXPECT_EQ(run.status, status) << text << run.output;
    EXPECT_EQ(run.printed(" incomplete"), status == 1) << run.output;
  }
}

// A storm of an ensemble has a simulation for each duration and pattern.
TEST(Wbnm, NamesTheSimulationsOfAnEnsembleSince2016) {
  const auto storm = [](const std::string& number) { return "#####START_STORM#" + number + "\n"; };
  const std::string text =
      "#####START_META_FILE######\nWBNM Version :2017_001\n#####START_STORM_BLOCK#\n2 (storms)\n" +
      storm("1") + simulation("1-60-1", "11") + "#####START_SIMULATION:: failed\nno results\n" +
      simulation("1-90-1", "12") + storm("2") + simulation("Nord\xF6st", "21");  // in ANSI
  TemporaryFolder folder;
  folder.write("all.out", text);
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-mw", "all.out"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(folder.read("all_peak_Q.out.csv"),
            "Time (min)  ,1-60-1,1-90-1,Nord\xF6st\n"
            "\"Upper, east\",          11.000,          12.000,          21.000\n");
  EXPECT_TRUE(folder.read("all_1-90-1min_tot.ts1").ends_with(",      12.000\n"));
  EXPECT_TRUE(folder.read("all_Nord\xC3\xB6stmin_tot.ts1").ends_with(",      21.000\n"));

  folder.write("cut.out", text.substr(0, text.find(storm("2"))));
  const ProgramResult cut = runIn(folder, "stormseries", {"-b", "-mw", "cut.out"});
  EXPECT_EQ(cut.status, 1);
  EXPECT_TRUE(cut.printed("ERROR - cut.out holds 1 of its 2 storms.")) << cut.output;
  EXPECT_TRUE(folder.has("cut_1-90-1min_tot.ts1"));
}

TEST(Wbnm, NamesTheDurationsOfStormsThatAreDescribedFirst) {
  std::string text =
      "#####START_META_FILE######\nWBNM Version :2017_001\n#####START_STORM_BLOCK#\n3\n";
  for (const std::string storm : {"1\n1 in 100 ARI 60", "2\n1 in 100 ARI 90", "3\n1 in 20 ARI 120"})
    text += "#####START_STORM#" + storm + " Mins\n#####END\n";
  text += simulation("a", "7") + simulation("b", "8");
  TemporaryFolder folder;
  folder.write("cut.out", text);
  folder.write("all.out", text + simulation("c", "9"));
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-mw", "all.out"}).status, 0);
  EXPECT_TRUE(folder.read("all_90min_tot.ts1").ends_with(",       8.000\n"));
  EXPECT_TRUE(folder.read("all_120min_tot.ts1").ends_with(",       9.000\n"));

  const ProgramResult cut = runIn(folder, "stormseries", {"-b", "-mw", "cut.out"});
  EXPECT_EQ(cut.status, 1);
  EXPECT_TRUE(cut.printed("  cut.out, storm 120: no time series found\n")) << cut.output;
  EXPECT_TRUE(folder.has("cut_90min_tot.ts1"));
}

TEST(Wbnm, ReadsStormsThatOlderFilesNumber) {
  const auto storm = [](const std::string& number, const std::string& flow) {
    return "#####START_STORM#" + number + "\n100 year ARI " + number +
           "5Mins storm\n"
           "#####START_HYDROGRAPHS_Sub 1\nheadings\n"
           "0 0 0 0 0 0 0 0 0\n10 0 0 0 0 0 0 0 " +
           flow + "\n";
  };
  const std::string head =
      "#####START_META_FILE######\nWBNM Version : 2014_a\n#####START_STORM_BLOCK\n 2\n#####END\n";
  const std::string text = head + storm("1", "7") + storm("2", "8");
  TemporaryFolder folder;
  folder.write("old.out", text);
  const ProgramResult first = runIn(folder, "stormseries", {"-b", "old.out"});
  EXPECT_EQ(first.status, 0);
  EXPECT_TRUE(first.printed("WARNING - old.out holds 2 storms, and only the first is converted."))
      << first.output;
  EXPECT_EQ(tableOf(folder, "old_tot.ts1"),
            "         1,         2\n"
            "Start_Index ,           1\n"
            "End_Index   ,           2\n"
            "Time (min)  ,Sub 1\n"
            "        0.00,       0.000\n"
            "       10.00,       7.000\n");
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-mw", "old.out"}).status, 0);
  EXPECT_TRUE(folder.has("old_15min_tot.ts1"));
  EXPECT_TRUE(folder.read("old_25min_tot.ts1").ends_with("\n       10.00,       8.000\n"));

  folder.write("gap.out",
               head + "#####START_STORM#1\n100 year ARI 15Mins storm\n" + storm("2", "8"));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-mw", "gap.out"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("  gap.out, storm 15: no time series found\n")) << run.output;
  EXPECT_TRUE(folder.read("gap_25min_tot.ts1").ends_with("\n       10.00,       8.000\n"));
}

}  // namespace
}  // namespace vortan::test
