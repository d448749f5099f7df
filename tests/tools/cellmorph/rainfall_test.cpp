#include <gtest/gtest.h>
#include <netcdf.h>

#include <map>

#include "common/netcdf/file.h"
#include "support/grids.h"
#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

const std::vector<std::string> columns{"Name Char(20)", "F1 Float", "F2 Float"};

// Three cells by two of 10 m, the lower left centre at (5, 5). Gauges stand on three centres.
class CellmorphRainfall : public testing::Test {
 protected:
  CellmorphRainfall() {
    folder.write("a.csv", "Hour,mm\n0.5,4\n1,8\n\n");
    folder.write("b.csv", "0.5,16\n1.0005,0\n");  // without a heading
    writeMapInfoLayer(folder, "gauges", columns,
                      {{"Point 5 5", "\"A\",1,0"},
                       {"Point 25 5", "\"b\",1,1"},
                       {"Point 5 15", "\"a\",2,0.5"},
                       {"Line 0 0 1 1", "\"\",1,1"}});
  }
  ProgramResult runFile(const std::string& lines, std::vector<std::string> options = {}) {
    folder.write("rain.txt",
                 "RF GRID Cell Size == 10\nRF GRID Size (X,Y) == 30, 20\nRF Grid Origin == 0, 0\n"
                 "Read GIS RF Points == gauges.mif\n"
                 "Rainfall Hyetograph A == a.csv\nRainfall Hyetograph B == b.csv\n" +
                     lines);
    options.insert(options.end(), {"-b", "-rf", "rain.txt"});
    return runIn(folder, "cellmorph", options);
  }
  std::string step(const std::string& time) {
    return rowsOf(folder.path("rain_t" + time + ".asc"));
  }
  std::string total() { return rowsOf(folder.path("rain_total.asc")); }
  const TemporaryFolder folder;
};

TEST_F(CellmorphRainfall, ChangesEvenlyAcrossTriangles) {
  writeMapInfoLayer(folder, "mesh", columns, {{region("5 5, 25 5, 5 15.0005"), "\"\",1,1"}});
  const ProgramResult result =
      runFile("RF Interpolation Method == TIN\nRead GIS RF Triangle == mesh.mif\n");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(step("0.5"), "4 - -|4 10 16");
  EXPECT_EQ(step("1."), "8 - -|8 4 0");
  EXPECT_EQ(total(), "12 0 0|12 14 16");
  EXPECT_EQ(rowsOf(folder.path("rf_giit.asc")), "1 - -|1 1 1");
  EXPECT_TRUE(folder.has("rain_index.csv"));
}

// The gauges stand on a line, but for the decimals of their file.
TEST_F(CellmorphRainfall, HasNoValuesBeyondThoseOfItsGauges) {
  const std::string a = "-337.28936 -109.09645", b = "-499.41565 -163.13855",
                    c = "134.54892 48.18297";
  writeMapInfoLayer(
      folder, "gauges", columns,
      {{"Point " + a, "\"A\",1,1"}, {"Point " + b, "\"B\",1,1"}, {"Point " + c, "\"A\",1,1"}});
  writeMapInfoLayer(folder, "mesh", columns, {{region(a + ", " + b + ", " + c), "\"\",1,1"}});
  ASSERT_EQ(runFile("RF Interpolation Method == TIN\nRead GIS RF Triangle == mesh.mif\n").status,
            0);
  for (const float rain : cellsOf(folder.path("rain_t0.5.asc")))
    EXPECT_TRUE(rain == GridFile::empty || (rain > 3.9 && rain < 16.1)) << rain;
}

TEST_F(CellmorphRainfall, BelongsToPolygons) {
  writeMapInfoLayer(folder, "areas", columns,
                    {{region("0 0, 20 0, 20 20, 0 20"), "\"B\",0.5,0.5"},
                     {region("10 0, 30 0, 30 10, 10 10"), "\"\",1,1"}});
  const ProgramResult result =
      runFile("RF Interpolation Method == Poly\nRead GIS RF Polygon == areas.mif\n");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(result.printed("\nWARNING - Overlapping rainfall areas.\n"));
  EXPECT_EQ(step("0.5"), "4 4 -|4 16 16");
  EXPECT_EQ(total(), "4 4 0|4 16 16");
  EXPECT_EQ(rowsOf(folder.path("rf_index.asc")), "2 2 -|2 2 2");
  EXPECT_EQ(rowsOf(folder.path("rf_fac.asc")), "0.25 0.25 -|0.25 1 1");

  convertLayer(folder.path("areas.mif"), folder.path("study.gpkg"));
  ASSERT_EQ(runFile("RF Interpolation Method == Poly\nSpatial Database == study.gpkg\n"
                    "Read GIS RF Polygon == areas\nSpatial Database == off\n")
                .status,
            0);
  EXPECT_EQ(total(), "4 4 0|4 16 16");
}

