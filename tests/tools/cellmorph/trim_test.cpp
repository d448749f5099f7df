/*
 * Runs cellmorph with -trim in a temporary folder and checks which cells remain, what the outputs
 * are called and which files are left. A test writes its regions as a MapInfo layer, sometimes
 * converts that to other formats, trims dem.asc or grids of its own, and reads the results back by
 * name. Output names join the region's name and the grid's, so a wrong name shows up as a missing
 * file. Several tests run more than once in one folder and remove outputs in between, as leftovers
 * would hide a failure.
 */
#include <iomanip>
#include <sstream>

#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

constexpr float none = GridFile::empty;

class CellmorphTrim : public LayerOperations {
 protected:
  // The single text column supplies the names that the outputs are expected to carry. A second
  // call in the same test replaces the regions of the first.
  void writeRegions(const std::vector<Feature>& regions) {
    writeMapInfoLayer(folder, "regions", {"Name Char(30)"}, regions);
  }
};

// With cells of 10 from 100, the corners at 120, 130 and 140 lie between 115 and 145, while 110
// and 150 do not. Three columns and, likewise, two rows keep their values, and a border of one
// empty cell surrounds them. The three layer formats must give the same grid.
TEST_F(CellmorphTrim, KeepsCellsWhoseNorthEastCornerLiesInTheRegion) {
  writeRegions({{region("115 215, 145 215, 145 235, 115 235"), "\"pond\""}});
  convertLayer(folder.path("regions.mif"), folder.path("shape.shp"));
  convertLayer(folder.path("regions.mif"), folder.path("package.gpkg"));
  for (const char* layer : {"regions.mif", "shape.shp", "package.gpkg >> regions"}) {
    ASSERT_EQ(run({"-trim", layer, "dem.asc"}).status, 0) << layer;
    const GridFile grid = readGridFile(folder.path("pond_dem.asc"));
    EXPECT_EQ(grid.columns, 5);
    EXPECT_EQ(grid.rows, 4);
    EXPECT_EQ(grid.xll, 100);
    EXPECT_EQ(grid.yll, 200);
    EXPECT_EQ(grid.cells, (Cells{none, none, none, none, none,  //
                                 none, 21,   22,   23,   none,  //
                                 none, 11,   12,   13,   none,  //
                                 none, none, none, none, none}))
        << layer;
    // The next format has to write the file anew, or the check would read the old one.
    std::filesystem::remove(folder.path("pond_dem.asc"));
  }
}

// Corners of cells lie exactly on the sides of these regions, where rounding decides whether a
// cell counts. Sizes such as 0.1 and 1/3 have no exact binary form, and std::to_string cuts the
// vertices to six decimals, so they can miss the grid's lines slightly. The cells must come out
// the same for the three sizes.
TEST_F(CellmorphTrim, KeepsExactlyTheCellsOfARegionAlongTheirSides) {
  const std::string cells = "13 14 15 16\n9 10 11 12\n5 6 7 8\n1 2 3 4\n";
  const double x = 2500000.2, y = 7100000.6;
  for (const double size : {0.1, 1.0 / 3, 2.5}) {
    const auto alongCells = [&](const std::vector<std::array<int, 2>>& corners) {
      std::string vertices;
      for (const auto [column, row] : corners)
        vertices += (vertices.empty() ? "" : ", ") + std::to_string(x + column * size) + " " +
                    std::to_string(y + row * size);
      return region(vertices);
    };
    std::ostringstream header;
    header << std::setprecision(12) << "ncols 4\nnrows 4\nxllcorner " << x << "\nyllcorner " << y
           << "\ncellsize " << size << "\nNODATA_value -999\n";
    folder.write("g.asc", header.str() + cells);
    // The regions run both clockwise and anticlockwise. The last one is L-shaped: four cells in
    // the bottom row and two in the row above.
    writeRegions({{alongCells({{1, 1}, {3, 1}, {3, 3}, {1, 3}}), "middle"},
                  {alongCells({{4, 4}, {4, 0}, {0, 0}, {0, 4}}), "all"},
                  {alongCells({{0, 0}, {4, 0}, {4, 1}, {2, 1}, {2, 2}, {0, 2}}), "step"}});
    const ProgramResult result = run({"-trim", "regions.mif", "g.asc"});
    ASSERT_EQ(result.status, 0);
    // Sides that coincide with the grid's own must not count as lying beyond it.
    EXPECT_FALSE(result.printed("extends outside of grid")) << size;
    EXPECT_EQ(rowsOf(folder.path("middle_g.asc")), "- - - -|- 10 11 -|- 6 7 -|- - - -") << size;
    EXPECT_EQ(rowsOf(folder.path("all_g.asc")), rowsOf(folder.path("g.asc"))) << size;
    // The empty border appears just where the grid goes on: one row above the step, but none at
    // the west, south or east, where the region reaches the edge.
    EXPECT_EQ(rowsOf(folder.path("step_g.asc")), "- - - -|5 6 - -|1 2 3 4") << size;
  }
}

