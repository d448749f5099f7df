/*
 * Checks grids that are read and written through GDAL, and the settings for it. Most grid tests
 * write a few cells into a temporary folder with the two helpers below, then read them back
 * through the same layer calls, through GDAL itself or with the shared test helpers. Projection,
 * creation options, overviews and claims on names are state of the process, so tests that change
 * them have to set them up and put them back in the right order.
 */
#include <gdal_priv.h>
#include <gtest/gtest.h>
#include <ogr_srs_api.h>

#include "common/files/claims.h"
#include "common/files/run.h"
#include "common/sqlite/database.h"
#include "grid/gdal/datasets.h"
#include "grid/gdal/library.h"
#include "grid/gdal/projection.h"
#include "grid/gdal_options.h"
#include "grid/layers.h"
#include "library/grid/gdal/resampling.h"
#include "library/grid/gdal/sampling.h"
#include "support/grids.h"
#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

using Cells = std::vector<float>;

const GridHeader small{.rows = 2, .columns = 3, .xll = 100, .yll = 200, .dx = 10, .dy = 10};

// Asks for GDAL whatever the extension says. The header goes first, and the cells start with the
// southern row.
void writeThroughGdal(const std::string& name, const GridHeader& header, Cells cells) {
  int grid = gridOpenLayer(name, LayerMode::output, GRID_FORMAT_GDAL);
  gridWriteHeader(grid, header);
  gridWriteFromArray_real4(grid, cells);
  gridCloseLayer(grid);
}

Grid readThroughGdal(const std::string& name) {
  int id = gridOpenLayer(name, LayerMode::input, GRID_FORMAT_GDAL);
  gridReadHeader(id);
  Grid grid = gridRead(id);
  gridCloseLayer(id);
  return grid;
}

TEST(GdalGrids, ComeInAnyFormat) {
  gridInitialise();
  const TemporaryFolder folder;
  const Cells cells = {4.5, 5, noValue, 1, 2, 3};
  for (const std::string name : {"a.asc", "a.flt", "a.nc", "a.gpkg >> ground", "a.tif", "b"}) {
    writeThroughGdal(folder.path(name), small, cells);
    // A name without an extension gets .tif.
    const Grid grid = readThroughGdal(folder.path(name == "b" ? "b.tif" : name));
    EXPECT_EQ(std::tuple(grid.xll, grid.yll, grid.dx), std::tuple(100, 200, 10)) << name;
    EXPECT_EQ(comparable(grid.values), comparable(cells)) << name;
  }
  // These rows start in the north, so 1 2 3 leads here although it stands last in the cells.
  EXPECT_EQ(rowsOf(folder.path("a.asc")), "1 2 3|4.5 5 -");
  EXPECT_EQ(rowsOf(folder.path("a.gpkg")), "1 2 3|4.5 5 -");
}

TEST(GdalGrids, ReplaceTheirTableInAGeoPackage) {
  gridInitialise();
  const TemporaryFolder folder;
  const std::string file = folder.path("a.gpkg");
  for (const float value : {1.5F, 2.5F}) {
    forgetClaims();  // a new run
    for (const std::string layer : {"ground", "depth"})
      writeThroughGdal(file + " >> " + layer, small, Cells(6, value));
  }
  EXPECT_EQ(readThroughGdal(file + " >> ground").values[0], 2.5F);
  EXPECT_EQ(gdal_grid_gpkg_raster_reference(file), "");  // there are two
  // Leaves depth as the only table, so that the file's reference can name it again below.
  gdal_grid_drop_gpkg_table(file, "ground");
  // SQLite creates a missing file when it opens one for writing, so a mistyped name must not leave
  // an empty GeoPackage behind.
  gdal_grid_drop_gpkg_table(folder.path("typo.gpkg"), "ground");
  EXPECT_FALSE(folder.has("typo.gpkg"));
  EXPECT_EQ(cellsOf(gdal_grid_gpkg_raster_reference(file)), Cells(6, 2.5F));
}

