// Whole runs of reachlay.
#include <gtest/gtest.h>

#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

using Lines = std::vector<std::string>;

// As HEC-RAS exports it, with the blocks of the sections in different orders.
const std::string river = R"(# RAS GIS Export file
BEGIN HEADER:
  CROSS-SECTION LAYER: xs
  NUMBER OF CROSS-SECTIONS: 2
END HEADER:

BEGINSTREAMNETWORK:
  ENDPOINT: 0, 0, , 1
  REACH:
    STREAM ID:Creek
    REACH ID:Upper
    CENTERLINE:
      0, 0, , 0
      100, 0, , 100
  END:
ENDSTREAMNETWORK:

BEGIN CROSS-SECTIONS:

  CROSS-SECTION:
    STREAM ID:Creek
    REACH ID:Upper/North
    STATION:5300.5 *copied
    NODE NAME:Weir at the surface line, Great Bend:
	NVALUES:
      0, 0.06
      0.25, 0.03
      0.5, 0.05
    LEVEE POSITIONS:
      right, 0.75, 1012.5
      left bank, 0.25,
    CUT LINE:
      0 , 0
      50 , 0
    SURFACE LINE:
      0, 0, 1020.5
      10, 0, 1010

      20, 0, 1000.25 , ground
# from the survey
      30, 0, 1010
      40, 0, 1020
  END:

  CROSS-SECTION:
    STREAM ID: Creek
    REACH ID: Upper/North
    STATION:	5200
    SURFACE LINE:
      0, 100, 20.5
      40, 100, 20
    LEVEE POSITIONS:
    NVALUES:
    CUT LINE:
      0 100
      45 100
  END:
END CROSS-SECTIONS:
)";

// Ends right behind STATION: so that a test can append the station, a line end and further blocks.
// Its tables are then called C_R_<station>.csv.
const std::string header = "CROSS-SECTION:\nSTREAM ID:C\nREACH ID:R\nSTATION:";

// The first column of a section's table.
std::string chainages(const std::string& table) {
  // The search for the first line end skips the column names. An empty table gives npos + 1, which
  // wraps to 0, so the loop doesn't start and the result is empty. For the same reason the last
  // row must end in a line end, or the search would begin again at the top. The first column is
  // ten characters wide, and stoi skips its blanks and stops at the point: "    10.000" gives "10
  // ".
  std::string text;
  for (std::size_t line = table.find('\n') + 1; line < table.size();
       line = table.find('\n', line) + 1)
    text += std::to_string(std::stoi(table.substr(line, 10))) + " ";
  return text;
}

