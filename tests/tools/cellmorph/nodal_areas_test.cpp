#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

class CellmorphNodalAreas : public LayerOperations {
 protected:
  // `lowest` is the last of twelve fields, the name of the table the first.
  void writeRegion(const std::string& vertices, const std::string& lowest,
                   const std::string& layer = "nodes",
                   const std::string& table = "tables/n 1.csv") {
    std::vector<std::string> columns{"Table Char(50)"};
    for (int i = 2; i < 10; ++i) columns.push_back("Text" + std::to_string(i) + " Char(20)");
    columns.insert(columns.end(), {"A Float", "B Float", "Skew Float"});
    writeMapInfoLayer(folder, layer, columns,
                      {{region(vertices), "\"" + table + "\",,,,,,,,,0,0," + lowest}});
  }
};

TEST_F(CellmorphNodalAreas, CountCellsBelowEachHeight) {
  folder.write("dem.asc", asciiGrid({"9 9 9 9 9 9", "9 10.35 10.1 10 9 9", "9 10.05 10 -999 9 9",
                                     "9 9 9 9 9 9", "9 9 9 9 9 9", "9 9 9 9 9 9"}));
  writeRegion("115 235, 145 235, 145 255, 115 255", "0.0005");
  ASSERT_EQ(run({"-na", "nodes.mif", "dem.asc"}).status, 0);
  EXPECT_EQ(folder.read("tables/n 1.csv"),
            "\"Height\",\"Area\"\n"
            "  10.001,             200.000\n"
            "  10.100,             400.000\n"
            "  10.200,             400.000\n"
            "  10.300,             400.000\n"
            "  10.400,             500.000\n");

  writeRegion("110 230, 140 230, 140 250, 110 250", "9.7");  // along the sides of the same cells
  ASSERT_EQ(run({"-na", "nodes.mif", "dem.asc"}).status, 0);
  const std::string table = folder.read("tables/n 1.csv");
  EXPECT_EQ(table.find("   9.701,             100.000\n   9.800,             100.000\n"), 16U);
}

TEST_F(CellmorphNodalAreas, StepsGrowWithTheHeight) {
  folder.write("dem.asc", asciiGrid({"0.05 0.05 0.05 0.05", "0.05 0.05 45 0.05",
                                     "0.05 0.05 0.05 0.05", "0.05 0.05 0.05 0.05"}));
  writeRegion("115 215, 135 215, 135 235, 115 235", "0");
  ASSERT_EQ(run({"-na", "nodes.mif", "dem.asc"}).status, 0);
  std::istringstream table(folder.read("tables/n 1.csv"));
  std::string heights;
  for (std::string line; std::getline(table, line);)
    heights += line.substr(0, line.find(',')).substr(line.find_first_not_of(' ')) + " ";
  EXPECT_EQ(heights,
            "\"Height\" 0.051 0.100 0.200 0.300 0.400 0.500 0.600 0.700 0.800 0.900 1.000 1.100 "
            "1.200 1.300 1.400 1.500 1.600 1.700 1.800 1.900 2.000 2.250 2.500 2.750 3.000 3.250 "
            "3.500 3.750 4.000 4.250 4.500 4.750 5.000 5.250 5.500 5.750 6.000 6.250 6.500 6.750 "
            "7.000 7.500 8.000 8.500 9.000 9.500 10.000 10.500 11.000 11.500 12.000 12.500 13.000 "
            "13.500 14.000 14.500 15.000 15.500 16.000 16.500 17.000 18.000 19.000 20.000 21.000 "
            "22.000 23.000 24.000 25.000 26.000 27.000 28.000 29.000 30.000 31.000 32.000 33.000 "
            "34.000 35.000 36.000 37.000 47.000 ");
}

TEST_F(CellmorphNodalAreas, CountElevationsThatEqualAHeight) {
  folder.write("dem.asc", asciiGrid({"5 5 5 5 5 5", "5 5.8 5.7 5.6 5.5 5", "5 5.1 5.2 5.3 5.4 5",
                                     "5 5 5 5 5 5", "5 5 5 5 5 5"}));
  writeRegion("110 220, 150 220, 150 240, 110 240", "0");
  ASSERT_EQ(run({"-na", "nodes.mif", "dem.asc"}).status, 0);
  std::istringstream table(folder.read("tables/n 1.csv"));
  std::string areas;
  for (std::string line; std::getline(table, line);)
    areas += line.substr(line.find_last_of(", ") + 1) + " ";
  EXPECT_EQ(areas,
            "\"Area\" 100.000 200.000 300.000 400.000 500.000 600.000 700.000 800.000 800.000 ");
}

// The model goes upwards from the layer's folder, and finds files in any letter case.
TEST_F(CellmorphNodalAreas, LieWhereTheModelLooksForThem) {
  writeRegion("115 215, 135 215, 135 235, 115 235", "0", "gis/nodes", R"(..\na\N1.csv)");
  const struct {
    std::string older, contents, written;
  } cases[] = {{"na/other.csv", "", "na/N1.csv"},
               {"NA/n1.csv", "Height,Area\n1,2\n", "NA/n1.csv"},
               {"na/N1.csv", "Height,Width\n1,2\n", "na/N1_2.csv"}};
  for (const auto& [older, contents, written] : cases) {
    std::filesystem::remove_all(folder.path("na"));
    folder.write(older, contents);
    ASSERT_EQ(run({"-na", "gis/nodes.mif", "dem.asc"}).status, 0);
    EXPECT_NE(folder.read(written).find("\n  11.001, "), std::string::npos) << written;
    EXPECT_EQ(folder.read(older) == contents, older != written) << older;
  }
}

TEST_F(CellmorphNodalAreas, RefuseWhatGivesNoTable) {
  const struct {
    const char *vertices, *lowest, *message;
  } cases[] = {{"105 215, 135 215, 135 235", "0", "ERROR - Region is outside of DEM."},
               {"125 215, 135 215, 135 225, 125 225", "0",
                "ERROR - Maximum value less or equal to minimum value."},
               {"115 215, 135 215, 135 235, 115 235", "-9999",
                "DEM value above maximum.\n        Region: tables/n 1.csv."}};
  for (const auto& c : cases) {
    writeRegion(c.vertices, c.lowest);
    const ProgramResult result = run({"-na", "nodes.mif", "dem.asc"});
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(result.printed(c.message)) << result.output;
  }
  EXPECT_FALSE(folder.has("tables"));
  writeMapInfoLayer(folder, "nodes", {"Table Char(50)"},
                    {{region("115 215, 135 215, 135 235"), "\"n.csv\""}});
  EXPECT_TRUE(run({"-na", "nodes.mif", "dem.asc"})
                  .printed("nodes.mif has 1 columns, and column 12 is needed."));
}

}  // namespace
}  // namespace vortan::test
