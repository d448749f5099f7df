#include "grid/grid_files.h"

#include <gtest/gtest.h>

#include "grid/layers.h"
#include "host/console.h"
#include "library/grid/grid_files.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

TEST(GridFilesWithProjection, AreWrittenAndReadBack) {
  const TemporaryFolder folder;
  gridInitialise();
  Grid grid({.rows = 2, .columns = 1, .xll = 1234.5, .yll = 20, .dx = 2.5, .dy = 2.5}, 0);
  grid.values = {12.25F, noValue};
  write_grid_file(GRID_FORMAT_ASC, folder.path("a"), grid, " ", 1);
  write_grid_file(GRID_FORMAT_FLT, folder.path("b"), grid, " PROJCS[\"Here\"] ");
  EXPECT_EQ(folder.read("a.asc"),
            "ncols 1\nnrows 2\nxllcorner 1234.5\nyllcorner 20.\ncellsize 2.5\n"
            "NODATA_value -999.0\n -999.0\n   12.2\n");
  EXPECT_EQ(folder.names(), (std::vector<std::string>{"a.asc", "b.flt", "b.hdr", "b.prj"}));
  EXPECT_EQ(folder.read("b.prj"), "PROJCS[\"Here\"]\n");

  GridFileHeader header = read_grid_header(folder.path("b.flt"));
  EXPECT_EQ(header.projection, "PROJCS[\"Here\"]");
  std::vector<float> values(2);
  gridReadAsArray(header.id, values);
  EXPECT_EQ(comparable(values), comparable(grid.values));
  gridCloseLayer(header.id);

  int id = gridOpenLayer(folder.path("a.asc"), LayerMode::input);
  consoleFlush();
  testing::internal::CaptureStdout();
  read_header_echo(id, "a.asc");
  consoleFlush();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\nReading Header for: a.asc\nNumber Rows:           2\nNumber Columns:           1\n"
            "X LL Corner:        1234.500\nY LL Corner:          20.000\nCell Size:     2.500\n"
            "NODATA_value:     -999.000\n");
  gridCloseLayer(id);
}

TEST(GridFilesWithProjection, KeepTogetherWhenANameIsTaken) {
  const TemporaryFolder folder;
  gridInitialise();
  const Grid grid({.rows = 1, .columns = 1, .xll = 0, .yll = 0, .dx = 1, .dy = 1}, 0);
  for (const std::string_view projection : {"PROJCS[1]", "PROJCS[2]"})
    write_grid_file(GRID_FORMAT_ASC, folder.path("a"), grid, projection);
  EXPECT_EQ(folder.read("a.prj"), "PROJCS[1]\n");
  EXPECT_EQ(folder.read("a_2.prj"), "PROJCS[2]\n");
  EXPECT_TRUE(folder.has("a_2.asc"));
}

}  // namespace
}  // namespace vortan::test