TEST_F(CellmorphTrim, GivesGridsWithoutAProjectionThatOfTheRegions) {
  writeRegions({{region("115 215, 145 215, 145 235, 115 235"), "\"pond\""}});
  convertLayer(folder.path("regions.mif"), folder.path("shape.shp"));
  ASSERT_EQ(run({"-trim", "shape.shp", "dem.asc"}).status, 0);
  EXPECT_TRUE(folder.read("pond_dem.prj").starts_with("PROJCS["));
  folder.write("dem.prj", "PROJCS[\"Here\"]\n");
  ASSERT_EQ(run({"-trim", "shape.shp", "dem.asc"}).status, 0);
  EXPECT_EQ(folder.read("pond_dem.prj"), "PROJCS[\"Here\"]\n");
}

TEST_F(CellmorphTrim, TakesRegionsOfAnySizeAndBeyondTheGrid) {
  std::string vertices = "-500 -500, 900 -500, 900 900";
  // Adds 1399 vertices along the top side, from 899 down to -499, so the region has 1402 in total.
  for (int x = 899; x > -500; --x) vertices += ", " + std::to_string(x) + " 900";
  writeRegions({{region(vertices), "\"all\""}});
  const ProgramResult result = run({"-trim", "regions.mif", "dem.asc"});
  ASSERT_EQ(result.status, 0);
  // A region that covers the grid and more is only warned about, and the output holds the whole
  // grid.
  EXPECT_TRUE(result.printed("WARNING - Part of region extends outside of grid, region name: all"));
  EXPECT_EQ(cellsOf(folder.path("all_dem.asc")), cellsOf(folder.path("dem.asc")));
}

TEST_F(CellmorphTrim, NamesOutputsAfterNumbersInAnyFormat) {
  const std::string square = region("115 215, 145 215, 145 235, 115 235");
  // Trailing zeros go with the declarations (20,9) and (16,5), so 7.500000000 gives 7.5. With
  // (20,8) and (8,2) they stay part of the name, as in 2.10.
  const struct {
    std::string type, value, stored, name;
  } cases[] = {
      {"Decimal(20,9)", "12.000000000", "12.000000000", "12_dem.asc"},  // as programs declare them
      {"Decimal(20,9)", "7.500000000", "7.500000000", "7.5_dem.asc"},
      {"Decimal(16,5)", "12", "    12.00000", "12_dem.asc"},  // our own column, saved by others
      {"Decimal(20,8)", "2.10000000", " 2.10000000", "2.10000000_dem.asc"},
      {"Decimal(8,2)", "2.10", "    2.10", "2.10_dem.asc"},
  };
  for (const auto& [type, value, stored, name] : cases) {
    writeMapInfoLayer(folder, "regions", {"Id " + type}, {{square, value}});
    convertLayer(folder.path("regions.mif"), folder.path("shape.shp"));
    // Makes sure that the table really holds the digits in the form this case is about, before the
    // name made from them is judged.
    ASSERT_NE(folder.read("shape.dbf").find(stored), std::string::npos);
    for (const char* layer : {"regions.mif", "shape.shp"}) {
      ASSERT_EQ(run({"-trim", layer, "dem.asc"}).status, 0);
      // remove returns true only if the file was there, so this checks the name and clears the
      // folder for the next layer.
      EXPECT_TRUE(std::filesystem::remove(folder.path(name))) << layer << ": " << name;
    }
  }
}

