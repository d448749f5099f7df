/*
 * Checks how cellmorph compares observed values at points with a grid (-cp). The points carry the
 * observed value first and a label second; a third number can give the modelled value. Each run
 * leaves a result layer and a CSV summary, and where a value was searched also connectors from
 * cell to point. The tests read these back as text, so they fix the order of the features, the
 * decimals and the names of the outputs as well.
 */
#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

class CellmorphCalibration : public LayerOperations {
 protected:
  // With `withModelled` each record needs a third value, which may be empty but keeps its comma.
  void writePoints(const std::vector<Feature>& points, bool withModelled = false) {
    std::vector<std::string> columns{"Obs Float", "Label Char(30)"};
    if (withModelled) columns.push_back("Level Float");
    writeMapInfoLayer(folder, "points", columns, points);
  }
};

TEST_F(CellmorphCalibration, ComparesPointsWithTheNearestCells) {
  // The first point lies 2 m and 1 m off node 130 230: the distance is the root of 5, 2.236, and
  // the difference 22 - 20.5 = 1.5. The second is equally far from four nodes and gets the one at
  // 110 210. Points above the last row with data still take their value from 160 250. The point
  // outside the grid gets 99999 in all three columns.
  writePoints({{"Point 128 231", "20.5,\"gauge, north\""},
               {"Point 115 215", "0,\"four alike\""},
               {"Point 101 201", "1,\"corner\""},
               {"Point 159 259", "1,\"no data\""},
               {"Point 160 260", "1,\"edge\""},
               {"Point 99 201", "1,\"outside\""}});
  convertLayer(folder.path("points.mif"), folder.path("shape.shp"));
  convertLayer(folder.path("points.mif"), folder.path("package.gpkg"));
  // All three formats have to give the same features. Shapefiles add the kind of geometry to the
  // name, and the summary of a GeoPackage adds the layer.
  const struct {
    const char *layer, *results, *connectors, *summary;
  } cases[] = {
      {"points.mif", "points_Res.mif", "points_Cn.mif", "points.csv"},
      {"shape.shp", "shape_Res_P.shp", "shape_Cn_L.shp", "shape.csv"},
      {"package.gpkg >> points", "package_Res.gpkg", "package_Cn.gpkg", "package_points.csv"}};
  for (const auto& c : cases) {
    ASSERT_EQ(run({"-cp", c.layer, "-cpsd60", "dem.asc"}).status, 0) << c.layer;
    EXPECT_EQ(fieldsOf(folder.path(c.results)),
              "Obs Real,Label String(30),Modelled Real,Difference Real,Distance Real");
    EXPECT_EQ(
        featuresOf(folder.path(c.results)),
        (Lines{"20.5|gauge, north|22|1.5|2.236|POINT (128 231)",
               "0|four alike|0|0|7.071|POINT (115 215)", "1|corner|0|-1|12.728|POINT (101 201)",
               "1|no data|45|44|9.055|POINT (159 259)", "1|edge|45|44|10|POINT (160 260)",
               "1|outside|99999|99999|99999|POINT (99 201)"}));
    // Five connectors for six points: the one outside has no cell to be joined to.
    EXPECT_EQ(featuresOf(folder.path(c.connectors)),
              (Lines{"2.236|Closest|LINESTRING (130 230,128 231)",
                     "7.071|Closest|LINESTRING (110 210,115 215)",
                     "12.728|Closest|LINESTRING (110 210,101 201)",
                     "9.055|Closest|LINESTRING (160 250,159 259)",
                     "10|Closest|LINESTRING (160 250,160 260)"}));
    // Numbers have three decimals and are filled up to nine characters, which 99999.000 uses up.
    // The quotes keep the comma in "gauge, north" from splitting the label.
    EXPECT_EQ(folder.read(c.summary),
              "\"Label\",\"Observed\",\"Modelled\",\"Difference\",\"Distance\"\n"
              "\"gauge, north\",   20.500,   22.000,    1.500,    2.236\n"
              "\"four alike\",    0.000,    0.000,    0.000,    7.071\n"
              "\"corner\",    1.000,    0.000,   -1.000,   12.728\n"
              "\"no data\",    1.000,   45.000,   44.000,    9.055\n"
              "\"edge\",    1.000,   45.000,   44.000,   10.000\n"
              "\"outside\",    1.000,99999.000,99999.000,99999.000\n");
  }
}

