/*
 * Checks how a reference to layers of a geopackage turns into a flat name, with the layers joined
 * by underscores, and into a cache file's name, with eight hex digits in their place.
 */
#include "library/gpkg/cache_names.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(GpkgCacheNames, ComeFromTheReferences) {
  const struct {
    const char *name, *flat, *file;
  } cases[] = {
      {"bc/a.gpkg >> north.xf4", "bc/a.gpkg_north.xf4", "bc/a.gpkg_5612DC5E.xf4"},
      {"a.gpkg >> b && c | d.d5.0m_T2.xf4", "a.gpkg_b_c_d.d5.0m_T2.xf4",
       "a.gpkg_01EBB1FB.d5.0m_T2.xf4"},
      {"x/a.gpkg_y/b.shp_z/c.mif.xf4", "x/a.gpkg_b_c.mif.xf4", "x/a.gpkg_C64B408D.xf4"},
      {"a.gpkg_shp north.xf4", "a.gpkg_shp north.xf4", "a.gpkg_9079E36F.xf4"},
      {"a.gpkg", "a.gpkg", "a.gpkg"},
      {"flow.csv.xf4", "flow.csv.xf4", "flow.csv.xf4"},
  };
  for (const auto& [name, flat, file] : cases) {
    EXPECT_EQ(gpkgFlattenLayerName(name), flat);
    EXPECT_EQ(gpkgXfFileName(name), file);
    // A finished file name goes through unchanged, so converting twice does no harm.
    EXPECT_EQ(gpkgXfFileName(file), file);
  }
  // The second argument replaces the layers' names, and .xf4 goes while .d5.0m stays.
  EXPECT_EQ(gpkgFlattenLayerName("a.gpkg >> b && c.d5.0m.xf4", "all"), "a.gpkg_all.d5.0m");
}

}  // namespace vortan
