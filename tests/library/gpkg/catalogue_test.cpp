/*
 * Builds a small geopackage and then asks about its tables, extents and times of change by file
 * name.
 */
#include "library/gpkg/catalogue.h"

#include <gtest/gtest.h>

#include "common/gpkg/metadata.h"
#include "support/program.h"

namespace vortan {

TEST(GpkgCatalogue, TellsWhatTablesThereAreWhereTheyLieAndWhenTheyChanged) {
  const test::TemporaryFolder folder;
  const std::string file = folder.path("x.gpkg");
  {
    // The block closes the database before the queries below open the file by name.
    const SQLITE_DATABASE database(file, SQLITE_DATABASE::Access::update);
    gpkgCreateMetadataTables(database);
    gpkgWriteDefaultSrs(database);
    database.execute("CREATE TABLE Roads (fid INTEGER PRIMARY KEY)");
    database.execute(
        "INSERT INTO gpkg_contents (table_name, data_type, srs_id, min_x, min_y, max_x, max_y, "
        "last_change) VALUES ('depth', '2d-gridded-coverage', -1, 1, 2, 3, 4, "
        "'1970-01-02T00:00:00.000Z')");
  }
  EXPECT_TRUE(gpkgTableExists(file, "ROADS"));
  // The layer depth is just a row of gpkg_contents here; no table of that name was created.
  EXPECT_FALSE(gpkgTableExists(file, "depth"));
  EXPECT_FALSE(gpkgTableExists(folder.path("missing.gpkg"), "roads"));

  const auto extent = gpkgReadExtent(file + " >> depth");
  ASSERT_TRUE(extent);
  // The row was inserted as min_x, min_y, max_x, max_y, so 1 and 3 belong to x.
  EXPECT_EQ(extent->minX, 1);
  EXPECT_EQ(extent->maxX, 3);
  EXPECT_EQ(extent->minY, 2);
  EXPECT_EQ(extent->maxY, 4);
  EXPECT_GT(gpkgLastChange(file + " >> depth"), 0);
}

}  // namespace vortan