TEST_F(CellmorphCalibration, FindsTheLowestAndHighestValueAround) {
  // Around 130 230 the lowest value is 11 and the highest 33, both 14.142 m away. Node 110 210 has
  // 0 but lies 28.284 m away and isn't taken, so 30 is the width of the area searched and not its
  // radius. Without values the lowest stays at 99999 and the highest at -99999.
  writePoints({{"Multipoint 1\n130 230", "20,\"in\""}, {"Point 99 201", "12345678,\"out\""}});
  ASSERT_EQ(run({"-cp", "points.mif", "-cpmm30", "dem.asc", "-out", "res/cp.csv"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("res/cp.mif")),
            (Lines{"20|in|22|2|0|11|33|POINT (130 230)",
                   "12345678|out|99999|99999|99999|99999|-99999|POINT (99 201)"}));
  EXPECT_EQ(
      featuresOf(folder.path("res/cp_Cn.mif")),
      (Lines{"0|Closest|LINESTRING (130 230,130 230)", "14.142|Min|LINESTRING (120 220,130 230)",
             "14.142|Max|LINESTRING (140 240,130 230)"}));
  // A number of more than nine characters widens its field and loses no digits.
  EXPECT_NE(folder.read("res/cp.csv").find("\"out\",12345678.000,99999.000"), std::string::npos);
}

TEST_F(CellmorphCalibration, KeepsLabelsWholeInOtherFormats) {
  // The first label has three bytes in the layer's character set but four in UTF-8, more than the
  // width of its column. \x64 is the letter d; written plainly it would be read as part of the
  // escape before it. The second column states no width at all.
  const std::pair<std::string, std::string> cases[] = {{"Label Char(3)", "S\xFC\x64"},
                                                       {"Label Char", std::string(150, 'x')}};
  for (const auto& [column, label] : cases) {
    writeMapInfoLayer(folder, "points", {"Obs Float", column},
                      {{"Point 130 230", "1,\"" + label + "\""}});
    ASSERT_EQ(run({"-cp", "points.mif", "-out", "r.shp", "dem.asc"}).status, 0);
    ASSERT_EQ(run({"-cp", "points.mif", "-out", "r.mif", "dem.asc"}).status, 0);
    EXPECT_EQ(featuresOf(folder.path("r_P.shp")), featuresOf(folder.path("r.mif")));
  }
}

TEST_F(CellmorphCalibration, TakesAThirdValueAsTheModelledOne) {
  // A given value is used without a search: 12.5 - 2 = 10.5, with -1 as the distance. 99999 and an
  // empty value both mean that the grid is searched, which gives 22 at distance 0.
  writePoints({{"Point 130 230", "2,\"given\",12.5"},
               {"Point 130 230", "2,\"searched\",99999"},
               {"Point 130 230", "2,\"left out\","}},
              true);
  const ProgramResult result = run({"-cp", "points.mif", "dem.asc"});
  ASSERT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("CHECK - The attribute \"")) << result.output;
  EXPECT_EQ(featuresOf(folder.path("points_Res.mif")),
            (Lines{"2|given|12.5|10.5|-1|POINT (130 230)", "2|searched|22|20|0|POINT (130 230)",
                   "2|left out|22|20|0|POINT (130 230)"}));
}

TEST_F(CellmorphCalibration, TakesNoTextOrDateForTheModelledValue) {
  // The text 20110112 looks like a number and is also a valid date, so only the type of the column
  // can rule it out.
  for (const char* type : {"Char(9)", "Date"}) {
    writeMapInfoLayer(folder, "points",
                      {"Obs Float", "Label Char(30)", std::string("Flood ") + type},
                      {{"Point 130 230", "2,\"gauge\",\"20110112\""}});
    ASSERT_EQ(run({"-cp", "points.mif", "dem.asc"}).status, 0);
    EXPECT_EQ(featuresOf(folder.path("points_Res.mif")), (Lines{"2|gauge|22|20|0|POINT (130 230)"}))
        << type;
  }
}

TEST_F(CellmorphCalibration, SaysWhenAllPointsLieElsewhere) {
  writePoints({{"Point 5000 5000", "1,\"gauge\","}}, true);
  const ProgramResult result = run({"-cp", "points.mif", "dem.asc"});
  // Points off the grid are no failure: the run warns and still ends with 0.
  EXPECT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("WARNING - No point has a value near it.")) << result.output;
}

