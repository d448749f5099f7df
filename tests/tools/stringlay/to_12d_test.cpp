// Runs that write 12d strings.
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <regex>

#include "common/files/session.h"
#include "support/layers.h"
#include "support/program.h"
#include "tools/stringlay/breakline_points.h"
#include "tools/stringlay/conversions.h"

namespace vortan::test {
namespace {

using Lines = std::vector<std::string>;

const Lines roadColumns = {"Name Char(20)"};

TEST(Stringlay, TurnsLinesInto2dStrings) {
  const TemporaryFolder folder;
  std::string longLine = "Pline 1001";
  for (int i = 0; i < 1001; ++i) longLine += "\n" + std::to_string(i) + " 0";
  writeMapInfoLayer(
      folder, "roads", roadColumns,
      {{"Pline Multiple 2\n2\n1 2\n3.123456 4\n3\n5 6\n7 8\n9 9", "\"King \"\"K\"\" St\""},
       {"Point 1 1", "\"lamp\""},
       {longLine, "\"\""}});
  const ProgramResult run = runIn(folder, "stringlay", {"-model", "Süd A/B", "/B", "roads.mif"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(
      run.printed("Disaggregating combined polyline into 2 polylines...\n"
                  "Polyline 1 with 2 nodes..."));
  EXPECT_TRUE(run.printed("\nCHECK - Passed over: 1 POINT\n")) << run.output;
  const std::string text = folder.read("roads.12da");
  EXPECT_TRUE(text.starts_with(R"(null -999
model "S d A B"

string 2d {
  name      "King \"K\" St"
  chainage  0
  breakline line
  colour    red
  style     1

  data {
             1.00000         2.00000
             3.12346         4.00000
  }
}

string 2d {
  name      "King \"K\" St"
)")) << text.substr(0, 1000);
  EXPECT_NE(text.find("  name      \"\"\n"), text.npos);
  EXPECT_NE(text.find("\n          1000.00000         0.00000\n"), text.npos);

  ASSERT_EQ(session(folder, [] { stringlay::convert_mif_to_12da("roads.mif"); }).status, 0);
  EXPECT_EQ(folder.read("roads.12da"),
            "null -999\nmodel \"from roads mif\"" + text.substr(text.find("\n\n")));

  ASSERT_EQ(runIn(folder, "stringlay", {"roads.mif", "-model"}).status, 0);
  EXPECT_TRUE(folder.read("roads.12da").starts_with("null -999\nmodel \"X\"\n"));
}

TEST(Stringlay, DrawsResultsAsArrows) {
  const TemporaryFolder folder;
  writeMapInfoLayer(
      folder, "v", {"V Float", "Wave_Angle Float"},
      {{"Point 1.5 2", "0.75,270"}, {"Point 9 9", "-99999,0"}, {"Point 3 4", "1.25,-15.5"}});
  ASSERT_EQ(runIn(folder, "stringlay", {"-results", "-out", "arrows", "v.mif"}).status, 0);
  EXPECT_EQ(folder.read("arrows.12da"), R"(null -999
model "X"

string super {
  // xy location of symbol
  data_3d {
                  1.5000               2.0000     0.7500
                  3.0000               4.0000     1.2500
  }
  symbol_data{
    properties {
      style     "ARROW 30 BEARING"
      colour    red
      size        0.7500
      rotation 270.00
      offset    0
      raise     0
    }
    properties {
      style     "ARROW 30 BEARING"
      colour    red
      size        1.2500
      rotation -15.50
      offset    0
      raise     0
    }
  }
}

)");
  ASSERT_EQ(runIn(folder, "stringlay", {"-mif", "arrows.12da"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("arrows.mif"))[2], "1.25|0|0||super|POINT (3 4)");

  writeMapInfoLayer(folder, "v", {"V Float"}, {{"Point 1 2", "0.5"}, {"Point 3 4", ""}});
  const ProgramResult run = runIn(folder, "stringlay", {"-results", "v.mif"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed(
      "ERROR - Reading data\n        Column 1 of object 2 of v.mif must hold a number.\n"))
      << run.output;
}

TEST(Stringlay, ShowsResultsInDegreesToTheMillimetre) {
  const std::pair<std::string, std::string> cases[] = {
      {"", "153.1235 "},
      {R"(PROJCS["a",GEOGCS["b",UNIT["Degree",0.0174]],UNIT["Meter",1]])", "153.1235 "},
      {R"(GEOGCS["b",UNIT["Degree",0.0174]])", "153.123456789 "},
      {R"(GEODCRS["b",CS[ellipsoidal,2]])", "153.123456789 "},
      {"Projection GEOGRAPHIC\nUnits DD", "153.123456789 "}};
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "v", {"V Float"}, {{"Point 153.123456789 -27", "1"}});
  convertLayer(folder.path("v.mif"), folder.path("v.shp"));
  for (const auto& [projection, x] : cases) {
    std::filesystem::remove(folder.path("v.prj"));
    if (!projection.empty()) folder.write("v.prj", projection);
    ASSERT_EQ(runIn(folder, "stringlay", {"-results", "v.shp"}).status, 0);
    EXPECT_NE(folder.read("v.12da").find(" " + x), std::string::npos) << projection;
  }
  // The distance between points tells where the projection is missing.
  writeMapInfoLayer(folder, "v", {"V Float"},
                    {{"Point 153.00001 -27", "1"}, {"Point 153.00002 -27", "2"}});
  ASSERT_EQ(runIn(folder, "stringlay", {"-results", "v.mif"}).status, 0);
  EXPECT_NE(folder.read("v.12da").find(" 153.000010000 "), std::string::npos)
      << folder.read("v.12da");
}

TEST(Stringlay, RefusesLayersWithoutLines) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"Z Float"}, {{"Line 0 0 1 1", "2"}});
  const Lines runs[] = {{"a.mif"}, {"-zln", "a.mif"}};
  for (const Lines& arguments : runs) ASSERT_EQ(runIn(folder, "stringlay", arguments).status, 0);
  const std::string strings = folder.read("a.12da");
  const Lines names = folder.names();
  writeMapInfoLayer(folder, "a", {"Z Float"}, {{"Point 1 1", "2"}});
  for (const Lines& arguments : runs) {
    const ProgramResult run = runIn(folder, "stringlay", arguments);
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.printed("\nERROR - No lines found in a.mif\n")) << run.output;
    EXPECT_EQ(folder.read("a.12da"), strings);
    EXPECT_EQ(folder.names(), names);
  }
}

// The last column of all vertices.
std::string heightsIn(const std::string& text) {
  std::string heights;
  for (std::size_t line = text.find("data {"); line < text.npos; line = text.find('\n', line + 1))
    if (text.substr(line + 1, 4) == "    ") {
      const std::size_t end = text.find('\n', line + 1);
      heights += std::to_string(std::stod(text.substr(end - 12, 12))).substr(0, 7) + " ";
    }
  return heights;
}

TEST(Stringlay, InterpolatesHeightsOfBreaklines) {
  const struct {
    Lines points;  // "x y" and height
    std::string line, heights;
    std::size_t dangles = 0, unsnapped = 0, missing = 0;
  } cases[] = {
      {{"0 0", "10", "0 40", "30"}, "0 0\n0 10\n0 30\n0 40", "10.0000 15.0000 25.0000 30.0000 "},
      {{"0 10", "10", "0 30", "20"},
       "0 0\n0 10\n0 20\n0 30\n0 40",
       "10.0000 10.0000 15.0000 20.0000 20.0000 ",
       1},
      {{"0 99", "10"}, "0 0\n0 10", "7.50000 7.50000 ", 0, 1},
      {{"0 0", "10", "0 0", "20", "9 9", "30"},
       "0 0\n0 0\n0 0\n9 9",
       "10.0000 10.0000 10.0000 30.0000 ",
       0,
       1},
      {{"0 0", "10", "0 0", "10", "9 9", "30"}, "0 0\n9 9", "10.0000 30.0000 ", 0, 0},
      {{"0 0", "7", "0 5", "99999", "0 9", "-9999"},
       "0 0\n0 5\n0 9",
       "7.00000 7.00000 7.00000 ",
       1,
       0,
       2},
      {{"0.0009 0.0009", "10", "0.0011 10", "20"}, "0 0\n0 10", "10.0000 10.0000 ", 1, 1},
      // A vertex was drawn twice.
      {{"0 0", "1", "10.0004 0", "8", "20 0", "9"},
       "0 0\n10 0\n10.001 0\n20 0",
       "1.00000 8.00000 8.00000 9.00000 "},
  };
  for (const auto& each : cases) {
    const TemporaryFolder folder;
    std::vector<Feature> features;
    for (std::size_t i = 0; i < each.points.size(); i += 2)
      features.push_back({"Point " + each.points[i], each.points[i + 1]});
    const auto vertices = std::to_string(std::ranges::count(each.line, '\n') + 1);
    const Feature line = {"Pline " + vertices + "\n" + each.line, "7.5"};
    writeMapInfoLayer(folder, "points", {"Z Float"}, features);
    writeMapInfoLayer(folder, "lines", {"Z Float"}, {line});
    features.push_back(line);
    writeMapInfoLayer(folder, "both", {"Z Float"}, features);

    const ProgramResult run = runIn(folder, "stringlay", {"-b", "-zln", "points.mif", "lines.mif"});
    ASSERT_EQ(run.status, 0) << run.output;
    EXPECT_EQ(heightsIn(folder.read("lines.12da")), each.heights) << run.output;
    EXPECT_EQ(featuresOf(folder.path("lines_dangles.mif")).size(), each.dangles) << each.line;
    EXPECT_EQ(featuresOf(folder.path("points_unsnapped_points.mif")).size(), each.unsnapped);
    EXPECT_EQ(run.printed("WARNING - Found dangling polylines.\n          See lines_dangles.mif\n"),
              each.dangles > 0);
    EXPECT_EQ(run.printed("\nWARNING - Points without a height are left out: 2\n"),
              each.missing == 2);
    ASSERT_EQ(runIn(folder, "stringlay", {"-zln", "both.mif"}).status, 0);
    EXPECT_EQ(folder.read("both.12da"), folder.read("lines.12da"));
    for (const char* layer : {"lines_dangles.mif", "points_unsnapped_points.mif"})
      EXPECT_FALSE(std::regex_search(folder.read(layer), std::regex("Pen|Symbol"))) << layer;

    ASSERT_EQ(session(folder, [] { stringlay::tdrdmifblf("points.mif", "lines.mif"); }).status, 0);
    EXPECT_EQ(heightsIn(folder.read("lines.12da")), each.heights);
    EXPECT_EQ(folder.read("lines_dangles.mif").find(" Pen (") != std::string::npos,
              each.dangles > 0);
  }
}

TEST(Stringlay, TellsWhatItTakesForHeights) {
  const TemporaryFolder folder;
  writeMapInfoLayer(
      folder, "a", {"id Integer", "Z Float"},
      {{"Line 0 0 1 1", "1,7"}, {region("0 0, 1 0, 1 1"), "2,8"}, {"Point 0 0", "3,9"}});
  const ProgramResult run = runIn(folder, "stringlay", {"-zln", "a.mif"});
  EXPECT_EQ(heightsIn(folder.read("a.12da")), "3.00000 3.00000 ") << run.output;
  EXPECT_TRUE(
      run.printed("\nCHECK - Heights are read from the first column, id, and not from Z.\n"));
  EXPECT_TRUE(run.printed("\nCHECK - Passed over: 1 REGION\n")) << run.output;
}

TEST(Stringlay, BringsBackPlacesAndHeights) {
  const TemporaryFolder folder;
  const std::string text = R"(null -999
model "X"

string 3d {
  name      "00000001"
  chainage  0
  breakline line
  colour    red
  style     1

  data {
        500000.12345   6200000.54321   1234.5678
        500010.00001   6200000.00000    -12.3000
  }
}

string 3d {
  name      "00000002"
  chainage  0
  breakline line
  colour    red
  style     1

  data {
             1.00000         2.00000   -999.0000
             3.00000         4.00000   -999.0000
  }
}

)";
  folder.write("Header.prj", "PROJCS[\"plane\"]");
  folder.write("a.12da", text);
  ASSERT_EQ(runIn(folder, "stringlay", {"-shp", "a.12da"}).status, 0);
  const ProgramResult run = runIn(folder, "stringlay", {"-zln", "a_P.shp", "a_L.shp"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(folder.read("a_L.12da"), text);
  EXPECT_EQ(folder.read("a_L_dangles_L.prj"), "PROJCS[\"plane\"]\n");

  for (const char* prj : {"a_L.prj", "a_L_dangles_L.prj"})
    std::filesystem::remove(folder.path(prj));
  const ProgramResult plain = runIn(folder, "stringlay", {"-zln", "a_P.shp", "a_L.shp"});
  ASSERT_EQ(plain.status, 0) << plain.output;
  EXPECT_TRUE(
      plain.printed("\nWARNING - a_L.shp has no projection. The layers to check have none.\n"));
  EXPECT_EQ(folder.read("a_L.12da"), text);
  EXPECT_FALSE(folder.has("a_L_dangles_L.prj"));
}

// A survey stays when a layer that was made of it is converted back, and so does a layer. What
// stringlay has written is replaced.
TEST(Stringlay, KeepsFilesOfOtherPrograms) {
  const std::string survey =
      "model \"Mill\"\nstring 3d {\n name \"kerb\"\n data {\n1 2 3\n4 5 6\n}\n}\n";
  const TemporaryFolder folder;
  folder.write("a.12da", survey);
  writeMapInfoLayer(folder, "b", roadColumns, {{"Line 0 0 1 1", "\"road\""}});
  const std::string layer = folder.read("b.mif");
  const Lines runs[] = {{"-mif", "a.12da"}, {"-zln", "a.mif"}, {"b.mif"}, {"-mif", "b.12da"}};
  const auto runAll = [&] {
    for (const Lines& arguments : runs)
      EXPECT_EQ(runIn(folder, "stringlay", arguments).status, 0) << arguments.back();
  };
  runAll();
  EXPECT_EQ(folder.read("a.12da"), survey);
  EXPECT_EQ(heightsIn(folder.read("a_2.12da")), "3.00000 6.00000 ");
  EXPECT_EQ(folder.read("b.mif"), layer);
  const Lines names = folder.names();
  EXPECT_TRUE(folder.has("b_2.mif"));
  for (const char* own : {"a_2.12da", "b.12da"})  // saved by an editor of Windows
    folder.write(own, std::regex_replace(folder.read(own), std::regex("\n"), "\r\n"));
  runAll();
  EXPECT_EQ(folder.names(), names);
  const ProgramResult run = runIn(folder, "stringlay", {"-zln", "a.mif"});
  EXPECT_TRUE(run.printed(
      "\n          Writing \"a_2.12da\" in its place, over an older file of that name.\n"))
      << run.output;
}

// Against a search through all points. They lie on a fine raster around a few places, so that many
// are as near to a vertex as they may be.
TEST(Stringlay, FindsThePointsOfVertices) {
  std::mt19937 random(3);
  const auto upTo = [&](int most) { return std::uniform_int_distribution(0, most)(random); };
  const auto place = [&] {
    return Point{upTo(1) * 500000.0 + upTo(100) * 0.00025, upTo(1) * -0.01 + upTo(100) * 0.00025};
  };
  std::vector<stringlay::BreaklinePoint> all;
  for (int i = 0; i < 3000; ++i) all.push_back({place(), static_cast<double>(i)});
  stringlay::BreaklinePoints points(all);
  int found = 0;
  for (int i = 0; i < 3000; ++i) {
    const Point vertex = place();
    constexpr double reach = 0.001F;
    double expected = -1, nearest = reach * 2;
    for (const stringlay::BreaklinePoint& point : all) {
      const double dx = std::abs(point.place.x - vertex.x), dy = std::abs(point.place.y - vertex.y);
      if (dx >= reach || dy >= reach || std::hypot(dx, dy) >= nearest) continue;
      nearest = std::hypot(dx, dy);
      expected = point.z;
    }
    double z = -1;
    ASSERT_EQ(points.d12MatchPoint(vertex, reach, z), expected >= 0);
    ASSERT_EQ(z, expected);
    found += expected >= 0;
  }
  EXPECT_GT(found, 1000);
}

}  // namespace
}  // namespace vortan::test
