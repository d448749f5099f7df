/*
 * Fills a new GeoPackage with a coordinate system, a feature table and the entry of a raster, then
 * asks the catalogue functions about them. Tables are named as "file >> table", and upper and
 * lower case don't matter.
 */
#include "common/gpkg/catalogue.h"

#include <gtest/gtest.h>

#include "support/program.h"

namespace vortan {

TEST(GpkgCatalogue, AnswersFromTheTablesOfTheFile) {
  const test::TemporaryFolder folder;
  const std::string file = folder.path("x.gpkg");
  {
    // The database is closed at the end of this block, before the functions below open the file
    // themselves.
    const SQLITE_DATABASE database(file, SQLITE_DATABASE::Access::update);
    gpkgCreateMetadataTables(database);
    gpkgWriteDefaultSrs(database);
    gpkgWriteProjection(database, {"Grid", 7, "EPSG", 28355, "PROJCS[...]", "a grid"});
    database.execute("CREATE TABLE Roads (fid INTEGER PRIMARY KEY, geom POINT)");
    database.execute(
        "INSERT INTO gpkg_geometry_columns VALUES ('Roads', 'geom', 'POINT', 7, 0, 0)");
    // The entry for depth has no table behind it, so its kind and extent are known although the
    // table doesn't exist.
    for (const char* row : {"'Roads', 'features', 7", "'depth', '2d-gridded-coverage', -1"})
      database.execute(std::string("INSERT INTO gpkg_contents (table_name, data_type, srs_id, "
                                   "min_x, min_y, max_x, max_y, last_change) VALUES (") +
                       row + ", 1, 2, 3, 4, '1970-01-02T00:00:00.000Z')");
  }
  const GPKG_SRS srs = gpkgReadProjection(file + " >> roads");
  EXPECT_EQ(
      srs.srs_name + "|" + srs.organization + "|" + srs.definition + "|" + srs.definition_12_063,
      "Grid|EPSG|PROJCS[...]|undefined");
  EXPECT_EQ(srs.srs_id, 7);
  EXPECT_EQ(srs.organization_coordsys_id, 28355);
  EXPECT_THROW(gpkgReadProjection(file + " >> rivers"), GpkgError);

  EXPECT_EQ(gpkgTableDataType(file + " >> roads"), GpkgKind::features);
  EXPECT_EQ(gpkgTableDataType(file + " >> depth"), GpkgKind::raster);
  EXPECT_EQ(gpkgTableDataType("roads.shp"), GpkgKind::any);

  EXPECT_TRUE(gpkgTableExists(file, "ROADS"));
  EXPECT_FALSE(gpkgTableExists(file, "depth"));
  EXPECT_FALSE(gpkgTableExists(folder.path("missing.gpkg"), "roads"));

  const auto extent = gpkgReadExtent(file + " >> depth");
  ASSERT_TRUE(extent);
  EXPECT_EQ(extent->minX, 1);
  EXPECT_EQ(extent->maxX, 3);
  EXPECT_EQ(extent->minY, 2);
  EXPECT_EQ(extent->maxY, 4);
  // The date written above is one day after the start of 1970, so the time read from it must be
  // above 0.
  EXPECT_GT(gpkgLastChange(file + " >> depth"), 0);
}

TEST(GpkgCatalogue, ReadsASystemFromFiveParts) {
  // Quotes around the whole text and blanks around the parts go, while quotes and commas within a
  // part stay.
  const GPKG_SRS srs = gpkgParseSrsText("'MGA 55 | 28355 | EPSG | 28355 | PROJCS[\"a, b\"]'");
  EXPECT_EQ(srs.srs_name, "MGA 55");
  EXPECT_EQ(srs.srs_id, 28355);
  EXPECT_EQ(srs.definition, "PROJCS[\"a, b\"]");
  EXPECT_THROW(gpkgParseSrsText("a|1|b|2"), GpkgError);
  // There are five parts, but the second has to be a number.
  EXPECT_THROW(gpkgParseSrsText("a|x|b|2|c"), GpkgError);
}

}  // namespace vortan
