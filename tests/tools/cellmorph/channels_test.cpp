/*
 * Runs the cellmorph program on small layers and grids and checks the channels, section layers and
 * tables it leaves. The fixture writes a creek before each test; a test adds sections, starts the
 * program with options or a control file, and reads the results back as text. Files stay in the
 * folder between the runs of one test, and many tests build on that: a later run has to tell its
 * own earlier tables from those of others. The order of the runs is therefore part of what they
 * check.
 */
#include <algorithm>
#include <utility>

#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

const Lines branchColumns{"Name Char(50)", "n Float", "UCS Char(5)", "Loss Float"};
// Distance -1 takes just the vertices of a section, a positive number is its own spacing, and 0
// leaves the spacing to the run. Split decides whether it cuts a branch, Extract whether it gets a
// table.
const Lines cutLineColumns{"Name Char(50)",   "Distance Float",  "Split Char(5)", "Extract Char(5)",
                           "Method Char(10)", "Buffer Char(10)", "Width Float"};

// The creek is 40 m long at y 230, so a section that crosses at x 120 meets it 15 m from its
// start. That 15 comes back in channel IDs such as Creek_00015 and in table names such as
// Creek_15.0.csv.
class CellmorphChannels : public LayerOperations {
 protected:
  // A creek from west to east through the middle of the grid, with a vertex every 10 m.
  CellmorphChannels() {
    writeMapInfoLayer(folder, "1d_br_a", branchColumns, {{creek, R"("Creek",0.03,"T",0.3)"}});
  }
  void writeCutLines(const std::vector<Feature>& lines) const {
    writeMapInfoLayer(folder, "1d_cut_a", cutLineColumns, lines);
  }
  // A layer as the model reads it.
  void writeTableRow(const std::string& name, const std::string& source) const {
    Lines columns = {"Source Char(50)", "Type Char(2)", "Flags Char(8)"};
    for (const char* letter : {"A", "B", "C", "D", "E", "F"})
      columns.push_back(std::string(letter) + " Char(9)");
    columns.insert(columns.end(), {"Z_Increment Float", "Z_Maximum Float", "Skew Float"});
    // The eight commas after XZ leave Flags and A to F empty, so the zeros fall on the last three
    // columns. A change to the columns must change this text too.
    writeMapInfoLayer(folder, name, columns,
                      {{"Line 120 220 120 240", '"' + source + R"(","XZ",,,,,,,,0,0,0)"}});
  }
  ProgramResult control(const std::string& lines) {
    folder.write("run.egc", lines);
    return run({"-egc", "run.egc"});
  }
  // The first and last columns that tell channels apart: ID, n, form loss and line.
  Lines channels(const std::string& name) const {
    Lines shown;
    for (const std::string& feature : featuresOf(folder.path(name))) {
      Lines values;
      // The bound is <= so that an empty last field still counts. After the last separator find
      // gives npos, min turns it into the size, and from becomes size + 1, which ends the loop.
      for (std::size_t from = 0; from <= feature.size();) {
        const std::size_t end = std::min(feature.find('|', from), feature.size());
        values.push_back(feature.substr(from, end - from));
        from = end + 1;
      }
      shown.push_back(values[0] + " " + values[1] + " " + values[5] + " " + values[8] + " " +
                      values.back());
    }
    return shown;
  }

  void removeLayer(const std::string& stem) const {
    for (const char* extension : {".mif", ".mid"})
      std::filesystem::remove(folder.path(stem + extension));
  }

  // This initializer runs before the body of the constructor, which already writes the creek.
  const std::string creek = "Pline 5\n105 230\n115 230\n125 230\n135 230\n145 230";
};

TEST_F(CellmorphChannels, BranchesAreCutWhereSectionsMeetThem) {
  // The loss stays 0.3 only while the creek is whole. A cut shares it equally, 0.15 each, though
  // the pieces are 15 m and 25 m long.
  const std::string whole = "Creek S 0.03 0.3 LINESTRING (105 230,115 230,125 230,135 230,145 230)";
  // The section that starts at 125.0009 230.0009 is 1.3 mm from a vertex of the creek, and the cut
  // falls on that vertex. The one that stops at y 229 is 1 m short and cuts nothing.
  const struct {
    const char *line, *split;
    Lines channels;
  } cases[] = {
      {"Line 120 220 120 240",
       "T",
       {"Creek_0 S 0.03 0.15 LINESTRING (105 230,115 230,120 230)",
        "Creek_00015 S 0.03 0.15 LINESTRING (120 230,125 230,135 230,145 230)"}},
      // The third segment crosses.
      {"Pline 4\n110 210\n120 210\n120 220\n120 240",
       "True",
       {"Creek_0 S 0.03 0.15 LINESTRING (105 230,115 230,120 230)",
        "Creek_00015 S 0.03 0.15 LINESTRING (120 230,125 230,135 230,145 230)"}},
      // Its first vertex lies on one of the branch, nearly.
      {"Line 125.0009 230.0009 125.5 240",
       "T",
       {"Creek_0 S 0.03 0.15 LINESTRING (105 230,115 230,125 230)",
        "Creek_00020 S 0.03 0.15 LINESTRING (125 230,135 230,145 230)"}},
      // Through a vertex of the branch, where the section has none.
      {"Line 125 210 125 250",
       "T",
       {"Creek_0 S 0.03 0.15 LINESTRING (105 230,115 230,125 230)",
        "Creek_00020 S 0.03 0.15 LINESTRING (125 230,135 230,145 230)"}},
      {"Line 120 220 120 240", "false", {whole}},
      {"Line 120 220 120 240", "no", {whole}},
      {"Line 120 220 120 240", "0", {whole}},
      {"Line 120 220 120 229", "T", {whole}},
      {"Line 145 230 145 250", "T", {whole}},  // at its end
  };
  for (const auto& c : cases) {
    writeCutLines({{c.line, std::string(R"("XS",0,")") + c.split + R"(","T","","",0)"}});
    // A failed run has to stop the test here, or the network of the case before could be read as
    // this one's.
    ASSERT_EQ(run({"-xs", "1d_cut_a.mif", "-branch", "1d_br_a.mif", "dem.asc"}).status, 0);
    EXPECT_EQ(channels("1d_nwk_a.mif"), c.channels) << c.line << " " << c.split;
  }
}

TEST_F(CellmorphChannels, KeepTheirNamesWhereAVertexWasDrawnTwice) {
  // Two vertices are 3 mm apart and a section crosses at each. If they were merged, two cuts would
  // become one; three cuts have to give four channels.
  writeMapInfoLayer(folder, "1d_br_a", branchColumns,
                    {{"Pline 4\n105 230\n115 230\n115.003 230\n145 230", R"("Creek",0.03,"T",0)"}});
  // This section starts 0.9 mm off the creek and has no name, so it must still find the branch to
  // be called after. It meets it at x 125, 20 m from the start at 105, hence Creek_20.0.
  writeCutLines({{"Line 125 230.0009 125 240", R"("",0,"T","T","","",0)"},
                 {"Line 115 220 115 240", R"("a",0,"T","T","","",0)"},
                 {"Line 115.003 220 115.003 240", R"("b",0,"T","T","","",0)"}});
  ASSERT_EQ(control("Read GIS Branch == 1d_br_a.mif\nRead GIS XS == 1d_cut_a.mif\n"
                    "Set XS dx == 5\nRead Grid Z == dem.asc\nBranch Bendiness == On\n")
                .status,
            0);
  EXPECT_TRUE(folder.has("csv/Creek_20.0.csv"));
  const std::string channels = folder.read("1d_nwk_a.mid");
  EXPECT_EQ(std::ranges::count(channels, '\n'), 4);
  EXPECT_NE(channels.find(",     0.003,     0.003,"), channels.npos) << channels;
}

TEST_F(CellmorphChannels, AreTheSameWhicheverWaySectionsAreDrawn) {
  writeMapInfoLayer(folder, "1d_br_a", branchColumns,
                    {{"Line 103.3 207.7 147.1 251.9", R"("Creek",0.03,"T",0)"}});
  // Relative to points on the branch, but for rounding.
  const std::vector<std::pair<double, double>> shapes[] = {
      {{0, 0}, {-3, 4}}, {{-3, 5}, {0, 0}, {-5, 3}}, {{-3, 4}, {3, -3}}};
  // The 21 sections make 22 pieces. Their shapes take turns: one touches the branch with an end,
  // one with a middle vertex before it turns back on the same side, and one goes across.
  constexpr int pieces = 22;
  Lines networks;
  for (const bool isBackwards : {false, true}) {
    std::vector<Feature> sections;
    for (int number = 1; number < pieces; ++number) {
      const double x = 103.3 + 43.8 * number / pieces, y = 207.7 + 44.2 * number / pieces;
      Lines line;
      // to_string keeps six decimals, so a vertex meant to lie on the branch can fall on either
      // side of it. It has to count as a meeting all the same.
      for (const auto& [dx, dy] : shapes[number % 3])
        line.push_back(std::to_string(x + dx) + " " + std::to_string(y + dy) + "\n");
      // The vertices are reversed after rounding, so the two networks differ in nothing but the
      // direction of their sections.
      if (isBackwards) std::ranges::reverse(line);
      std::string text = "Pline " + std::to_string(line.size()) + "\n";
      for (const std::string& vertex : line) text += vertex;
      sections.push_back({text, R"("XS",0,"T","T","","",0)"});
    }
    writeCutLines(sections);
    ASSERT_EQ(run({"-xs", "1d_cut_a.mif", "-branch", "1d_br_a.mif", "dem.asc"}).status, 0);
    EXPECT_EQ(channels("1d_nwk_a.mif").size(), static_cast<std::size_t>(pieces));
    networks.push_back(folder.read("1d_nwk_a.mif") + folder.read("1d_nwk_a.mid"));
  }
  EXPECT_EQ(networks[0], networks[1]);
}

// A section without a name needs a branch to be called after. Here each has one that begins or ends
// on its line, but for rounding.
TEST_F(CellmorphChannels, BranchesMayEndOnSections) {
  std::vector<Feature> sections, branches;
  const auto line = [](double x, double y, double toX, double toY) {
    std::string text = "Line";
    for (const double value : {x, y, toX, toY}) text += " " + std::to_string(value);
    return text;
  };
  // The pairs stand 100 m apart and reach at most 50 m, so each branch has just its own section to
  // meet. Even numbers start the branch on the section, odd ones end it there.
  for (int number = 1; number < 20; ++number) {
    const double x = 100 * number, along = number / 20.0;
    const double meetingX = x + 43.8 * along, meetingY = 207.7 + 44.2 * along;
    sections.push_back({line(x, 207.7, x + 43.8, 251.9), R"("",0,"T","T","","",0)"});
    branches.push_back({number % 2 == 0 ? line(meetingX, meetingY, x + 50, 200)
                                        : line(x + 50, 200, meetingX, meetingY),
                        R"("Creek",0.03,"T",0)"});
  }
  writeCutLines(sections);
  writeMapInfoLayer(folder, "1d_br_a", branchColumns, branches);
  // A nameless section that found no branch would end the run with status 1.
  EXPECT_EQ(run({"-xs", "1d_cut_a.mif", "-branch", "1d_br_a.mif", "dem.asc"}).status, 0);
  EXPECT_EQ(channels("1d_nwk_a.mif").size(), branches.size());  // none is cut
}

TEST_F(CellmorphChannels, IdsDifferAndLossesAreSpread) {
  // The loss of -0.2 is not shared: each piece gets 0.2. The branch named X, blanks aside, comes
  // out with type X and an empty ID, so its expected text starts with a blank.
  writeMapInfoLayer(folder, "1d_branches_a",
                    {"Name Char(50)", "n Float", "U Char(1)", "L Float", "Type Char(4)"},
                    {{"Line 0 0 200001 0", R"("Nepean River East",0,"N",-0.2,"SN")"},
                     {"Line 0 10 30 10", R"("Nepean River West",0.02,"",0,"")"},
                     {"Line 0 20 30 20", R"("Nepean River West",0.02,"",0.4,"")"},
                     {"Line 0 0 0 10", R"(" X ",0,"",0,"")"}});
  // B meets the branches at y 0 and y 10, yet only the first is cut. B and C both lie 10 whole
  // metres along it, so their IDs clash.
  writeCutLines({{"Line 200000.5 -5 200000.5 5", R"("A",0,"T","T","","",0)"},
                 {"Line 10.2 -5 10.2 15", R"("B",0,"T","T","","",0)"},
                 {"Line 10.7 -5 10.7 5", R"("C",0,"T","T","","",0)"}});
  ASSERT_EQ(run({"-xs", "1d_cut_a.mif", "-branch", "1d_branches_a.mif", "dem.asc"}).status, 0);
  // IDs have at most 12 characters, and the name gives way to the number: 00010 leaves six
  // letters, 200000 leaves five. A taken ID gets a counter over its end, so the second
  // Nepean_00010 becomes Nepean_000_2.
  EXPECT_EQ(
      channels("1d_nwk_a.mif"),
      (Lines{"Nepean River SN 1 0.2 LINESTRING (0 0,10.2 0.0)",
             "Nepean_00010 SN 1 0.2 LINESTRING (10.2 0.0,10.7 0.0)",
             "Nepean_000_2 SN 1 0.2 LINESTRING (10.7 0.0,200000.5 0.0)",
             "Nepea_200000 SN 1 0.2 LINESTRING (200000.5 0.0,200001 0)",
             "Nepean Riv_2 S 0.02 0 LINESTRING (0 10,30 10)",
             "Nepean Riv_3 S 0.02 0.4 LINESTRING (0 20,30 20)", " X 0 0 LINESTRING (0 0,0 10)"}));
}

TEST_F(CellmorphChannels, SectionsTakeTheirElevationsFromGrids) {
  // This grid comes after dem.asc and wins where it has a value; where it has -999, dem.asc shows
  // through.
  folder.write("upper.asc", asciiGrid({"7 -999", "-999 8"}));
  folder.write("soil.grd", folder.read("upper.asc"));  // taken for text, too
  // "XS.csv" and "XS" want the same file, so the later one gets XS_2.csv. The last section has
  // Extract F and gets neither a table nor a place in the layer.
  writeCutLines({{"Line 120 220 120 240", R"("",0,"T","T","","",0)"},
                 {"Pline 3\n101 210\n110 210\n120 210", R"("a/b",-1,"T","T","","",0)"},
                 {"Line 110 220 125 220", R"("XS.csv",5,"T","T","","",0)"},
                 {"Line 110 250 120 250", R"("XS",0,"T","T","","",0)"},
                 {"Line 110 250 120 250", R"("off",0,"T","F","","",0)"}});
  const ProgramResult result = run({"-xs", "1d_cut_a.mif", "-branch", "1d_br_a.mif", "dem.asc",
                                    "upper.asc", "-mat", "soil.grd", "-default_n3.6"});
  ASSERT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("Points: 1 Cross-sections: 1"));
  EXPECT_TRUE(result.printed("\"-default_n\" is a material, which is a whole number: 4"));
  // Distance comes back as the first of the three numbers before the line. The nameless section
  // gains the vertex 120 230, where it meets the creek.
  EXPECT_EQ(featuresOf(folder.path("1d_xs_a.mif")),
            (Lines{"csv\\Creek_15.0.csv|XZ|M|||||||0|0|0|LINESTRING (120 220,120 230,120 240)",
                   "a\\b.csv|XZ|M|||||||-1|0|0|LINESTRING (101 210,110 210,120 210)",
                   "XS.csv|XZ|M|||||||5|0|0|LINESTRING (110 220,125 220)",
                   "XS_2.csv|XZ|M|||||||0|0|0|LINESTRING (110 250,120 250)"}));
  // The 20 m are divided into three steps of 6.667 m. The soil grid has no value here, so the
  // material is the default, 3.6 rounded to 4.
  EXPECT_EQ(folder.read("csv/Creek_15.0.csv"),
            "\"Chainage\",\"Z\",\"Mat\"\n"
            "   0.000,  11.000,       4\n"
            "   6.667,  21.000,       4\n"
            "  13.333,  21.000,       4\n"
            "  20.000,  31.000,       4\n");
  // The vertices lie at 0, 9 and 19 m. The first is outside the grids and gets -9999 as its level,
  // but still the default material.
  EXPECT_EQ(folder.read("a/b.csv"),
            "\"Chainage\",\"Z\",\"Mat\"\n"
            "   0.000,-9999.000,       4\n"
            "   9.000,   0.000,       4\n"
            "  19.000,   8.000,       8\n");
  // Distance 5 divides the 15 m into four steps of 3.75 m. At 7.5 m, x is 117.5 and upper.asc has
  // no value, so the level comes from dem.asc and the material from the default.
  EXPECT_EQ(folder.read("XS.csv"),
            "\"Chainage\",\"Z\",\"Mat\"\n"
            "   0.000,   7.000,       7\n"
            "   3.750,   7.000,       7\n"
            "   7.500,  11.000,       4\n"
            "  11.250,  11.000,       4\n"
            "  15.000,  12.000,       4\n");
  EXPECT_TRUE(folder.has("XS_2.csv"));
  EXPECT_FALSE(folder.has("off.csv"));
}

TEST_F(CellmorphChannels, LayersStandBesideTheirInputs) {
  writeCutLines({{"Line 120 220 120 240", R"("XS",0,"T","T","","",0)"}});
  convertLayer(folder.path("1d_cut_a.mif"), folder.path("rivers_L.shp"));
  convertLayer(folder.path("1d_cut_a.mif"), folder.path("1d_tab_s.gpkg"));
  convertLayer(folder.path("1d_cut_a.mif"), folder.path("1d_xs_a_L.shp"));
  // Every input holds the section XS, and the layers of the runs before already name its table.
  // The tables therefore count up to XS_3.csv, and the order of the cases matters.
  const struct {
    std::string input, output, layer, table;
  } cases[] = {
      {"rivers_L.shp", "1d_xsrivers_L.shp", "", "XS.csv"},
      {"1d_xs_a_L.shp", "1d_xs_a_2_L.shp", "", "XS_2.csv"},  // no input is replaced
      {"1d_tab_s.gpkg >> 1d_cut_a", "1d_tab_s.gpkg", "1d_xs_a_L", "XS_3.csv"},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(run({"-xs", c.input, "dem.asc"}).status, 0) << c.input;
    EXPECT_EQ(featuresOf(folder.path(c.output), c.layer),
              Lines{c.table + "|XZ||||||||0|0|0|LINESTRING (120 220,120 240)"});
  }
}

TEST_F(CellmorphChannels, TablesLieWhereTheirLayerNamesThem) {
  const struct {
    const char *source, *written, *file;
  } cases[] = {{R"(csv\Creek_15.0.csv)", R"(csv\Creek_15.0.csv)", "gis/csv/Creek_15.0.csv"},
               {R"(..\up.csv)", R"(..\up.csv)", "up.csv"},
               {R"(..\xs\A)", R"(..\xs\A.csv)", "xs/A.csv"},
               {R"(C:\up.csv)", "C__up.csv", "gis/C__up.csv"}};
  for (const auto& [source, written, file] : cases) {
    writeTableRow("gis/old", source);
    ASSERT_EQ(control("Read GIS XS == gis/old.mif\nSet XS dx == 5\nSet XS Z == 1").status, 0);
    EXPECT_EQ(featuresOf(folder.path("gis/1d_xsold.mif")),
              Lines{std::string(written) + "|XZ||||||||0|0|0|LINESTRING (120 220,120 240)"});
    EXPECT_TRUE(folder.has(file)) << file;
  }
}

TEST_F(CellmorphChannels, TablesThatTheInputNamesAreWrittenUnlessTheyWereThere) {
  const auto tableOf = [](const std::string& level) {
    return "\"Chainage\",\"Z\"\n   0.000,   " + level + "\n  20.000,   " + level + "\n";
  };
  const std::string surveyed = "\"Chainage\",\"Z\"\n0,7\n20,7\n", computed = tableOf("7.000");
  // With no older file, csv/A.csv is the program's own: the first run writes it and the second
  // renews it. An older file stays and both runs write csv/A_2.csv, even if its text looks
  // computed or its name differs in case.
  const struct {
    std::string layer, input, older, contents;
  } cases[] = {{"1d_tab_a", "1d_tab_a.mif", "", ""},
               {"1d_tab_a", "1d_tab_a_L.shp", "", ""},
               {"1d_tab_a", "a.gpkg >> 1d_tab_a", "", ""},
               {"1d_xs_a", "1d_xs_a.mif", "", ""},
               {"1d_tab_a", "1d_tab_a.mif", "csv/A.csv", surveyed},
               {"1d_tab_a", "1d_tab_a.mif", "CSV/a.csv", surveyed},
               {"1d_xs_a", "1d_xs_a.mif", "csv/A.csv", computed},
               {"1d_xs_a", "1d_xs_a_L.shp", "csv/A.csv", computed},
               {"1d_xs_a", "a.gpkg >> 1d_xs_a", "csv/A.csv", computed}};
  const auto convert = [&](const std::string& input, const std::string& level) {
    // dx 50 is longer than the 20 m section, so the points are its two ends, as tableOf expects.
    return control("Read GIS XS == " + input + "\nSet XS dx == 50\nSet XS Z == " + level);
  };
  int number = 0;
  for (const auto& [layer, input, older, contents] : cases) {
    // Each case has a folder of its own, so the tables of one cannot change the names in the next.
    // Folder 0 is used again after the loop.
    const std::string place = std::to_string(number++) + "/", file = place + layer + ".mif";
    writeTableRow(place + layer, R"(csv\A.csv)");
    convertLayer(folder.path(file), folder.path(place + layer + "_L.shp"));
    convertLayer(folder.path(file), folder.path(place + "a.gpkg"));
    if (!older.empty()) folder.write(place + older, contents);
    for (const char* level : {"1.000", "2.000"}) {
      ASSERT_EQ(convert(place + input, level).status, 0);
      EXPECT_EQ(folder.read(place + (older.empty() ? "csv/A.csv" : "csv/A_2.csv")), tableOf(level))
          << input << older;
    }
    if (!older.empty()) {
      EXPECT_EQ(folder.read(place + older), contents) << input << older;
    }
  }

  // Nobody can tell any more that it was an earlier run.
  removeLayer("0/1d_xs_a");
  EXPECT_TRUE(
      convert("0/1d_tab_a.mif", "3.000")
          .printed("WARNING - The input layer names tables of the same names, so they stay.\n"
                   "          Writing in their place: 0/csv/A_2.csv\n"));
  EXPECT_EQ(folder.read("0/csv/A.csv"), tableOf("2.000"));
}

// The layer of a surveyed model was copied, and the run replaces the original.
TEST_F(CellmorphChannels, SurveyedTablesOfAReplacedLayerStay) {
  // Layer names alone cannot settle this: input and output both name A.csv, as they do after a
  // first run in the test above, where the table is renewed. Here it was there before any run and
  // has to stay.
  const std::string surveyed = "\"Chainage\",\"Z\"\n0,7\n20,7\n";
  folder.write("A.csv", surveyed);
  for (const char* layer : {"1d_xs_a", "1d_tab_a"}) writeTableRow(layer, "A.csv");
  for (int night = 0; night < 2; ++night) {
    ASSERT_EQ(run({"-xs", "1d_tab_a.mif", "dem.asc"}).status, 0);
    // The second night has to reuse A_2.csv instead of counting on to A_3.csv.
    EXPECT_TRUE(featuresOf(folder.path("1d_xs_a.mif")).at(0).starts_with("A_2.csv|"));
  }
  EXPECT_EQ(folder.read("A.csv"), surveyed);
}

// Both layers become a 1d_xs_a, so the second one gets a number.
TEST_F(CellmorphChannels, TablesOfANumberedLayerAreRenewed) {
  writeCutLines({{"Line 110 220 130 220", R"("B",-1,"T","T","","",0)"}});
  writeTableRow("1d_tab_a", "A.csv");
  for (int night = 0; night < 2; ++night) {
    // The second run must know A.csv from 1d_xs_a_2. If it looked only in 1d_xs_a, the table would
    // seem to belong to someone else and be numbered.
    control(
        "Read GIS XS == 1d_cut_a.mif\nRead GIS XS == 1d_tab_a.mif\nSet XS dx == 5\nSet XS Z == 1");
    EXPECT_TRUE(featuresOf(folder.path("1d_xs_a.mif")).at(0).starts_with("B.csv|"));
    EXPECT_TRUE(featuresOf(folder.path("1d_xs_a_2.mif")).at(0).starts_with("A.csv|"));
  }
}

// Both call their table csv/Creek_15.0.csv.
TEST_F(CellmorphChannels, TablesOfTwoModelsStayApart) {
  // Both lines meet the creek at 120 230, the second with its first vertex, so 15 m names both
  // tables.
  const Lines cutLine = {"Line 120 220 120 240", "Line 120 230 120 250"};
  const auto write = [&](const std::string& name, const std::string& line) {
    writeMapInfoLayer(folder, name, cutLineColumns, {{line, R"("",0,"T","T","","",0)"}});
  };
  write("1d_cut_a", cutLine[0]);
  write("1d_cut_b", cutLine[1]);
  const auto convert = [&](const std::string& layer) {
    return run({"-xs", layer + ".mif", "-branch", "1d_br_a.mif", "dem.asc"});
  };
  ASSERT_EQ(convert("1d_cut_a").status, 0);
  const std::string first = folder.read("csv/Creek_15.0.csv");
  // The runs take turns, so each has to find its own table again although the other model has run
  // in between.
  for (int night = 0; night < 2; ++night) {
    EXPECT_TRUE(
        convert("1d_cut_b")
            .printed("\nWARNING - 1d_xs_a.mif names tables of the same names, so they stay.\n"
                     "          Writing in their place: csv/Creek_15.0_2.csv\n"));
    ASSERT_EQ(convert("1d_cut_a").status, 0);
  }
  EXPECT_EQ(folder.read("csv/Creek_15.0.csv"), first);
  EXPECT_NE(folder.read("csv/Creek_15.0_2.csv"), first);
  EXPECT_FALSE(folder.has("csv/Creek_15.0_3.csv"));

  // Only the network is cut: each layer names the tables that are there.
  const std::string network = "Read GIS Branch == 1d_br_a.mif\nRead GIS XS == ";
  ASSERT_EQ(control(network + "1d_cut_b.mif").status, 0);
  EXPECT_TRUE(featuresOf(folder.path("1d_xs_b.mif")).at(0).starts_with("csv\\Creek_15.0_2.csv|"));
  ASSERT_EQ(control(network + "1d_xs_a.mif\nOutput XS == new/1d_xs_a.mif").status, 0);
  EXPECT_TRUE(
      featuresOf(folder.path("new/1d_xs_a.mif")).at(0).starts_with("..\\csv\\Creek_15.0.csv|"));
}

// What the model reads is often a copy of the layer.
TEST_F(CellmorphChannels, TablesOfCopiedLayersAreRenewed) {
  // Distance -1 holds against Set XS dx == 5, so the tables have two points and not one about
  // every 5 m.
  writeCutLines({{"Line 110 220 130 220", R"("A",-1,"T","T","","",0)"}});
  const auto convert = [&](const std::string& layer, const std::string& level) {
    EXPECT_EQ(control("Read GIS XS == 1d_cut_a.mif\nSet XS dx == 5\nSet XS Z == " + level +
                      "\nWrite Check == On\nOutput XS == " + layer)
                  .status,
              0);
  };
  // The copy is made between two runs and names the same table. It must not count as another
  // owner, or the second run would write A_2.csv. A different output layer, b.mif, does count as
  // one.
  const struct {
    std::string name, file, copy;
  } layers[] = {{"one/1d_xs_a.mif", "one/1d_xs_a.mif", "one/1d_xs_001.shp"},
                {"two/1d_xs_a.shp", "two/1d_xs_a_L.shp", "two/model.gpkg"},
                {"six/a.gpkg >> 1d_xs_a", "six/a.gpkg", "six/1d_xs_001.shp"}};
  for (const auto& [name, file, copy] : layers) {
    convert(name, "1.5");
    convertLayer(folder.path(file), folder.path(copy));
    convert(name, "2.5");
    const std::string tables = name.substr(0, 4);
    EXPECT_EQ(folder.read(tables + "A.csv"),
              "\"Chainage\",\"Z\"\n   0.000,   2.500\n  20.000,   2.500\n")
        << name;
    EXPECT_FALSE(folder.has(tables + "A_2.csv")) << name;
    convert(tables + "b.mif", "3.5");  // another model
    EXPECT_TRUE(folder.has(tables + "A_2.csv")) << name;
  }

  // The layer of the points names tables as well.
  convert("1d_xs_a.mif", "1.5");
  // Now only the layer of points from Write Check shows that A.csv came from an earlier run.
  removeLayer("1d_xs_a");
  convert("1d_xs_a.mif", "2.5");
  EXPECT_FALSE(folder.has("A_2.csv"));
}

TEST_F(CellmorphChannels, TablesLieWhereTheRunStarts) {
  std::filesystem::create_directory(folder.path("gis"));
  // With options instead of a control file, tables go where the run starts and not beside the
  // layer in gis. That is why the warning is due.
  writeMapInfoLayer(folder, "gis/1d_cut_a", cutLineColumns,
                    {{"Line 120 220 120 240", R"("csv\A",0,"T","T","","",0)"}});
  const std::string warning = "The model looks for them beside gis/1d_xs_a.mif";
  for (int night = 0; night < 2; ++night) {
    EXPECT_TRUE(run({"-xs", "gis/1d_cut_a.mif", "dem.asc"}).printed(warning));
    // Beside the tables, the sources in the layer hold. The copy names csv/A.csv too, and the
    // second night still has to renew it.
    convertLayer(folder.path("gis/1d_xs_a.mif"), folder.path("1d_xs_a.shp"));
  }
  EXPECT_TRUE(featuresOf(folder.path("1d_xs_a.shp")).at(0).starts_with("csv\\A.csv|"));
  EXPECT_TRUE(folder.has("csv/A.csv"));
  EXPECT_FALSE(folder.has("csv/A_2.csv") || folder.has("gis/csv/A.csv"));
  writeCutLines({{"Line 120 220 120 240", R"("A",0,"T","T","","",0)"}});
  // The full path leads to the folder where the run starts, so no warning is due although the two
  // are written differently.
  EXPECT_FALSE(run({"-xs", folder.path("1d_cut_a.mif"), "dem.asc"}).printed("The model looks"));
}

TEST_F(CellmorphChannels, ControlFilesSampleByTheMethodOfEachSection) {
  folder.write("higher.asc", asciiGrid({"150 151 152 153 -999 -999",  //
                                        "140 141 142 143 144 145",    //
                                        "130 131 132 133 134 135",    //
                                        "120 121 122 123 124 125",    //
                                        "110 111 112 113 114 115",    //
                                        "100 101 102 103 104 105"}));
  const std::string line = "Line 110 210 130 230";
  // Method counts only with a buffer, and an empty one then means the mean. "point" and "perp"
  // take the cell at the vertex. Width is a diameter: 22 reaches 11 m, to the four neighbours at
  // 10 m but not to the diagonal ones at 14.1 m.
  writeCutLines({{line, R"("point",-1,"T","T","max","",22)"},
                 {line, R"("mean",-1,"T","T","","Buffer",22)"},
                 {line, R"("max",-1,"T","T","MinMax","buffer",22)"},
                 {line, R"("min",-1,"T","T","Minimum","buffer",22)"},
                 {line, R"("perp",-1,"T","T","max","perpendicular",22)"},
                 {"Line 114 214 126 226", R"("nearest",-1,"T","T","","",0)"},
                 {"Line 114 214 126 226", R"("between",-1,"T","T","max","buffer",4)"}});
  const std::string setUp = "Read GIS XS == 1d_cut_a.mif\nSet XS dx == 5 # m\nRead Grid Z == ";
  ASSERT_EQ(control(setUp + "dem.asc\nRead Grid Z == higher.asc").status, 0);
  // A circle that leaves the grid takes what there is, unless an earlier grid had something.
  const struct {
    const char *name, *levels;
  } cases[] = {{"point", " 100.000 122.000"},
               {"mean", "   3.667 122.000"},
               {"max", "  10.000 132.000"},
               {"min", "   0.000 112.000"},
               {"perp", " 100.000 122.000"}};
  for (const auto& c : cases) {
    const std::string levels = c.levels;
    EXPECT_EQ(folder.read(std::string(c.name) + ".csv"), "\"Chainage\",\"Z\"\n   0.000," +
                                                             levels.substr(0, 8) + "\n  28.284," +
                                                             levels.substr(8) + "\n");
  }
  // Width 4 reaches 2 m, while the nearest cell centre is 5.7 m away, so the nearest cell is taken
  // instead.
  EXPECT_EQ(folder.read("between.csv"), folder.read("nearest.csv"));  // no cell in the circle
}

TEST_F(CellmorphChannels, CirclesTakeTheTileThatHoldsTheirPoint) {
  std::string north = asciiGrid({"50 51 52 53", "40 41 42 43", "30 31 32 33"});
  folder.write("north.asc", north.replace(north.find("yllcorner 200"), 13, "yllcorner 230"));
  folder.write("south.asc", asciiGrid({"20 21 22 23", "10 11 12 13", "0 1 2 3"}));
  // The first point's circle reaches into the other tile.
  writeCutLines({{"Line 130 241 130 245", R"("a",-1,"T","T","max","buffer",24)"}});
  // Width 24 reaches 12 m. From 130 241 that takes in the southern cell 22, 11 m away, but the
  // northern tile holds the point and its highest cell in reach is 42. Four metres on, 43 comes
  // into reach. The order of the tiles must not matter.
  for (const char* tiles :
       {"south.asc\nRead Grid Z == north.asc", "north.asc\nRead Grid Z == south.asc"}) {
    ASSERT_EQ(
        control(std::string("Read GIS XS == 1d_cut_a.mif\nSet XS dx == 5\nRead Grid Z == ") + tiles)
            .status,
        0);
    EXPECT_EQ(folder.read("a.csv"), "\"Chainage\",\"Z\"\n   0.000,  42.000\n   4.000,  43.000\n")
        << tiles;
  }
}

TEST_F(CellmorphChannels, ControlFilesMakeWhatTheyAskFor) {
  writeCutLines({{"Line 120 220 120 240", R"("",0,"T","T","","",0)"}});
  // The point is no region, so its 0 does not end the run as it would on one.
  writeMapInfoLayer(folder, "losses", {"FLC Float"},
                    {{region("100 220, 130 220, 130 240, 100 240"), "0.5"},
                     {region("119 220, 130 220, 130 240, 119 240"), "-2"},
                     {"Point 1 1", "0"}});
  convertLayer(folder.path("1d_cut_a.mif"), folder.path("study.gpkg"));
  // The database line makes 1d_cut_a a layer of study.gpkg until it is switched off. dx comes
  // before Z and Mat, since these fill the points it makes.
  const ProgramResult result = control(R"(! everything
Read MI Branch == 1d_br_a.mif
Spatial Database == study.gpkg
Read GIS XS == 1d_cut_a
Spatial Database == off
SET XS DX == 20
Set XS Z == 1.5
Set XS Mat == 2
Read GIS FLC == losses.mif
FLC per Unit Length == 0.0125
Branch Bendiness == On
Output Nwk == "my nets/a.mif"
Output XS == my nets/b.mif
Write Check == on
)");
  ASSERT_EQ(result.status, 0) << result.output;
  const std::string zeros = "|0|0|0|0|0|0|0|0.0125|";
  // Both channels share the creek's 0.3 and the first region's 0.5: 0.15 + 0.25 = 0.4. The -2
  // counts as an undivided 2 and goes to the second alone, though its region covers the last metre
  // of the first: 0.4 + 2 = 2.4.
  EXPECT_EQ(featuresOf(folder.path("my nets/a.mif")),
            (Lines{"Creek_0|S|F|T|0|0.03|-99999|-99999|0.4|0||" + zeros +
                       "15|15|1|LINESTRING (105 230,115 230,120 230)",
                   "Creek_00015|S|F|T|0|0.03|-99999|-99999|2.4|0||" + zeros +
                       "25|25|1|LINESTRING (120 230,125 230,135 230,145 230)"}));
  EXPECT_EQ(featuresOf(folder.path("my nets/b.mif")),
            (Lines{"csv\\Creek_15.0.csv|XZ|M|||||||0|0|0|LINESTRING (120 220,120 230,120 240)"}));
  EXPECT_EQ(folder.read("my nets/csv/Creek_15.0.csv"),
            "\"Chainage\",\"Z\",\"Mat\"\n   0.000,   1.500,       2\n  20.000,   1.500,       2\n");
  // A spacing of 20 m on 20 m leaves only the ends, so the vertex at the creek gets no point.
  EXPECT_EQ(featuresOf(folder.path("run.egc_check.mif")),
            (Lines{"csv\\Creek_15.0.csv|1.5|2|POINT (120 220)",
                   "csv\\Creek_15.0.csv|1.5|2|POINT (120 240)"}));

  ASSERT_EQ(control("Read GIS Branch == 1d_br_a.mif\nWrite NWK == Off\nRead GIS XS == "
                    "1d_cut_a.mif\nWrite XS == Off\n")
                .status,
            0);
  EXPECT_FALSE(folder.has("1d_nwk_a.mif"));
  EXPECT_FALSE(folder.has("1d_xs_a.mif"));
}

TEST_F(CellmorphChannels, ControlFilesAreToldWhatIsLost) {
  writeCutLines({{"Line 110 220 130 220", R"("a",0,"T","T","","",0)"}});
  // Mat comes before dx, when there are no points yet, so the four made later have no material.
  // The unknown command is reported and passed over, and the status stays 0.
  const ProgramResult result = control(
      "Read GIS XS == 1d_cut_a.mif\nSet XS Mat == 3\nSet XS dx == 10\n"
      "Read Grid Z == dem.asc\nRead Grd Z == survey.asc\n");
  EXPECT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("which is left out:\n          Read Grd Z == survey.asc\n"));
  EXPECT_TRUE(result.printed(
      "Nothing gives a material at some places, which get -9999. Points: 4 Cross-sections: 1\n"))
      << result.output;
}

TEST_F(CellmorphChannels, TablesStayWhereSectionsHaveNoPoints) {
  writeCutLines({{"Line 110 220 130 220", R"("a",0,"T","T","","",0)"}});
  const std::string section = "Read GIS XS == 1d_cut_a.mif\n";
  ASSERT_EQ(control(section + "Set XS dx == 10\nSet XS Mat == 2\nRead Grid Z == dem.asc\n").status,
            0);
  const std::string table = folder.read("a.csv");
  const Lines layer = featuresOf(folder.path("1d_xs_a.mif"));
  const std::string network = "Read GIS Branch == 1d_br_a.mif\n" + section;
  // Without dx there are no points. Sections alone then make the run fail, but with a branch it
  // still writes the network. Either way the earlier table and layer must be unchanged.
  const struct {
    std::string lines;
    int status;
  } cases[] = {{section, 1}, {network, 0}};
  for (const auto& [lines, status] : cases) {
    const ProgramResult result = control(lines);
    EXPECT_EQ(result.status, status);
    EXPECT_TRUE(result.printed("Cross-sections without points")) << result.output;
    EXPECT_TRUE(result.printed(": a.csv\n"));
    EXPECT_EQ(folder.read("a.csv"), table);
    EXPECT_EQ(featuresOf(folder.path("1d_xs_a.mif")), layer);
  }
  EXPECT_FALSE(channels("1d_nwk_a.mif").empty());

  // A copy of the layer is left.
  convertLayer(folder.path("1d_xs_a.mif"), folder.path("model.shp"));
  removeLayer("1d_xs_a");
  ASSERT_EQ(control(network).status, 0);
  // The layer is made anew and has to equal the first one, though this run sets no material.
  EXPECT_EQ(featuresOf(folder.path("1d_xs_a.mif")), layer);
}

TEST_F(CellmorphChannels, MistakesEndTheRun) {
  // This section has no name and starts 20 m north of the creek, so nothing can name its table.
  writeCutLines({{"Line 120 250 120 260", R"("",0,"T","T","","",0)"}});
  writeMapInfoLayer(folder, "1d_cut_b", cutLineColumns,
                    {{"Line 120 220 120 240", R"("B",0,"T","T","","",0)"}});
  writeMapInfoLayer(folder, "zero", {"FLC Float"}, {{region("0 0, 1 0, 1 1"), "0"}});
  const std::string sections = "Read GIS XS == 1d_cut_a.mif\n";
  const struct {
    std::string lines, message;
  } cases[] = {
      {"Set XS dx == 5", "ERROR - Set XS used before any cross-sections have been read."},
      {sections + "Read Grid Z == dem.asc", "ERROR - Vertices have not been defined"},
      {sections + "Set XS dx == 0", "ERROR - Reading following line in classes file:"},
      {sections + "Set XS Z == high", "ERROR - Reading following line in classes file:"},
      {sections + "Set XS Z == 10,5", "ERROR - Reading following line in classes file:"},
      {"Read GIS Branch ==", "ERROR - Reading following line in classes file:"},
      {"Read Curve Brick == brick.csv", "ERROR - No lines specified."},
      {sections, "ERROR - Cross-section must either have a source specified or cross a branch."},
      {"Read GIS XS == 1d_cut_b.mif\nSet XS dx == 5\nRead GIS FLC == zero.mif",
       "ERROR - No FLC value specified on region."},
  };
  for (const auto& [lines, message] : cases) {
    const ProgramResult result = control(lines);
    EXPECT_EQ(result.status, 1) << lines;
    EXPECT_TRUE(result.printed(message)) << result.output;
  }
  // The last case has its section and points before it fails at the region, so outputs may be
  // written only after all the lines have been carried out.
  EXPECT_FALSE(folder.has("1d_xs_b.mif") || folder.has("B.csv"));
  EXPECT_TRUE(run({"-xs", "1d_cut_a.mif", "dem.asc", "-mat", "soil.shp"})
                  .printed("ERROR - Vector materials not yet supported..."));
  EXPECT_TRUE(run({"-xs", "zero.mif", "dem.asc"}).printed("ERROR - No lines found in zero.mif"));
}

}  // namespace
}  // namespace vortan::test
