/*
 * Writes a set of coordinate systems in the forms that GIS files use and compares each with each.
 * Two projections lie elsewhere only if both are known and stand for different systems.
 */
#include "common/gis/projection.h"

#include <gtest/gtest.h>
#include <ogr_spatialref.h>

namespace vortan::test {
namespace {

struct Written {
  int code;  // 0: without a projection
  GisProjection projection;
};

std::string wkt(const OGRSpatialReference& system, const char* form) {
  const char* const options[] = {form, nullptr};
  char* text = nullptr;
  system.exportToWkt(&text, options);
  // GDAL allocates the text, so it is copied before being freed.
  const std::string copy(text);
  CPLFree(text);
  return copy;
}

std::string coordSys(const OGRSpatialReference& system) {
  char* text = nullptr;
  system.exportToMICoordSys(&text);
  // The bounds are part of a .mif line but must not make it differ from the same system in a .prj
  // file.
  const std::string line = std::string("CoordSys ") + text + " Bounds (0, 0) (9, 9)";
  CPLFree(text);
  return line;
}

}  // namespace

// As GDAL writes them into .prj files, GeoPackages and .mif files.
TEST(Projection, LiesElsewhereOnlyWhenItIsAnotherSystem) {
  std::vector<Written> all{
      {0, {}}, {0, {.wkt = "undefined"}}, {0, {.coordSys = std::string(nonEarthCoordSys)}}};
  // 28356 and 7856 share zone and grid and differ in the datum alone.
  for (const int code : {28355, 28356, 7856, 32633, 27700, 2193, 4326, 3857, 2154, 31370, 28992}) {
    OGRSpatialReference system;
    ASSERT_EQ(system.importFromEPSG(code), OGRERR_NONE);
    for (const char* form : {"FORMAT=WKT1_ESRI", "FORMAT=WKT1_GDAL"})
      all.push_back({code, {.wkt = wkt(system, form)}});
    all.push_back({code, {.coordSys = coordSys(system)}});
  }
  for (const Written& a : all)
    for (const Written& b : all)
      EXPECT_EQ(liesElsewhere(a.projection, b.projection),
                a.code != b.code && a.code != 0 && b.code != 0)
          << a.projection.wkt << a.projection.coordSys << "\n"
          << b.projection.wkt << b.projection.coordSys;
}

}  // namespace vortan::test
