// Grids in GeoPackages, with GDAL as the other program.
#include <gdal_priv.h>
#include <gtest/gtest.h>

#include <atomic>
#include <utility>

#include "common/sqlite/database.h"
#include "grid/layers.h"
#include "host/threads.h"
#include "support/geopackage.h"
#include "support/grids.h"
#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

// Every cell has another value, every seventh none.
Grid numberedGrid(std::int64_t rows, std::int64_t columns, double cellSize) {
  Grid grid({.rows = rows,
             .columns = columns,
             .xll = 500000.25,
             .yll = 6200000.5,
             .dx = cellSize,
             .dy = cellSize},
            noValue);
  for (std::size_t i = 0; i < grid.values.size(); ++i)
    if (i % 7 != 3) grid.values[i] = static_cast<float>(i) / 8;
  return grid;
}

void write(const std::string& name, Grid grid) {
  int id = gridOpenLayer(name, LayerMode::output);
  gridWriteHeader(id, grid);
  gridWriteFromArray_real4(id, grid.values);
  gridCloseLayer(id);
}

std::vector<float> read(const std::string& name) {
  int id = gridOpenLayer(name, LayerMode::input);
  gridReadHeader(id);
  const Grid grid = gridRead(id);
  gridCloseLayer(id);
  return comparable(grid.values);
}

std::vector<float> northernRowFirst(const Grid& grid) {
  std::vector<float> cells;
  for (std::int64_t row = grid.rows; row-- > 0;)
    cells.insert(cells.end(), grid.row(row).begin(), grid.row(row).end());
  return comparable(cells);
}

TEST(GeoPackageGrids, AreTheSameInOtherPrograms) {
  const struct {
    std::int64_t rows, columns;
    double cellSize;
  } shapes[] = {{1, 1, 10}, {100, 257, 0.1}, {257, 100, 9.144}, {300, 520, 0.3}, {256, 512, 0.6}};
  for (const auto& [rows, columns, cellSize] : shapes) {
    const TemporaryFolder folder;
    const Grid grid = numberedGrid(rows, columns, cellSize);
    const std::string file = folder.path("a.gpkg");
    write(file, grid);
    const GridFile seen = readGridFile(file);
    EXPECT_EQ(std::tuple(seen.rows, seen.columns, seen.xll), std::tuple(rows, columns, grid.xll));
    EXPECT_NEAR(seen.yll, grid.yll, 1e-6);
    EXPECT_EQ(seen.cellSize, cellSize);
    EXPECT_EQ(seen.cells, northernRowFirst(grid));
    EXPECT_EQ(read(file), comparable(grid.values));
    EXPECT_EQ(complaints(file), "");
  }
}

// The file as GDAL makes it of a grid of 300 x 520 cells.
void createCoverage(const std::string& file, const char* options) {
  const Grid grid = numberedGrid(300, 520, 2);
  std::vector<float> cells = northernRowFirst(grid);
  GDALAllRegister();
  const GDALDatasetUniquePtr source(GetGDALDriverManager()->GetDriverByName("MEM")->Create(
      "", 520, 300, 1, GDT_Float32, nullptr));
  double place[] = {grid.xll, 2, 0, grid.yll + 600, 0, -2};
  source->SetGeoTransform(place);
  OGRSpatialReference system;
  system.importFromEPSG(3857);
  source->SetSpatialRef(&system);
  source->GetRasterBand(1)->SetNoDataValue(static_cast<double>(GridFile::empty));
  ASSERT_EQ(source->GetRasterBand(1)->RasterIO(GF_Write, 0, 0, 520, 300, cells.data(), 520, 300,
                                               GDT_Float32, 0, 0),
            CE_None);
  CPLStringList list(CSLTokenizeString(options));
  list.AddString("TILE_FORMAT=TIFF");
  const GDALDatasetUniquePtr copy(GetGDALDriverManager()->GetDriverByName("GPKG")->CreateCopy(
      file.c_str(), source.get(), false, list.List(), nullptr, nullptr));
  ASSERT_TRUE(copy);
}

void change(const std::string& file, std::string_view sql) {
  if (!sql.empty()) SQLITE_DATABASE(file, SQLITE_DATABASE::Access::update).execute(sql);
}