TEST_F(CellmorphRainfall, FollowsNearGauges) {
  const struct {
    std::string options, expected;
  } cases[] = {
      // Weights in the middle below: 1/100, 1/100 and 1/200, of 4, 16 and 4 mm.
      {"", "4 7 12.276|4 8.8 16"},
      {"IDW Exponent == 0", "8 8 8|8 8 8"},
      {"IDW Exponent == 90", "4 4 16|4 4 16"},
      {"IDW Max Points == 1", "4 4 16|4 4 16"},
      {"IDW Max Distance == 9", "4 - -|4 - 16"},
      {"IDW Max Distance == 10\nIDW Max Points == 2", "4 4 16|4 10 16"},
  };
  for (const auto& [options, expected] : cases) {
    ASSERT_EQ(runFile("RF Interpolation Method == IDW\n" + options).status, 0);
    EXPECT_EQ(step("0.5"), expected) << options;
  }
  EXPECT_EQ(total(), "12 12 16|12 14 16");
}

TEST_F(CellmorphRainfall, AddsUpOverManySteps) {
  std::string drizzle = "Hour,mm\n";
  for (int step = 0; step < 1000; ++step) drizzle += std::to_string(step) + ",0.1\n";
  for (const char* name : {"a.csv", "b.csv"}) folder.write(name, drizzle);
  ASSERT_EQ(
      runFile("RF Interpolation Method == IDW\nMaximum Points in Hyetograph == 1000\n", {"-nc"})
          .status,
      0);
  EXPECT_EQ(rowsOf("NETCDF:" + folder.path("rain.nc") + ":total_rainfall_depth"),
            "100 100 100|100 100 100");
}

TEST_F(CellmorphRainfall, IsMissedWhereTheGridLiesElsewhere) {
  const ProgramResult result =
      runFile("RF Interpolation Method == IDW\nIDW Max Distance == 9\nRF Grid Origin == 900, 0\n");
  EXPECT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("WARNING - No cell has any rain.")) << result.output;
}

TEST_F(CellmorphRainfall, TakesTheProjectionOfItsGauges) {
  std::string layer = folder.read("gauges.mif");
  const std::size_t system = layer.find("NonEarth");
  layer.replace(system, layer.find('\n', system) - system,
                R"(Earth Projection 8, 116, "m", 147, 0, 0.9996, 500000, 10000000)");
  folder.write("gauges.mif", layer);
  ASSERT_EQ(runFile("RF Interpolation Method == IDW\n").status, 0);
  EXPECT_NE(folder.read("rain_total.prj").find("\"Central_Meridian\",147"), std::string::npos);
}

TEST_F(CellmorphRainfall, NamesStepsAfterTheirTimes) {
  folder.write("a.csv", "Hour,mm\n2,4\n1000,8\n1000.25,1\n");
  folder.write("b.csv", folder.read("a.csv"));
  const std::string idw = "RF Interpolation Method == IDW\n";
  ASSERT_EQ(runFile(idw).status, 0);
  for (const char* time : {"2.0", "1000.0", "1000.2"})
    EXPECT_TRUE(folder.has(std::string("rain_t") + time + ".asc")) << time;

  ASSERT_EQ(runFile(idw + "RF Grid Format == flt\n").status, 0);
  EXPECT_TRUE(folder.has("rain_t1000.2.flt") && folder.has("rain_total.hdr"));
  ASSERT_EQ(runFile(idw + "RF Grid Format == flt\n", {"-tif", "-out", "storm"}).status, 0);
  EXPECT_TRUE(folder.has("storm_t1000.2.tif") && folder.has("storm_total.tif"));
}

TEST_F(CellmorphRainfall, FillsOneNetcdfFile) {
  const std::string lines =
      "RF Interpolation Method == IDW\nIDW Max Distance == 9\nRF Grid Format == NC\n";
  folder.write("site.prj", "GEOGCS[\"WGS 84\"]");
  ASSERT_EQ(runFile(lines, {"-a_srs", "site.prj"}).status, 0);
  EXPECT_EQ(folder.names().size(), 8U);  // that file, the empty index and what was there before
  NetcdfFile file = NetcdfFile::open(folder.path("rain.nc"));
  EXPECT_EQ(file.text(NC_GLOBAL, "title"), "Gridded Rainfall");
  std::map<std::string, std::vector<float>> values;
  const auto variables = file.variables();
  for (int id = 0; id < std::ssize(variables); ++id) {
    std::vector<float>& numbers = values[variables[static_cast<std::size_t>(id)].name];
    numbers.resize(12);
    ncCall("get", nc_get_var_float, file, id, numbers.data());
  }
  file.close();
  EXPECT_TRUE(values.contains("crs"));
  EXPECT_EQ(values["time"][1], 1);
  EXPECT_EQ(values["y"][1], 15);
  EXPECT_EQ(values["rainfall_depth"],
            (std::vector<float>{4, -999, 16, 4, -999, -999, 8, -999, 0, 8, -999, -999}));
  EXPECT_EQ(values["total_rainfall_depth"],
            (std::vector<float>{12, 0, 16, 12, 0, 0, 0, 0, 0, 0, 0, 0}));

  ASSERT_EQ(runFile(lines, {"-asc"}).status, 0);
  EXPECT_EQ(total(), "12 0 0|12 0 16");
}

