#include "common/gpkg/reference.h"

#include <gtest/gtest.h>

#include "common/sqlite/database.h"
#include "support/program.h"

namespace vortan {

TEST(GpkgReference, NamesTheTablesOfOutputs) {
  const struct {
    const char* name;
    const char* suffix;
    GPKG_NAME result;
    const char* layer;
  } cases[] = {
      {" x.gpkg >> roads ", "P", GPKG_NAME::reference, "roads_P"},
      {"x.gpkg", "", GPKG_NAME::reference, "x"},
      {"roads.shp", "P", GPKG_NAME::other, ""},
      {"x.gpkg >> ", "P", GPKG_NAME::erroneous, ""},
      {"x.gpkg >> a && b", "", GPKG_NAME::erroneous, "a && b"},
      {"x.gpkg >> use all", "", GPKG_NAME::erroneous, "use all"},
  };
  for (const auto& test : cases) {
    LayerReference reference;
    EXPECT_EQ(gpkgParseLayerReference(test.name, reference, test.suffix), test.result) << test.name;
    EXPECT_EQ(reference.layer, test.layer);
  }
}

TEST(GpkgReference, ListsLayers) {
  const test::TemporaryFolder folder;
  const std::string file = folder.path("x.gpkg");
  {
    const SQLITE_DATABASE database(file, SQLITE_DATABASE::Access::update);
    for (const char* table : {"roads", "Gpkg_contents", "rtree_roads_geom", "gpkg"})
      database.execute(std::string("CREATE TABLE ") + table + "(a)");
  }
  LayerReference reference;
  std::vector<std::string> layers;
  gpkgParseLayerReference(file + " >> a &&  && b c", reference, {}, &layers);
  EXPECT_EQ(layers, (std::vector<std::string>{"a", "b c"}));
  gpkgParseLayerReference(file + " >> USE ALL", reference, {}, &layers);
  EXPECT_EQ(layers, (std::vector<std::string>{"roads", "gpkg"}));
}

TEST(GpkgReference, CompletesNamesFromTheDefaultDatabase) {
  const struct {
    const char* name;
    const char* database;
    const char* expected;
  } cases[] = {{"roads", "run.gpkg", "run.gpkg >> roads"},
               {"gis/roads", "run.gpkg", "run.gpkg >> roads"},
               {"roads.shp", "run.gpkg", "roads.shp"},
               {"roads", "run.db", "roads"},
               {"roads", "", "roads"}};
  for (const auto& test : cases) {
    std::string name = test.name;
    gpkgApplyDefaultDatabase(name, test.database);
    EXPECT_EQ(name, test.expected);
  }
}

}  // namespace vortan