TEST_F(CellmorphCalibration, LeavesOutWhatWasNotObserved) {
  writePoints({{"Point 130 230", ",\"new gauge\","}}, true);
  for (const char* name : {"shape.shp", "package.gpkg"})
    ASSERT_EQ(run({"-conv-gis", "points.mif", "-out", name}).status, 0);
  convertLayer(folder.path("points.mif"), folder.path("other.shp"));
  // GDAL wrote this projection file beside other.shp. Under the new name it belongs to
  // shape_P.shp, which thereby has the same projection in metres.
  std::filesystem::rename(folder.path("other.prj"), folder.path("shape_P.prj"));
  const struct {
    const char *layer, *results, *summary;
  } cases[] = {{"shape_P.shp", "shape_P_Res_P.shp", "shape_P.csv"},
               {"package.gpkg >> package_P", "package_Res.gpkg", "package_package_P.csv"},
               {"points.mif", nullptr, "points.csv"}};  // whose reader has no missing numbers
  for (const auto& c : cases) {
    const ProgramResult result = run({"-cp", c.layer, "dem.asc"});
    ASSERT_EQ(result.status, 0) << result.output;
    EXPECT_TRUE(result.printed("WARNING - Point without observed value: new gauge"));
    // Without an observed value there is no difference either, and both fields stay empty. The
    // modelled value and the distance are still given.
    EXPECT_EQ(folder.read(c.summary),
              "\"Label\",\"Observed\",\"Modelled\",\"Difference\",\"Distance\"\n"
              "\"new gauge\",,   22.000,,    0.000\n");
    if (c.results == nullptr) continue;
    EXPECT_EQ(featuresOf(folder.path(c.results)), Lines{"|new gauge|22||0|POINT (130 230)"});
  }
}

TEST_F(CellmorphCalibration, ColoursPointsByClassesOfTheDifference) {
  // The differences are 0, 1 and 20. Thresholds are upper limits that belong to their class: 0
  // falls into the first, 1 into the one up to 5, and 20 lies beyond the last and gets no symbol.
  writePoints({{"Point 130 230", "22,\"same\""},
               {"Point 130 230", "21,\"above\""},
               {"Point 130 230", "2,\"beyond\""}});
  // The first line is a heading. Commas and blanks both separate values, equal thresholds are
  // accepted, and the empty line at the end is ignored.
  folder.write("classes.txt",
               "threshold shape colour size\n0,35,255,12\n0 36 0 1\n5,37,65280,14\n\n");
  const std::vector<std::string> arguments{"-cp", "points.mif", "-config", "classes.txt",
                                           "dem.asc"};
  ASSERT_EQ(run(arguments).status, 0);
  const std::string layer = folder.read("points_Res.mif");
  const std::size_t same = layer.find("Symbol (35,255,12)"),
                    above = layer.find("Symbol (37,65280,14)");
  // find returns the largest number when it finds nothing, so this also fails when the first
  // symbol is missing.
  EXPECT_LT(same, above);
  EXPECT_NE(above, std::string::npos);
  EXPECT_EQ(layer.find("Symbol", above + 1), std::string::npos);

  // One class, no text at all, a falling threshold and a line with too few values. points.mif
  // stays as written above.
  const struct {
    const char *classes, *message;
  } cases[] = {{"head\n0,1,1,1\n", "ERROR - Less than two thresholds found."},
               {"", "ERROR - Less than two thresholds found."},
               {"head\n0,1,1,1\n-1,1,1,1\n", "not in increasing order."},
               {"head\n0,1,1,1\n1,1\n", "ERROR - Reading following line in classes file:"}};
  for (const auto& c : cases) {
    folder.write("classes.txt", c.classes);
    const ProgramResult result = run(arguments);
    EXPECT_EQ(result.status, 1) << c.classes;
    EXPECT_TRUE(result.printed(c.message)) << c.classes;
  }
}

TEST_F(CellmorphCalibration, RefusesLayersWithoutObservedValues) {
  // The two columns have changed places, so text stands where the observed value belongs.
  writeMapInfoLayer(folder, "points", {"Label Char(30)", "Obs Float"}, {{"Point 1 1", "\"a\",1"}});
  const ProgramResult result = run({"-cp", "points.mif", "dem.asc"});
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(result.printed("ERROR - 1st GIS attribute is not a float type."));
  EXPECT_TRUE(result.printed("   Attribute 1 type: Char"));
}

}  // namespace
}  // namespace vortan::test
