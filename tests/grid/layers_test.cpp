#include "grid/layers.h"

#include <gtest/gtest.h>

#include "common/files/run.h"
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

TEST(GridLayers, NeedRowsAndColumnsToBeWritten) {
  const TemporaryFolder folder;
  for (const auto& [rows, columns] : {std::pair(0, 2), {2, 0}}) {
    gridInitialise();
    const int id = gridOpenLayer(folder.path("a.asc"), LayerMode::output);
    EXPECT_THROW(gridWriteHeader(id, {.rows = rows, .columns = columns}), RunEnd);
  }
  gridInitialise();
}

TEST(GridLayers, OfOneGridInAFileGetOneHeader) {
  const TemporaryFolder folder;
  for (const std::string name : {"a.asc", "a.flt"}) {
    int id = gridOpenLayer(folder.path(name), LayerMode::output);
    for (const float value : {1.0F, 2.0F}) {
      std::vector<float> cells(2, value);
      gridWriteHeader(id, {.rows = 1, .columns = 2, .xll = 0, .yll = 0, .dx = 1, .dy = 1});
      gridWriteFromArray_real4(id, cells);
    }
    gridCloseLayer(id);
  }
  const std::string header =
      "ncols 2\nnrows 1\nxllcorner 0.\nyllcorner 0.\ncellsize 1.\nNODATA_value -999.0\n";
  EXPECT_EQ(folder.read("a.asc"), header + "  1.000  1.000\n  2.000  2.000\n");
  EXPECT_EQ(folder.read("a.hdr"), header + "byteorder LSBFIRST\nbyteorder LSBFIRST\n");
}

}  // namespace
}  // namespace vortan::test
