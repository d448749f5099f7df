#include "common/files/output_databases.h"

#include <gtest/gtest.h>

#include "common/files/session.h"
#include "common/gis/features.h"
#include "common/gpkg/catalogue.h"
#include "grid/layers.h"

namespace vortan::test {

TEST(OutputDatabases, GatherOutputsByTheirFolders) {
  const struct {
    OutputDatabases settings;
    const char *name, *redirected;
  } cases[] = {
      {{}, "results/x.gpkg >> depth", "results/x.gpkg >> depth"},
      {{.stem = "M01"}, "results/x.gpkg >> a/depth", "results/M01.gpkg >> a/depth"},
      {{.stem = "M01"}, "x.gpkg", "M01.gpkg >> x"},
      {{.stem = "M01"}, "x.shp", "x.shp"},
      {{.stem = "M01", .gisResults1DFolder = "R", .gisResults2DFolder = "r/"},
       "r/x.gpkg >> a",
       "r/M01_Results.gpkg >> a"},
      {{.stem = "M01", .gisResults1DFolder = "r", .gisResults2DFolder = "s"},
       "r/x.gpkg >> a",
       "r/M01_Results1D.gpkg >> a"},
      {{.stem = "M01", .gisCheck2DFolder = "r", .gisLogFolder = "r"},
       "r/x.gpkg >> a",
       "r/M01_Log.gpkg >> a"},
  };
  for (const auto& [settings, name, redirected] : cases) {
    outputDatabases() = settings;
    EXPECT_EQ(gpkgOutputDatabaseName(name), redirected);
  }
  outputDatabases() = {};
}

TEST(OutputDatabases, HoldLayersAndGrids) {
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [] {
    outputDatabases() = {.stem = "M01", .gisGridFolder = "out"};
    for (const char* name : {"out/a.gpkg >> roads", "out/b.gpkg >> roads"}) {
      FeatureWriter layer(name, "L", {{"ID", GisFieldType::integer}});
      layer.writeLine({0, 0}, {1, 1}, {1});
      layer.close();
    }
    int id = gridOpenLayer("out/c.gpkg >> depth", LayerMode::output);
    Grid grid;
    grid.rows = grid.columns = 2;
    grid.dx = grid.dy = 1;
    grid.values.assign(4, 1.5f);
    gridWriteHeader(id, grid);
    gridWriteFromArray_real4(id, grid.values);
    gridCloseLayer(id);
  });
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(folder.names(), std::vector<std::string>{"out/M01_Grid.gpkg"});
  EXPECT_EQ(gpkgListLayers(folder.path("out/M01_Grid.gpkg")),
            (std::vector<std::string>{"roads_L", "roads_L_2", "depth"}));
}

}  // namespace vortan::test
