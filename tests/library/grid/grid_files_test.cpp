/*
 * Writes a grid, stored from the south, as rows of text from the north.
 */
#include "library/grid/grid_files.h"

#include <gtest/gtest.h>

#include "support/program.h"

namespace vortan::test {
namespace {

TEST(GridRows, AreATableFromTheNorth) {
  const TemporaryFolder folder;
  Grid grid({.rows = 2, .columns = 2}, 0);
  grid.values = {1, 2.5F, -999, 1234567};
  FileUnit file;
  ASSERT_TRUE(file.open(folder.path("rows.txt"), FileUnit::Access::replace));
  write_grid_rows(grid, file);
  ASSERT_TRUE(file.close());
  // Numbers are at least ten wide, and 1234567.0000 outgrows that but keeps its separating space.
  EXPECT_EQ(folder.read("rows.txt"), "  -999.0000 1234567.0000\n     1.0000     2.5000\n");
}

}  // namespace
}  // namespace vortan::test