// Without -out, an output goes beside its grid, with the region's name in front. With -out, the
// grid's name is added if there are several grids and the region's if there are several regions,
// in that order. A slash or colon in a region's name becomes an underscore, dots stay, and a
// repeated name gets _2.
TEST_F(CellmorphTrim, NamesEveryOutputApart) {
  const std::string square = region("115 215, 145 215, 145 235, 115 235");
  std::filesystem::create_directory(folder.path("in"));
  std::filesystem::copy(folder.path("dem.asc"), folder.path("in/b.asc"));
  std::filesystem::remove(folder.path("dem.asc"));
  std::filesystem::copy(folder.path("in/b.asc"), folder.path("a.asc"));
  const std::vector<Feature> one{{square, "\"r/1\""}}, two{{square, "r/1"}, {square, "\"r\""}};
  const struct {
    std::vector<Feature> regions;
    std::vector<std::string> arguments;
    std::vector<std::string> outputs;
  } cases[] = {
      {two, {"a.asc", "in/b.asc"}, {"in/r_1_b.asc", "in/r_b.asc", "r_1_a.asc", "r_a.asc"}},
      {one, {"in/b.asc", "-out", "o"}, {"o.asc"}},
      {two, {"in/b.asc", "-out", "o.txt"}, {"o_r.asc", "o_r_1.asc"}},
      {one, {"a.asc", "in/b.asc", "-out", "o"}, {"o_a.asc", "o_b.asc"}},
      {two,
       {"a.asc", "in/b.asc", "-flt", "-out", "o"},
       {"o_a_r.flt", "o_a_r_1.flt", "o_b_r.flt", "o_b_r_1.flt"}},
      {{{square, "\"r.flt\""}, {square, "\"s: 1.txt\""}},
       {"a.asc", "-out", "o"},
       {"o_r.flt.asc", "o_s_ 1.txt.asc"}},
      {{{square, "\"r\""}, {square, "\"r\""}}, {"a.asc"}, {"r_a.asc", "r_a_2.asc"}},
  };
  for (const auto& c : cases) {
    writeRegions(c.regions);
    std::vector<std::string> arguments{"-trim", "regions.mif"};
    arguments.insert(arguments.end(), c.arguments.begin(), c.arguments.end());
    ASSERT_EQ(run(arguments).status, 0);
    for (const std::string& name : c.outputs) {
      EXPECT_EQ(readGridFile(folder.path(name)).columns, 5) << name;
      std::filesystem::remove(folder.path(name));
      // Cutting four characters takes off .asc or .flt. Files that don't exist are passed over
      // quietly, so the same loop serves both formats.
      for (const char* beside : {".hdr", ".prj"})
        std::filesystem::remove(folder.path(name.substr(0, name.size() - 4) + beside));
    }
    // With the expected outputs gone, just the inputs may remain. This catches files written under
    // an unexpected name.
    EXPECT_EQ(folder.names(),
              (std::vector<std::string>{"a.asc", "in/b.asc", "regions.mid", "regions.mif"}));
  }
}

TEST_F(CellmorphTrim, PutsAllRegionsIntoTheGeoPackageWhoseLayerIsNamed) {
  writeRegions({{region("115 215, 145 215, 145 235, 115 235"), "A"},
                {region("115 215, 125 215, 125 235, 115 235"), "B"}});
  std::vector<std::string> names = folder.names();
  // The expected list is in sorted order, and cut.gpkg comes before dem.asc.
  names.insert(names.begin(), "cut.gpkg");
  // The second run meets the GeoPackage of the first and must leave the same two layers readable
  // in it.
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(run({"-trim", "regions.mif", "dem.asc", "-out", "cut.gpkg >> k"}).status, 0);
    EXPECT_EQ(folder.names(), names);
    EXPECT_EQ(readGridFile("GPKG:" + folder.path("cut.gpkg") + ":k_A").columns, 5);
    // Region B holds the corners at 120 alone, so its grid has one column of values and an empty
    // one on both sides.
    EXPECT_EQ(readGridFile("GPKG:" + folder.path("cut.gpkg") + ":k_B").columns, 3);
  }
}

TEST_F(CellmorphTrim, GivesAnyNumberOfRegionsGeoPackagesOfTheirOwn) {
  std::vector<Feature> regions;
  for (int i = 0; i < 101; ++i)
    regions.push_back({region("110 210, 120 210, 120 220, 110 220"), "r" + std::to_string(i)});
  writeRegions(regions);
  ASSERT_EQ(run({"-trim", "regions.mif", "-gpkg", "dem.asc"}).status, 0);
  // The three other files are dem.asc, regions.mif and regions.mid.
  EXPECT_EQ(folder.names().size(), regions.size() + 3);
}