TEST(GeoPackageGrids, MayBeCutInOtherWays) {
  const struct {
    const char* options;
    std::string_view change;
  } cases[] = {
      {"", ""},
      {"BLOCKSIZE=512", ""},
      {"BLOCKXSIZE=128 BLOCKYSIZE=90", ""},
      {"TILING_SCHEME=GoogleMapsCompatible", ""},  // tiles of the whole earth
      {"GRID_CELL_ENCODING=grid-value-is-area", ""},
      {"", "DELETE FROM a WHERE tile_column = 1"},
      {"", "INSERT INTO gpkg_tile_matrix VALUES ('a', 3, 8, 8, 256, 256, 0.5, 0.5)"},  // no tiles
      // The grid is only a part of what the tiles show.
      {"", "UPDATE gpkg_contents SET min_x = min_x + 514, max_y = max_y - 4"},
  };
  for (const auto& c : cases) {
    const TemporaryFolder folder;
    const std::string file = folder.path("a.gpkg");
    createCoverage(file, c.options);
    change(file, c.change);
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "a.gpkg"}).status, 0);
    const GridFile expected = readGridFile(file), seen = readGridFile(folder.path("a.flt"));
    EXPECT_EQ(std::tuple(seen.rows, seen.columns), std::tuple(expected.rows, expected.columns));
    EXPECT_NEAR(seen.xll, expected.xll, 1e-6);
    EXPECT_NEAR(seen.yll, expected.yll, 1e-3);
    EXPECT_EQ(seen.cells, expected.cells) << c.options << c.change;
  }
}

TEST(GeoPackageGrids, AreRefusedWithTheReason) {
  const std::string about = "UPDATE gpkg_2d_gridded_coverage_ancillary SET ";
  const std::pair<std::string, std::string> cases[] = {
      {about + "datatype = 'integer'", "only supports 'float' data type for GPKG grids. Data type"},
      {about + "scale = 1.001", "only supports 'scale = 1.0' for GPKG grids. Scale = 1.001"},
      {about + "offset = 3", "Offset = 3.0"},
      {about + "grid_cell_encoding = 'grid-value-is-corner'", "= 'grid-value-is-corner'"},
      {"DELETE FROM gpkg_2d_gridded_coverage_ancillary", "could not find null value in gpkg_2d"},
      {"UPDATE gpkg_contents SET max_x = NULL", "could not find grid extents gpkg_contents"},
      {"UPDATE gpkg_contents SET max_y = min_y + 1e9", "extent in gpkg_contents is larger"},
      {"UPDATE gpkg_tile_matrix SET pixel_x_size = 3", "Grid does not use square cells"},
      {"DELETE FROM a", "ERROR 0636 - could not find tile data"},
      {"UPDATE a SET tile_data = x''", "Should not be here [nbytes<1]"},
      {"UPDATE a SET tile_data = substr(tile_data, 1, 1000)", "ERROR 0653"},
      {"UPDATE gpkg_tile_matrix SET tile_width = 200",
       "tile width (200) does not equal TIF image width (256)"},
      {"UPDATE gpkg_contents SET data_type = 'tiles'", "is not a 2d-gridded_coverage (raster)"},
  };
  const TemporaryFolder original;
  createCoverage(original.path("a.gpkg"), "");
  for (const auto& [sql, message] : cases) {
    const TemporaryFolder folder;
    folder.write("a.gpkg", original.read("a.gpkg"));
    change(folder.path("a.gpkg"), sql);
    const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.gpkg"});
    EXPECT_EQ(result.status, 1) << sql;
    EXPECT_TRUE(result.printed(message)) << message << result.output;
    EXPECT_EQ(folder.names(), std::vector<std::string>{"a.gpkg"});
  }
}

TEST(GeoPackageGrids, OfWholeNumbersAreReadAfterWhatIsAdvised) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2 3", "4 -999 6"}));
  ASSERT_EQ(std::system(("cd '" + folder.path() +
                         "' && gdal_translate -q -of GPKG -ot Int16 -a_srs EPSG:28356 -co "
                         "TILE_FORMAT=PNG a.asc a.gpkg")
                            .c_str()),
            0);
  EXPECT_EQ(rowsAfterAdvice(folder, "a.gpkg"), "1 2 3|4 - 6");
}

