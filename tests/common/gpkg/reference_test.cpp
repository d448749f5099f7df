#include "common/gpkg/reference.h"

#include <gtest/gtest.h>

#include "common/gpkg/database.h"
#include "support/program.h"

namespace vortan {

TEST(GpkgReference, NamesTheTablesOfOutputs) {
  EXPECT_EQ(gpkgParseLayerReference(" x.gpkg >> roads ", "P").layer, "roads_P");
  EXPECT_EQ(gpkgParseLayerReference("x.gpkg").layer, "x");
  EXPECT_EQ(gpkgParseLayerReference("roads.shp", "P").layer, "");
  for (const char* name : {"x.gpkg >> a && b", "x.gpkg >> use all"})
    EXPECT_THROW(gpkgParseLayerReference(name), GpkgError) << name;
}

TEST(GpkgReference, ListsLayers) {
  const test::TemporaryFolder folder;
  const std::string file = folder.path("x.gpkg");
  {
    const SQLITE_DATABASE database(file, SQLITE_DATABASE::Access::update);
    for (const char* table : {"roads", "Gpkg_contents", "rtree_roads_geom", "gpkg"})
      database.execute(std::string("CREATE TABLE ") + table + "(a)");
  }
  std::vector<std::string> layers;
  gpkgParseLayerReference(file + " >> a &&  && b c", {}, &layers);
  EXPECT_EQ(layers, (std::vector<std::string>{"a", "b c"}));
  gpkgParseLayerReference(file + " >> USE ALL", {}, &layers);
  EXPECT_EQ(layers, (std::vector<std::string>{"roads", "gpkg"}));
}

}  // namespace vortan
