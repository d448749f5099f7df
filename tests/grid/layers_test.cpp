#include "grid/layers.h"

#include <gtest/gtest.h>

#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

TEST(GridLayers, KnowWhatAnExtensionCanDo) {
  const std::pair<std::string_view, bool> extensions[] = {
      {".asc", true}, {"FLT", true}, {".grib", false}, {".docx", false}, {"", false}};
  for (const auto& [extension, isSupported] : extensions) {
    EXPECT_EQ(gridExtensionSupportsMode(extension, LayerMode::input), isSupported) << extension;
    EXPECT_EQ(gridExtensionSupportsMode(extension, LayerMode::output), isSupported) << extension;
  }
  EXPECT_FALSE(gridExtensionSupportsMode("gis", LayerMode::input));
  EXPECT_EQ(gridFormatLabel(GRID_FORMAT_ASC), "ASC");
  EXPECT_EQ(gridFormatLabel(GRID_FORMAT_ASC, true), "Ascii");
  EXPECT_EQ(gridFormatLabel(7), "");
}

TEST(GridLayers, CloseByFormatAndTakeDoubles) {
  const TemporaryFolder folder;
  gridInitialise();
  const std::vector<double> cells = {0.5, noValue};
  int ids[2];
  for (const int format : {GRID_FORMAT_ASC, GRID_FORMAT_FLT}) {
    int& id = ids[format - GRID_FORMAT_ASC];
    id = gridOpenLayer(folder.path("depth"), LayerMode::output, format);
    gridWriteHeader(id, {.rows = 1, .columns = 2, .xll = 0, .yll = 0, .dx = 1, .dy = 1});
    gridWriteFromArray_real8(id, cells);
  }
  EXPECT_EQ(gridGetFormat(ids[1]), GRID_FORMAT_FLT);
  EXPECT_EQ(gridGetExtension(ids[1]), ".flt");

  gridCloseAll(GRID_FORMAT_FLT);
  EXPECT_EQ(cellsOf(folder.path("depth.flt")), (std::vector<float>{0.5F, GridFile::empty}));
  EXPECT_EQ(gridGetFormat(ids[0]), GRID_FORMAT_ASC);  // still open
  gridCloseAll();
  EXPECT_EQ(cellsOf(folder.path("depth.asc")), (std::vector<float>{0.5F, GridFile::empty}));
}

}  // namespace
}  // namespace vortan::test