// As statistics read them.
TEST(GeoPackageGrids, OfOneFileAreReadSideBySideInBands) {
  const TemporaryFolder folder;
  const Grid grid = numberedGrid(600, 300, 1);
  const std::string name = folder.path("a.gpkg");
  write(name, grid);
  std::vector<std::unique_ptr<GridReader>> readers;
  GridHeader header;
  for (int i = 0; i < 8; ++i) readers.push_back(gridOpenReader(name, header));
  std::atomic<std::size_t> next = 0;
  std::atomic<int> same = 0;
  inThreads(8, [&] {
    for (std::size_t i = next++; i < readers.size(); i = next++) {
      std::vector<float> cells(grid.values.size());
      for (std::size_t end = cells.size(); end > 0;) {
        const std::size_t count = std::min<std::size_t>(end, (90 + i) * 300);
        readers[i]->readRows(std::span(cells).subspan(end - count, count));
        end -= count;
      }
      if (comparable(cells) == comparable(grid.values)) ++same;
    }
  });
  EXPECT_EQ(same, 8);
}

TEST(GeoPackageGrids, TakeTheProjectionOfAPrjFileAndGiveItBack) {
  const TemporaryFolder folder;
  OGRSpatialReference system;
  system.importFromEPSG(28356);
  char* text = nullptr;
  system.exportToWkt(&text);
  folder.write("a.asc", asciiGrid({"1 2"}));
  folder.write("a.prj", text);
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-gpkg", "a.asc"}).status, 0);
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "a.gpkg"}).status, 0);
  const SQLITE_DATABASE database(folder.path("a.gpkg"), SQLITE_DATABASE::Access::read);
  EXPECT_EQ(database.queryInteger("SELECT srs_id FROM gpkg_contents"), 28356);
  EXPECT_EQ(folder.read("a.prj"), std::string(text) + "\n");
  CPLFree(text);
}

TEST(GeoPackageGrids, LiveBesideLayersAndEachOther) {
  const TemporaryFolder folder;
  const std::string file = folder.path("town.gpkg");
  writeMapInfoLayer(folder, "roads", {"Name Char(20)"}, {{"Point 1 2", "\"High Street\""}});
  ASSERT_EQ(
      runIn(folder, "cellmorph", {"-b", "-conv-gis", "-out", "town.gpkg >> roads", "roads.mif"})
          .status,
      0);
  write(file + " >> dem", numberedGrid(300, 600, 1));
  write(file + " >> depth", numberedGrid(10, 10, 1));
  write(file + " >> roads_P", numberedGrid(1, 1, 1));  // doesn't replace the layer
  folder.write("a.asc", asciiGrid({"1 -999", "3 4"}));
  folder.write("b.asc", asciiGrid({"1 2", "5 4"}));
  const ProgramResult result =
      runIn(folder, "cellmorph", {"-b", "-dif", "-out", "town.gpkg >> dem", "b.asc", "a.asc"});
  ASSERT_EQ(result.status, 0) << result.output;

  EXPECT_EQ(complaints(file), "");
  EXPECT_EQ(featuresOf(file, "roads_P"), std::vector<std::string>{"High Street|POINT (1 2)"});
  EXPECT_EQ(rowsOf("GPKG:" + file + ":dem"), "0 -|2 0");
  EXPECT_EQ(rowsOf("GPKG:" + file + ":dem_wd"), "- 99|- -");
  EXPECT_EQ(cellsOf("GPKG:" + file + ":depth"), northernRowFirst(numberedGrid(10, 10, 1)));
  // The larger grid that was replaced has left nothing.
  const SQLITE_DATABASE database(file, SQLITE_DATABASE::Access::read);
  EXPECT_EQ(database.queryText("SELECT group_concat(table_name || zoom_level) FROM "
                               "(SELECT * FROM gpkg_tile_matrix ORDER BY table_name)"),
            "dem0,dem_wd0,depth0,roads_P_20");
  EXPECT_EQ(database.queryText("SELECT group_concat(tpudt_name || ' ' || min || ' to ' || max) "
                               "FROM gpkg_2d_gridded_tile_ancillary"),
            "depth 0.0 to 12.375,roads_P_2 0.0 to 0.0,dem 0.0 to 2.0,dem_wd 99.0 to 99.0");
}

}  // namespace
}  // namespace vortan::test
