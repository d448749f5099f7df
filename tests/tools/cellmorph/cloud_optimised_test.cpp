// -cog: the files pass GDAL's own check and hold what -tif would write.
#include <gdal_priv.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "grid/layers.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

// 700 columns and 600 rows, so that there are several tiles and overviews.
std::string ground() {
  std::vector<std::string> rows(600);
  for (std::size_t row = 0; row < rows.size(); ++row) {
    for (std::size_t column = 0; column < 700; ++column) {
      if (column > 0) rows[row] += ' ';
      rows[row] += row == column ? "-999" : std::to_string(row * column % 97) + ".25";
    }
  }
  return asciiGrid(rows);
}

std::string projectionText(const std::string& system) {
  OGRSpatialReference projection;
  projection.SetFromUserInput(system.c_str());
  const char* const options[] = {"FORMAT=WKT1_ESRI", nullptr};
  char* text = nullptr;
  projection.exportToWkt(&text, options);
  std::string wkt = text;
  CPLFree(text);
  return wkt;
}

bool isCloudOptimised(const std::string& path) {
  const std::string check =
      "/usr/bin/python3 -m osgeo_utils.samples.validate_cloud_optimized_geotiff -q '" + path + "'";
  return std::system(check.c_str()) == 0;
}

// Layout, compression, largest value, code of the projection, number of overviews.
std::string tagsOf(const std::string& path) {
  GDALAllRegister();
  const GDALDatasetUniquePtr file(GDALDataset::Open(path.c_str(), GDAL_OF_RASTER));
  if (!file) return "no file";
  GDALRasterBand* const band = file->GetRasterBand(1);
  const OGRSpatialReference* const system = file->GetSpatialRef();
  std::string tags;
  for (const char* value : {file->GetMetadataItem("LAYOUT", "IMAGE_STRUCTURE"),
                            file->GetMetadataItem("COMPRESSION", "IMAGE_STRUCTURE"),
                            band->GetMetadataItem("STATISTICS_MAXIMUM"),
                            system ? system->GetAuthorityCode(nullptr) : nullptr})
    tags.append(value ? value : "-").append(" ");
  return tags + std::to_string(band->GetOverviewCount());
}

TEST(CloudOptimisedGrids, PassTheirCheckAndAreReadAgain) {
  const TemporaryFolder folder;
  folder.write("a.asc", ground());
  folder.write("a.prj", projectionText("EPSG:28356"));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-cog", "a.asc"}).status, 0);
  EXPECT_TRUE(isCloudOptimised(folder.path("a.tif")));
  EXPECT_EQ(tagsOf(folder.path("a.tif")), "COG DEFLATE 96.25 28356 1");
  const std::vector<float> cells = cellsOf(folder.path("a.asc"));
  EXPECT_EQ(cellsOf(folder.path("a.tif")), cells);

  const GDALDatasetUniquePtr file(GDALDataset::Open(folder.path("a.tif").c_str()));
  GDALRasterBand* const overview = file->GetRasterBand(1)->GetOverview(0);
  std::vector<float> shown(350 * 300);
  ASSERT_EQ(overview->RasterIO(GF_Read, 0, 0, 350, 300, shown.data(), 350, 300, GDT_Float32, 0, 0),
            CE_None);
  const std::set<float> values(cells.begin(), cells.end());
  EXPECT_TRUE(std::ranges::all_of(
      shown, [&](float value) { return value == -999 || values.contains(value); }));

  // From one such file to the next, the projection goes with the grid.
  ASSERT_EQ(runIn(folder, "cellmorph",
                  {"-b", "-max", "-cog", "-out", "b", "-CO", "COMPRESS=LZW", "-CO", "PREDICTOR=1",
                   "-CO", "OVERVIEWS=NO", "a.tif", "a.asc"})
                .status,
            0);
  EXPECT_TRUE(isCloudOptimised(folder.path("b_src.tif")));
  EXPECT_EQ(tagsOf(folder.path("b.tif")), "COG LZW 96.25 28356 0");
  EXPECT_EQ(cellsOf(folder.path("b.tif")), cells);

  // Overviews are no grids.
  gridInitialise();
  int grid = gridOpenLayer(folder.path("a.tif"), LayerMode::input);
  EXPECT_EQ(gridGetNumberOfBands(grid), 1);
  gridCloseLayer(grid);
}

TEST(CloudOptimisedGrids, KeepAnOlderFileWhenTheyCannotBeWritten) {
  const TemporaryFolder folder;
  folder.write("a.asc", ground());
  folder.write("a.tif", "older");
  const std::string run = "cd '" + folder.path() + "' && ulimit -f 20 && '" +
                          builtProgram("cellmorph") +
                          "' -b -conv -cog a.asc </dev/null >/dev/null 2>&1";
  EXPECT_NE(std::system(run.c_str()), 0);
  EXPECT_EQ(folder.read("a.tif"), "older");
  EXPECT_EQ(folder.names(), (std::vector<std::string>{"a.asc", "a.tif"}));
}

TEST(CloudOptimisedGrids, AreBigTiffsWhenAskedFor) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2", "3 4"}));
  for (const bool isAsked : {false, true}) {
    std::vector<std::string> arguments{"-b", "-conv", "-cog", "-out", "a.tif", "a.asc"};
    if (isAsked) arguments.insert(arguments.end(), {"-CO", "BIGTIFF=YES"});
    ASSERT_EQ(runIn(folder, "cellmorph", arguments).status, 0);
    EXPECT_EQ(folder.read("a.tif").at(2), isAsked ? 43 : 42);
  }
}

}  // namespace
}  // namespace vortan::test