TEST_F(CellmorphRainfall, SaysWhatIsWrongInTheFile) {
  folder.write("late.csv", "Hour,mm\n0.5,16\n1.002,0\n");
  folder.write("long.csv", "Hour,mm\n0.5,16\n1,0\n1.5,0\n");
  writeMapInfoLayer(folder, "areas", columns, {{region("6 0, 20 0, 20 20, 6 20"), "\"\",1,1"}});
  writeMapInfoLayer(folder, "mesh", columns, {{region("5 5, 25 5, 5 15.002"), "\"\",1,1"}});
  writeMapInfoLayer(folder, "squares", columns, {{region("5 5, 25 5, 25 15, 5 15"), "\"\",1,1"}});
  writeMapInfoLayer(folder, "others", columns, {{"Point 1 1", "\"C\",1,1"}});
  const std::string idw = "RF Interpolation Method == IDW\n";
  const std::string poly = "RF Interpolation Method == POLY\nRead GIS RF Polygon == ";
  const std::string tin = "RF Interpolation Method == TIN\nRead GIS RF Triangle == ";
  const struct {
    std::string lines, message;
  } cases[] = {
      {"", "ERROR - Rainfall Interpolation method not specified."},
      {"RF Interpolation Method == spline", "\n    Found: spline\n"},
      {"RF Grid Cell Size == 0", "ERROR - Invalud RF GRID CELL SIZE Option: 0"},
      {"RF Grid Size == 1, 1", "ERROR - Unregonised RF GRID SIZE Option."},
      {"RF Grid Format == png", "ERROR - Unregonised RF GRID Format Option."},
      {"RF Grid Origin == 1", "rainfall control file: RF Grid Origin == 1\n"},
      {"RF Grid Origin == 1,5 2,5", "rainfall control file: RF Grid Origin == 1,5 2,5\n"},
      {"RF Grid Cell Size == 2,5", "rainfall control file: RF Grid Cell Size == 2,5\n"},
      {"Rain == 1", "ERROR - Unregonised Rainfall control file command: Rain == 1\n"},
      {"Maximum Points in Hyetograph == 1", "ERROR - Number of data points in hyetogprah exceeds"},
      {idw + "RF Grid Size (N,M) == 1, 1", "ERROR - Both \"Grid Size (X,Y) == \""},
      {idw + "Rainfall Hyetograph C == late.csv",
       "Names: A and C\n    Times for timestep 2 are 1. and 1.002\n"},
      {idw + "Rainfall Hyetograph C == long.csv", "do not match. Names: A and C\n"},
      {idw + "Read GIS RF Points == others.mif",
       "ERROR - Could not find rainfall hyetogpraph with name: C\n"},
      {"RF Interpolation Method == POLY", "ERROR - No rainfall points or polygons found."},
      {poly + "areas.mif", "ERROR - No rainfall points inside region."},
      {"RF Interpolation Method == TIN", "ERROR - No rainfall triangles found."},
      {tin + "mesh.mif", "ERROR - No point found snapped to triangle vertex"},
      {tin + "squares.mif", "ERROR - Polygon object is not a triangle."},
  };
  for (const auto& [lines, message] : cases) {
    const ProgramResult result = runFile(lines);
    EXPECT_EQ(result.status, 1) << message;
    EXPECT_TRUE(result.printed(message)) << message << result.output;
  }
  folder.write("rain.txt", "RF GRID Size (N,M) == 2, 3\nRainfall Hyetograph A == a.csv\n" + idw);
  EXPECT_TRUE(runIn(folder, "cellmorph", {"-rf", "rain.txt"})
                  .printed("ERROR - Rainfall grid dimensions are invalid."));
  folder.write("rain.txt", "RF GRID Cell Size == 9\n" + folder.read("rain.txt"));
  EXPECT_TRUE(runIn(folder, "cellmorph", {"-rf", "rain.txt"})
                  .printed("ERROR - Rainfall grid origin not specified."));
  EXPECT_FALSE(folder.has("rain_total.asc") || folder.has("rain_index.csv"));
}

}  // namespace
}  // namespace vortan::test