// A repeated run replaces its own grid and nothing else.
TEST(GdalGrids, ReplaceNoOtherLayers) {
  gridInitialise();
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "roads", {"ID Integer"}, {{"Point 1 2", "7"}});
  for (const char* name : {"v.gpkg", "roads.shp"})
    convertLayer(folder.path("roads.mif"), folder.path(name));
  const std::string projection = folder.read("roads.prj");
  writeThroughGdal(folder.path("run.nc >> a"), small, Cells(6, 7));
  // A table of points, not a grid, though it has the extension of one.
  folder.write("points.asc", "X,Y,Z\n1,2,3\n");
  folder.write("photo.bil", "");
  folder.write("photo.hdr", "nbits 8\n");
  ASSERT_TRUE(gdal_srs_set_from_input("EPSG:28356"));  // the roads lie elsewhere
  std::size_t files = 0;
  for (const float value : {1.5F, 2.5F}) {
    forgetClaims();
    // Taken anew in each pass, so after the loop it is the count before the second one. Being
    // unchanged then shows that the second run replaced its own files and added none.
    files = folder.names().size();
    for (const std::string name :
         {"v.gpkg >> roads", "run.nc >> b", "points.asc", "photo.flt", "new.nc >> b", "roads.asc"})
      writeThroughGdal(folder.path(name), small, Cells(6, value));
  }
  gdal_srs_set_from_input("none");
  EXPECT_EQ(folder.names().size(), files);
  // Where the name belongs to something else, the grid lies under the same name with _2. The grid
  // roads.asc keeps its name, as only roads.prj was there before, and that file must stay as it
  // was.
  for (const std::string name : {"v.gpkg >> roads_2", "run_2.nc >> b", "points_2.asc",
                                 "photo_2.flt", "new.nc >> b", "roads.asc"})
    EXPECT_EQ(readThroughGdal(folder.path(name)).values[0], 2.5F) << name;
  EXPECT_EQ(featuresOf(folder.path("v.gpkg"), "roads").size(), 1U);
  // The grid b went to run_2.nc, so the older file still holds its 7.
  EXPECT_EQ(cellsOf(folder.path("run.nc")), Cells(6, 7));
  EXPECT_EQ(folder.read("photo.hdr"), "nbits 8\n");
  EXPECT_EQ(folder.read("roads.prj"), projection);
  EXPECT_TRUE(folder.has("points_2.prj"));
}

TEST(GdalGrids, KnowTheirTablesByName) {
  EXPECT_EQ(gdal_grid_driver_from_path("a.gpkg >> ground"), "GPKG");
  gridInitialise();
  const TemporaryFolder folder;
  const std::string file = folder.path("a.gpkg");
  writeThroughGdal(file + " >> ground", small, Cells(6, 1.5F));
  // The identifier is a title that other programs may change. The reference has to come from the
  // table's name instead.
  SQLITE_DATABASE(file, SQLITE_DATABASE::Access::update)
      .execute("UPDATE gpkg_contents SET identifier = 'Ground of 2024'");
  EXPECT_EQ(cellsOf(gdal_grid_gpkg_raster_reference(file)), Cells(6, 1.5F));
}

TEST(GdalGrids, LieWhereGdalShowsThem) {
  gdal_startup();
  gridInitialise();
  const TemporaryFolder folder;
  // The six numbers are GDAL's: x of the corner, x step, turn, y of the corner, turn, y step. All
  // three cases cover x from 100 to 130 and y from 200 to 220. The third starts at 130 and runs
  // west, so each row is read backwards: 4 5 6 becomes 6 5 4.
  const struct {
    std::array<double, 6> place;
    Cells cells;  // the southern row first
  } cases[] = {{{100, 10, 0, 220, 0, -10}, {4, 5, 6, 1, 2, 3}},
               {{100, 10, 0, 200, 0, 10}, {1, 2, 3, 4, 5, 6}},
               {{130, -10, 0, 220, 0, -10}, {6, 5, 4, 3, 2, 1}}};
  const std::string name = folder.path("a.tif");
  const auto write = [&](std::array<double, 6> place) {
    // The file is closed when this pointer goes at the end of the lambda, so it is complete before
    // it is read.
    const GDALDatasetUniquePtr file =
        gdal_grid_create_dataset({.file = name, .driver = "GTiff", .columns = 3, .rows = 2});
    Cells cells = {1, 2, 3, 4, 5, 6};
    file->SetGeoTransform(place.data());
    ASSERT_EQ(file->GetRasterBand(1)->RasterIO(GF_Write, 0, 0, 3, 2, cells.data(), 3, 2,
                                               GDT_Float32, 0, 0),
              CE_None);
  };
  for (const auto& c : cases) {
    write(c.place);
    const Grid grid = readThroughGdal(name);
    EXPECT_EQ(std::tuple(grid.xll, grid.yll, grid.dx, grid.dy), std::tuple(100, 200, 10, 10));
    EXPECT_EQ(Cells(grid.values.begin(), grid.values.end()), c.cells);
  }
  write({100, 10, 1, 220, 1, -10});
  EXPECT_THROW(readThroughGdal(name), RunEnd);  // turned
  // The read above threw before its close, so the layer is still open and has to let go of the
  // file before it is deleted.
  gridCloseAll();
  EXPECT_TRUE(gdal_grid_delete_dataset(name));
  EXPECT_FALSE(folder.has("a.tif"));
}