TEST_F(CellmorphTrim, GivesRegionsOfOneNameNetcdfFilesOfTheirOwn) {
  writeRegions({{region("115 215, 145 215, 145 235, 115 235"), "A"},
                {region("115 215, 125 215, 125 235, 115 235"), "A"}});
  ASSERT_EQ(run({"-trim", "regions.mif", "-nc", "dem.asc"}).status, 0);
  EXPECT_EQ(readGridFile(folder.path("A_dem.nc")).columns, 5);
  // The widths tell the two apart: the first region keeps the plain name with 5 columns, the
  // second gets _2 with 3.
  EXPECT_EQ(readGridFile(folder.path("A_dem_2.nc")).columns, 3);
}

// A region may miss some of the tiles, but one that misses them all is an error that lists the
// grids. The other regions still get their outputs in that run.
TEST_F(CellmorphTrim, CutsTilesByRegionsThatLieInSomeOfThem) {
  std::string tile = asciiGrid({"1 2", "3 4"});
  // Changes the first 200 in the text to 260, which puts the second tile north of the first one's
  // corner.
  folder.write("north.asc", tile.replace(tile.find("200"), 3, "260"));
  const std::string messages = "ERROR - Entire region is outside of grid, region name: ";
  std::vector<Feature> regions{{region("500 200, 600 200, 600 300"), "\"east\""},
                               {region("105 205, 115 205, 115 215, 105 215"), "\"south\""},
                               {region("105 245, 115 245, 115 285, 105 285"), "\"both\""}};
  for (const int status : {1, 0}) {
    writeRegions(regions);
    const ProgramResult result = run({"-trim", "regions.mif", "dem.asc", "north.asc"});
    EXPECT_EQ(result.status, status);
    EXPECT_EQ(result.printed(messages + "east\n    Grid Name: dem.asc, north.asc\n"), status == 1);
    EXPECT_EQ(result.printed("Finished."), status == 0);
    for (const char* name : {"south_dem.asc", "both_dem.asc", "both_north.asc"})
      EXPECT_TRUE(std::filesystem::remove(folder.path(name))) << name;
    EXPECT_FALSE(folder.has("south_north.asc") || folder.has("east_dem.asc"));
    // Drops the region in the east, which must therefore stay first in the list. The second round
    // then ends with status 0.
    regions.erase(regions.begin());
  }
}

TEST_F(CellmorphTrim, PassesOverRegionsThatAreSmallerThanACell) {
  // The yard lies between 112 and 116, inside one cell, and so contains no corner of a cell.
  const Feature yard{region("112 212, 116 212, 116 216"), "\"yard\""};
  writeRegions({yard, {region("115 215, 145 215, 145 235, 115 235"), "\"park\""}});
  const ProgramResult result = run({"-trim", "regions.mif", "dem.asc"});
  EXPECT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("and gets no grid, region name: yard\n")) << result.output;
  EXPECT_FALSE(result.printed("region name: park"));
  EXPECT_TRUE(folder.has("park_dem.asc"));
  EXPECT_FALSE(folder.has("yard_dem.asc"));
  writeRegions({yard});
  // With nothing else to cut, the same region makes the run fail.
  EXPECT_EQ(run({"-trim", "regions.mif", "dem.asc"}).status, 1);
}

// Covers a region beyond the grid and one made of two polygons. Neither may leave anything besides
// the grid and the two files of the layer.
TEST_F(CellmorphTrim, EndsWithAnErrorAndWithoutOutput) {
  const struct {
    Feature feature;
    const char* message;
  } cases[] = {
      {{region("500 200, 600 200, 600 300"), "\"east\""},
       "ERROR - Entire region is outside of grid, region name: east"},
      {{"Region 2\n 4\n0 0\n9 0\n9 9\n0 0\n 4\n20 0\n29 0\n29 9\n20 0", "\"parts\""},
       "ERROR - Multiple region objects not yet supported."},
  };
  for (const auto& c : cases) {
    writeRegions({c.feature});
    const ProgramResult result = run({"-trim", "regions.mif", "dem.asc"});
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(result.printed(c.message)) << result.output;
    EXPECT_EQ(folder.names().size(), 3U);
  }
}

}  // namespace
}  // namespace vortan::test