// The first section has levees and roughness, the second has both blocks but leaves them empty, so
// the expectations below come in pairs: trimmed with N, and whole without it.
TEST(Reachlay, WritesLayersAndTablesBesideTheInput) {
  TemporaryFolder folder;
  // The folder bin stays empty. It has to exist because the path given below goes through it and
  // back out, and the dot in a.b checks that only the file's name is cut at its extension.
  for (const char* name : {"a.b", "bin"}) std::filesystem::create_directory(folder.path(name));
  folder.write("a.b/my.river.sdf", river);
  folder.write("a.b/projection.prj", "LOCAL_CS[\"grid\"]");
  const ProgramResult run = runIn(folder, "reachlay", {"/SHPfile", "./bin/../a.b/my.river.sdf"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(run.printed("\nFound new cross-section on line 20\n")) << run.output;

  // Positions are fractions of the surface line, which is 40 long, and not of the cut line with
  // its 50. The levees at 0.25 and 0.75 thus keep 10 to 30. The zone from 0.5 starts at 20, so
  // that point already has 0.05. The slash of the reach becomes an underscore in file names but
  // stays in the attributes of the layers.
  EXPECT_EQ(folder.read("a.b/Creek_Upper_North_5300.5.csv"),
            "\"X\",\"Z\",\"N\"\n"
            "    10.000,1010.0000, 0.0300\n"
            "    20.000,1000.2500, 0.0500\n"
            "    30.000,1010.0000, 0.0500\n");
  // Without roughness the column N is left out altogether, and without levees both ends are kept.
  EXPECT_EQ(folder.read("a.b/Creek_Upper_North_5200.csv"),
            "\"X\",\"Z\"\n     0.000, 20.5000\n    40.000, 20.0000\n");
  // One string for a feature: its attributes, then its geometry, parted by bars.
  const auto layer = [&](const std::string& name) {
    return featuresOf(folder.path("a.b/" + name));
  };
  // The line follows the trimmed points, as the table does. The third attribute names the column n
  // and is empty where the table has none.
  EXPECT_EQ(layer("1d_xs_my.river_surf_line_L.shp"),
            (Lines{"Creek_Upper_North_5300.5.csv|xz|n|||||||0|0|0||LINESTRING (10 0,20 0,30 0)",
                   "Creek_Upper_North_5200.csv|xz||||||||0|0|0||LINESTRING (0 100,40 100)"}));
  // Cut lines aren't trimmed. The second one has blanks instead of commas between its coordinates.
  EXPECT_EQ(layer("my.river_cut_line_L.shp"),
            (Lines{"Creek|Upper/North|5300.5|LINESTRING (0 0,50 0)",
                   "Creek|Upper/North|5200|LINESTRING (0 100,45 100)"}));
  // These points are trimmed like the table, but a section without roughness gets 0 here, since
  // the attribute can't be left out for single features.
  EXPECT_EQ(layer("my.river_surf_pts_P.shp"),
            (Lines{"Creek|Upper/North|5300.5|1010|0.03|POINT (10 0)",
                   "Creek|Upper/North|5300.5|1000.25|0.05|POINT (20 0)",
                   "Creek|Upper/North|5300.5|1010|0.05|POINT (30 0)",
                   "Creek|Upper/North|5200|20.5|0|POINT (0 100)",
                   "Creek|Upper/North|5200|20|0|POINT (40 100)"}));
  // The ends are those of the surface line before trimming: 0 and 40, although the levees stand at
  // 10 and 30.
  EXPECT_EQ(layer("2d_zsh_my.river_end_pts_P.shp"),
            (Lines{"1020.5|0|0||POINT (0 0)", "1020|0|0||POINT (40 0)", "20.5|0|0||POINT (0 100)",
                   "20|0|0||POINT (40 100)"}));
  // Levees keep the order of the input, here right before left. An elevation left empty after its
  // comma becomes 9999, and of "left bank" the layer holds "left".
  EXPECT_EQ(layer("my.river_levee_pts_P.shp"),
            (Lines{"Creek|Upper/North|5300.5|1012.5|right|POINT (30 0)",
                   "Creek|Upper/North|5300.5|9999|left|POINT (10 0)"}));
  // No stream is expected in this layer, although the input has a reach with a centerline. Its
  // name also keeps the .sdf that the other layers drop.
  EXPECT_EQ(layer("my.river.sdf_streams_L.shp"), Lines());
  // The text of projection.prj, found here under a name in lower case, is repeated beside the
  // layer with a line end added.
  EXPECT_EQ(folder.read("a.b/my.river_cut_line_L.prj"), "LOCAL_CS[\"grid\"]\n");
}

// Header.prj is there but empty. That is enough for a run without options, while -shp insists on a
// projection and fails.
TEST(Reachlay, NeedsNoProjectionUnlessAFormatIsAskedFor) {
  TemporaryFolder folder;
  folder.write("a.sdf", river);
  folder.write("Header.prj", "");
  EXPECT_EQ(runIn(folder, "reachlay", {"a.sdf"}).status, 0);
  EXPECT_EQ(runIn(folder, "reachlay", {"-shp", "a.sdf"}).status, 1);
}

// Both .sdf and .RasExport are dropped, but the dot within v1.2 must survive. The streams layer is
// the exception and takes the whole file name.
TEST(Reachlay, NamesItsLayersAfterTheProject) {
  TemporaryFolder folder;
  folder.write("v1.2.RasExport.sdf", river);
  ASSERT_EQ(runIn(folder, "reachlay", {"v1.2.RasExport.sdf"}).status, 0);
  for (const char* layer : {"v1.2_cut_line_L.shp", "1d_xs_v1.2_surf_line_L.shp",
                            "2d_zsh_v1.2_end_pts_P.shp", "v1.2.RasExport.sdf_streams_L.shp"})
    EXPECT_TRUE(folder.has(layer)) << layer;
}

TEST(Reachlay, TrimsToTheLevees) {
  // The points span 40 m, so 0.25 stands for chainage 10. One levee cuts the side of the lowest
  // point it stands on: left of 30 it keeps 10 to 40, right of 0 it keeps 0 to 10. Beyond the end,
  // at 1.5, it cuts nothing. Two levees bound the section in either order, wherever the lowest
  // point is. Of three, the nearest on both sides count: around 30 these are 20 and 40. If one
  // side has none, nothing is cut and the run reports an error.
  const struct {
    Lines levees;
    int lowest;  // chainage of the lowest of five points, 10 m apart
    std::string kept;
  } cases[] = {
      {{}, 20, "0 10 20 30 40 "},
      {{"0.25"}, 30, "10 20 30 40 "},
      {{"0.25"}, 0, "0 10 "},
      {{"1.5"}, 0, "0 10 20 30 40 "},
      {{"0.75", "0.25"}, 0, "10 20 30 "},
      {{"1", "0", "0.5"}, 30, "20 30 40 "},
      {{"0.5", "0.6", "0.75"}, 0, "0 10 20 30 40 "},
  };
  // Here the network's markers are written with blanks, unlike those in river, and its END: comes
  // before any section is open.
  std::string text = "# RAS\nBEGIN STREAM NETWORK:\nEND:\nEND STREAM NETWORK:\n";
  // The index serves as the station, so the table of case i is C_R_i.csv.
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    text += header + std::to_string(i) + "\nLEVEE POSITIONS:\n";
    // A case without levees leaves the heading with nothing below it.
    for (const std::string& position : cases[i].levees) text += "a," + position + ",5\n";
    text += "SURFACE LINE:\n";
    // The height 1 occurs once among heights of 2, so the lowest point is never a tie.
    for (int x = 0; x < 50; x += 10)
      text += std::to_string(x) + " 0 " + (x == cases[i].lowest ? "1\n" : "2\n");
    text += "END:\n";
  }
  TemporaryFolder folder;
  folder.write("a.sdf", text);
  const ProgramResult run = runIn(folder, "reachlay", {"a.sdf"});
  // The tables are compared before the status, because the section that causes the error is still
  // written, untrimmed, along with the others.
  for (std::size_t i = 0; i < std::size(cases); ++i)
    EXPECT_EQ(chainages(folder.read("C_R_" + std::to_string(i) + ".csv")), cases[i].kept) << i;
  EXPECT_EQ(run.status, 1) << "the last section has no levee on one side of its lowest point";
  EXPECT_TRUE(run.printed("\nERROR - Determing which two levee markes to use.\n")) << run.output;
  // Every levee of the input is counted, including those not used for trimming and the one at 1.5:
  // 0 + 1 + 1 + 1 + 2 + 3 + 3 = 11.
  EXPECT_EQ(featuresOf(folder.path("a_levee_pts_P.shp")).size(), 11U);

  // The same input now succeeds, since no levees have to be chosen. Section 1 regains the point at
  // 0 that its levee had cut off.
  ASSERT_EQ(runIn(folder, "reachlay", {"-notrim", "a.sdf"}).status, 0);
  EXPECT_EQ(chainages(folder.read("C_R_1.csv")), "0 10 20 30 40 ");
  EXPECT_TRUE(featuresOf(folder.path("a_levee_pts_P.shp")).empty());
}

// Where positions are rounded, crests of levees and starts of zones lie beside their points.
TEST(Reachlay, TakesPositionsBesideAPointForThePoint) {
  TemporaryFolder folder;
  // The surface line is 60 long. The left levee falls at 10.004 and the right one at 49.997, so
  // exact comparison would lose the points at 10 and 50. The second zone starts at 40.002, yet the
  // point at 40 must already get 0.2.
  folder.write("a.sdf",
               "# RAS\n" + header +
                   "1\nNVALUES:\n0,0.1\n0.6667,0.2\nLEVEE POSITIONS:\n ,0.16673,8\nR,0.83328,8\n"
                   "SURFACE LINE:\n0,0,3\n10,0,8\n20,0,2\n30,0,1\n40,0,2\n50,0,8\n60,0,3\nEND:\n");
  folder.write("Header.mif", "CoordSys Earth Projection 1, 104\n");
  ASSERT_EQ(runIn(folder, "reachlay", {"-mif", "a.sdf"}).status, 0);
  EXPECT_EQ(folder.read("C_R_1.csv"),
            "\"X\",\"Z\",\"N\"\n    10.000,  8.0000, 0.1000\n    20.000,  2.0000, 0.1000\n"
            "    30.000,  1.0000, 0.1000\n    40.000,  2.0000, 0.2000\n"
            "    50.000,  8.0000, 0.2000\n");
  // The first levee has no name before its comma and is written with an empty one.
  EXPECT_EQ(folder.read("a_levee_pts.mid"),
            "\"C\",\"R\",\"1\",     8.000,\"\"\n\"C\",\"R\",\"1\",     8.000,R\n");
}

TEST(Reachlay, ReadsNamesOfWindows) {
  TemporaryFolder folder;
  // The bytes FC and E4 are ü and ä in the Windows code page, while the expected names below are
  // in UTF-8. The literal is split after \xFC because the d that follows is a hexadecimal digit
  // and would be read as part of the escape.
  folder.write("a.sdf",
               "# RAS\nCROSS-SECTION:\nSTREAM ID:S\xFC"
               "d\nREACH ID:R\nSTATION:1\n"
               "LEVEE POSITIONS:\nD\xE4mm,0,8\nr,1,8\nSURFACE LINE:\n0,0,3\n10,0,8\nEND:\n");
  ASSERT_EQ(runIn(folder, "reachlay", {"a.sdf"}).status, 0);
  EXPECT_TRUE(folder.has("Süd_R_1.csv"));
  EXPECT_EQ(featuresOf(folder.path("a_levee_pts_P.shp")).at(0), "Süd|R|1|8|Dämm|POINT (0 0)");
}

TEST(Reachlay, PassesSeveralRoughnessZonesAtOnce) {
  TemporaryFolder folder;
  // The zones start at 0, 10 and 20 on a line of 40, and no point lies in the second one. The step
  // from 0 to 25 has to pass two starts and end at 0.03, not at 0.02.
  folder.write("a.sdf", "# RAS\n" + header +
                            "1\nNVALUES:\n0 0.01\n0.25 0.02\n0.5 0.03\nSURFACE LINE:\n0 0 1\n"
                            "25 0 1\n40 0 1\nEND:\n");
  ASSERT_EQ(runIn(folder, "reachlay", {"a.sdf"}).status, 0);
  EXPECT_EQ(folder.read("C_R_1.csv"),
            "\"X\",\"Z\",\"N\"\n     0.000,  1.0000, 0.0100\n    25.000,  1.0000, 0.0300\n"
            "    40.000,  1.0000, 0.0300\n");
}

TEST(Reachlay, AsksForAFileThatIsntThere) {
  TemporaryFolder folder;
  folder.write("a.sdf", river);
  // The CoordSys line isn't the first one here, so it has to be looked for.
  folder.write("Header.mif", "Version 300\nCoordSys Earth Projection 1, 104\n");
  // The answers leave out the extension: b becomes b.sdf, which isn't there either, and a becomes
  // a.sdf, which is converted.
  const ProgramResult run = runIn(folder, "reachlay", {"-mif", "none.sdf"}, "b\na\n\n");
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(run.printed(" Please enter the .sdf file (blank to exit)-> ")) << run.output;
  EXPECT_TRUE(run.printed(" WARNING - Can''t find file b.sdf, try again\n")) << run.output;
  EXPECT_EQ(featuresOf(folder.path("a_cut_line.mif")).size(), 2U);
  // A blank answer to the first question ends the run with status 1.
  EXPECT_EQ(runIn(folder, "reachlay", {"none.sdf"}, "\n\n").status, 1);
}

TEST(Reachlay, ReplacesAllOutputsOrNone) {
  TemporaryFolder folder;
  // The level is the height of the first point, which makes the tables of two runs differ.
  const auto convert = [&](const std::string& level) {
    folder.write("a.sdf",
                 "# RAS\n" + header + "1\nSURFACE LINE:\n0 0 " + level + "\n1 0 1\nEND:\n");
    return runIn(folder, "reachlay", {"a.sdf"}).status;
  };
  EXPECT_EQ(convert("5"), 0);
  const std::string table = folder.read("C_R_1.csv");
  std::filesystem::remove(folder.path("a_levee_pts_P.dbf"));
  // The file in it keeps the folder from being empty, so it can't be replaced by renaming a file
  // over it or by a plain remove. One output of the next run therefore can't be put in place.
  folder.write("a_levee_pts_P.dbf/notes.txt", "a folder where a file should go");
  EXPECT_EQ(convert("7"), 1);
  // The table could have been written, but has to keep the 5 of the first run because another
  // output failed.
  EXPECT_EQ(folder.read("C_R_1.csv"), table);
}

TEST(Reachlay, KeepsTheTablesOfAnotherModel) {
  TemporaryFolder folder;
  folder.write("Header.mif", "CoordSys Earth Projection 1, 104\n");
  // Both models have a section C_R_1 and so want the same table. The height of the first point
  // tells whose table it is.
  for (const std::string name : {"5", "7"})
    folder.write(name + ".sdf",
                 "# RAS\n" + header + "1\nSURFACE LINE:\n0 0 " + name + "\n1 0 1\nEND:\n");
  const std::string warning =
      "\nWARNING - 1d_xs_5_surf_line.mif names tables of the same names, so they stay.\n"
      "          Writing in their place: C_R_1_2.csv\n";
  // The runs share a folder, so their order matters. Model 5 comes first and owns C_R_1.csv, in
  // whichever format it is run again. Model 7 has to give way each time, even in its last run,
  // which writes no MIF layers but still finds the one of model 5.
  const struct {
    Lines arguments;
    bool isWarned;
  } runs[] = {{{"-mif", "5.sdf"}, false}, {{"-mif", "7.sdf"}, true}, {{"-mif", "5.sdf"}, false},
              {{"5.sdf"}, false},         {{"-mif", "7.sdf"}, true}, {{"7.sdf"}, true}};
  for (const auto& each : runs) {
    const ProgramResult run = runIn(folder, "reachlay", each.arguments);
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(run.printed(warning), each.isWarned) << run.output;
  }
  EXPECT_TRUE(folder.read("C_R_1.csv").starts_with("\"X\",\"Z\"\n     0.000,  5.0000\n"));
  EXPECT_TRUE(folder.read("C_R_1_2.csv").starts_with("\"X\",\"Z\"\n     0.000,  7.0000\n"));
  // Model 7 takes up its own C_R_1_2.csv again instead of moving on to another number.
  EXPECT_FALSE(folder.has("C_R_1_3.csv"));
}

TEST(Reachlay, LeavesOutWhatIsNoSection) {
  const std::string surface = "SURFACE LINE:\n0 0 1\n9 0 1\n20 0 1\n";
  const std::string unwritten = "\n        Cross-section ", end = " isn't written.\n";
  // The sections lack a station, have one that isn't a number, or run into the next section
  // without END:. The message names them by what was read so far, hence C_R_ with nothing behind
  // it.
  const struct {
    std::string section, message;
  } cases[] = {
      {"CROSS-SECTION:\nSTREAM ID:C\nREACH ID:R\n" + surface + "END:\n",
       "ERROR - converting station to numeric field" + unwritten + "C_R_ on line 11" + end},
      {header + "low\n" + surface + "END:\n",
       "ERROR - converting station to numeric field" + unwritten + "C_R_low on line 11" + end},
      {header + "2\n" + surface,
       "ERROR - A cross-section has no end." + unwritten + "C_R_2 on line 11" + end},
  };
  for (const auto& each : cases) {
    TemporaryFolder folder;
    folder.write("a.sdf", "# RAS\n" + header + "1\n" + surface + "END:\n" + each.section +
                              "CROSS-SECTION:\nSTREAM ID:D\nSTATION:3\n" + surface + "END:\n");
    const ProgramResult run = runIn(folder, "reachlay", {"a.sdf"});
    EXPECT_EQ(run.status, 1) << each.message;
    EXPECT_TRUE(run.printed("\n" + each.message)) << run.output;
    EXPECT_TRUE(run.printed("The cross-section is taken for D_R_3.\n")) << run.output;
    const std::string attributes = "|xz||||||||0|0|0||LINESTRING (0 0,9 0,20 0)";
    EXPECT_EQ(featuresOf(folder.path("1d_xs_a_surf_line_L.shp")),
              (Lines{"C_R_1.csv" + attributes, "D_R_3.csv" + attributes}));
    EXPECT_TRUE(featuresOf(folder.path("a_cut_line_L.shp")).empty());

    // Now the faulty section is alone, so nothing is left to convert. The input replaces one of
    // the same name, and the number of files changes only if the run adds or removes some.
    folder.write("a.sdf", "# RAS\n" + each.section);
    const std::size_t fileCount = folder.names().size();
    EXPECT_TRUE(runIn(folder, "reachlay", {"a.sdf"}).printed("ERROR - No cross-sections found"));
    EXPECT_EQ(folder.names().size(), fileCount);
  }
}

TEST(Reachlay, WritesWhatASectionHas) {
  const std::string levees = "LEVEE POSITIONS:\na,0.1,5\nb,0.3,5\n", cut = "CUT LINE:\n0 0\n1 0\n";
  // The numbers are what the second section adds to the layers. Without a surface line its levees
  // can't be placed, so they give no points. On a line of 20 the levees at 0.1 and 0.3 stand at 2
  // and 6 with just the point at 5 between them. A surface line of one point counts that point as
  // both of its ends.
  const struct {
    std::string section, message;
    int status;
    std::size_t surfacePoints, endPoints, leveePoints;
  } cases[] = {
      {levees + cut,
       "\nWarning - No surface line for section in sdf, unable to export .csv format section.\n"
       "CR2\n",
       0, 0, 0, 0},
      {levees + cut + "SURFACE LINE:\n0 0 1\n5 0 1\n20 0 1\n",
       "\nERROR - Fewer than two points of a section lie between its levees.\n", 1, 1, 2, 2},
      {cut + "SURFACE LINE:\n0 0 1\n", " on line 10 has no table and no surface line.\n", 1, 1, 2,
       0},
  };
  const std::string whole = header + "1\nSURFACE LINE:\n0 0 1\n9 0 1\n" + "END:\n";
  for (const auto& each : cases) {
    TemporaryFolder folder;
    folder.write("a.sdf", "# RAS\n" + whole + header + "2\n" + each.section + "END:\n");
    const ProgramResult run = runIn(folder, "reachlay", {"a.sdf"});
    EXPECT_EQ(run.status, each.status) << each.section;
    EXPECT_TRUE(run.printed(each.message)) << run.output;
    const auto count = [&](const char* layer) { return featuresOf(folder.path(layer)).size(); };
    EXPECT_EQ(count("1d_xs_a_surf_line_L.shp"), 1U);
    EXPECT_FALSE(folder.has("C_R_2.csv"));
    EXPECT_EQ(count("a_cut_line_L.shp"), 1U);
    EXPECT_EQ(count("a_surf_pts_P.shp"), 2 + each.surfacePoints) << each.section;
    EXPECT_EQ(count("2d_zsh_a_end_pts_P.shp"), 2 + each.endPoints) << each.section;
    EXPECT_EQ(count("a_levee_pts_P.shp"), each.leveePoints) << each.section;

    // Alone, such a section isn't enough for a run, not even with its cut line. The layers of the
    // run before stay as they were.
    folder.write("a.sdf", "# RAS\n" + header + "2\n" + each.section + "END:\n");
    EXPECT_TRUE(runIn(folder, "reachlay", {"a.sdf"}).printed("ERROR - No cross-sections found"));
    EXPECT_EQ(count("1d_xs_a_surf_line_L.shp"), 1U) << "that of the earlier run";
  }
}

TEST(Reachlay, TellsWhatIsWrong) {
  const std::string surface = "SURFACE LINE:\n0 0 1\n1 0 1\nEND:\n";
  // The first three cases have an empty input too, yet the complaint is about the options or the
  // projection, so these are checked first. A levee needs the comma before its elevation: "a, 0.5"
  // is refused, while river has "left bank, 0.25," with nothing behind it. The value 1e30 is well
  // formed but still refused as a coordinate.
  const struct {
    Lines arguments;
    std::string text, message;
  } cases[] = {
      {{"-shp", "-mif"}, "", "ERROR - Both mif and shp outputs specified, please use only one.\n"},
      {{"-xyz"}, "", "ERROR - Unknown option: -xyz\n"},
      {{"-mif"}, "", "ERROR - A Header.mif or Projection.mif file does not exist in folder.\n"},
      {{}, "", "ERROR - No cross-sections found in a.sdf\n"},
      {{},
       header + "1\nCUT LINE:\n1000.5\n" + surface,
       "ERROR - Reading following line in file in sub GetSdfCutline\n\n1000.5\n\n"},
      {{},
       header + "1\nLEVEE POSITIONS:\na, 0.5\n" + surface,
       "ERROR - Reading following line in file in sub GetSdfLevees\n\na, 0.5\n\n"},
      // Not the end of the line.
      {{},
       header + "1\nSURFACE LINE:\n0 0 1\n1 0 1\nO2 0 1\nEND:\n",
       "ERROR - Reading following line in file in sub GetSdfSurfaceLine\n\nO2 0 1\n\n"},
      {{},
       header + "1\nSURFACE LINE:\n0 0 1\n1e30 0 1\n2 0 1\nEND:\n",
       "ERROR - Reading following line in file in sub GetSdfSurfaceLine\n\n1e30 0 1\n\n"},
  };
  for (const auto& each : cases) {
    TemporaryFolder folder;
    // Without text the file is wholly empty and lacks even the comment line.
    folder.write("a.sdf", each.text.empty() ? "" : "# RAS\n" + each.text);
    Lines arguments = each.arguments;
    arguments.push_back("a.sdf");
    const ProgramResult run = runIn(folder, "reachlay", arguments);
    EXPECT_EQ(run.status, 1) << each.message;
    EXPECT_TRUE(run.printed("\n" + each.message)) << run.output;
    // The one name left is that of the input.
    EXPECT_EQ(folder.names().size(), 1U) << "files of a failed run";
  }
}

}  // namespace
}  // namespace vortan::test