TEST(GdalGrids, MayHoldScaledNumbers) {
  gdal_startup();
  gridInitialise();
  const TemporaryFolder folder;
  folder.write("raw.asc", asciiGrid({"1234 -999"}));
  ASSERT_EQ(
      std::system(("cd '" + folder.path() +
                   "' && gdal_translate -q -ot Int16 -a_scale 0.01 -a_offset 100 raw.asc a.tif")
                      .c_str()),
      0);
  // 1234 * 0.01 + 100 is 112.34. The -999 is recognised as stored, before scaling, or it would
  // turn into 90.01.
  EXPECT_EQ(comparable(readThroughGdal(folder.path("a.tif")).values),
            (Cells{112.34F, GridFile::empty}));
  ROTATED_GRID_TYPE same{100, 200, 10, 10, 0, 2, 1};
  // Sampling is another way to the cells and must scale them too. Of the two cells only the one
  // with a value gives a sample, and its decimals stay although integer cells are asked for.
  const GridSamples samples =
      gdal_grid_extract_grid_values(folder.path("a.tif"), CellKind::integer, {true}, same);
  ASSERT_EQ(samples.size(), 1U);
  EXPECT_EQ(samples[0].value, 112.34F);
}

TEST(GdalGrids, AreWrittenWithTheStoredOptions) {
  gridInitialise();
  const TemporaryFolder folder;
  const GridHeader large{.rows = 600, .columns = 300, .xll = 0, .yll = 0, .dx = 1, .dy = 1};
  // Kept to be put back after the write, as the options would otherwise reach later tests.
  const std::string usual = gdal_get_create_params("GTiff");
  // The quotes and the empty entry between the semicolons must do no harm, nor the driver's name
  // in capitals.
  gdal_store_create_params("GTIFF", "COMPRESS='LZW';;TILED=YES");
  gdal_set_overviews("on");
  gdal_set_overview_resample("average");
  ASSERT_TRUE(gdal_srs_set_from_input("EPSG:28356"));
  writeThroughGdal(folder.path("a.tif"), large, Cells(180'000, 1.5F));
  gdal_store_create_params("GTIFF", usual);
  gdal_set_overviews("default");
  EXPECT_FALSE(gdal_srs_set_from_input("no projection"));

  // Opened with GDAL directly, to see what is in the file itself.
  const GDALDatasetUniquePtr file(GDALDataset::Open(folder.path("a.tif").c_str()));
  ASSERT_TRUE(file);
  EXPECT_STREQ(file->GetMetadataItem("COMPRESSION", "IMAGE_STRUCTURE"), "LZW");
  EXPECT_STREQ(file->GetSpatialRef()->GetAuthorityCode(nullptr), "28356");
  int width = 0, height = 0;
  file->GetRasterBand(1)->GetBlockSize(&width, &height);
  // In a file of strips the block would be as wide as the grid, 300.
  EXPECT_EQ(width, 256);  // a tile
  // The 600 rows are halved to 300 and then to 150, which is less than a tile.
  EXPECT_EQ(file->GetRasterBand(1)->GetOverviewCount(), 2);
}

TEST(Gdal, MissesItsDataInAFolderThatIsNamed) {
  const TemporaryFolder folder;
  // The PROJ folder exists but is empty and the GDAL folder is missing, so both messages come in
  // one answer.
  std::filesystem::create_directories(folder.path("share/proj"));
  EXPECT_EQ(
      gdal_startup(folder.path()).message,
      "ERROR 0351 - ERROR proj.db not found in the PROJ folder: " + folder.path("share/proj") +
          ".\nERROR 0352 - ERROR GDAL folder does not exist as expected at:" +
          folder.path("share/gdal") + ".");
}

TEST(Gdal, SaysWhyItKnowsNoProjections) {
  gdal_startup();
  const TemporaryFolder folder;
  const std::string path = folder.path();
  const char* const folders[] = {path.c_str(), nullptr};
  // The folder is empty, so PROJ finds no database there.
  OSRSetPROJSearchPaths(folders);
  OSRCleanup();  // it remembers systems
  std::string reason;
  try {
    requireProjections("ERROR - a.tif");
  } catch (const GridError& error) {
    reason = error.what();
  }
  // Back to the usual places before anything is checked, for the tests that follow.
  OSRSetPROJSearchPaths(nullptr);
  EXPECT_TRUE(reason.starts_with("ERROR - a.tif\n")) << reason;
  EXPECT_NE(reason.find("Cannot find proj.db"), std::string::npos) << reason;
}

TEST(GdalOptions, NameWhatTheyTake) {
  // These settings end the run on a word they don't know, after printing the valid ones, so the
  // output is caught around the throw.
  const auto output = [](const auto& set) {
    testing::internal::CaptureStdout();
    EXPECT_THROW(set(), RunEnd);
    return testing::internal::GetCapturedStdout();
  };
  EXPECT_NE(output([] {
              gdal_set_overviews("Yes");
            }).find("Specified option = Yes. Valid Options are: DEFAULT, ON, OFF."),
            std::string::npos);
  // Nearest and mode pick a value that is there, while cubic would mix integer codes into new
  // ones.
  EXPECT_NE(output([] {
              gdal_set_vrt_resample(CellKind::integer, "cubic");
            }).find("(integer). Specified option = cubic. Valid Options are: nearest, mode."),
            std::string::npos);
}

}  // namespace
}  // namespace vortan::test
