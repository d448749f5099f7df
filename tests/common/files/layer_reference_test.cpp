#include "common/files/layer_reference.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(LayerReference, SplitsNames) {
  const struct {
    const char* name;
    const char* file;
    const char* layer;
  } cases[] = {
      {"inputs.gpkg", "inputs.gpkg", "inputs"},
      {"run.nc >>depth", "run.nc", "depth"},
      {R"(C:\a\B.GPKG >>  Main Roads )", R"(C:\a\B.GPKG)", "Main Roads"},
      {"my.data/x.gpkg >> v1.gpkg", "my.data/x.gpkg", "v1.gpkg"},
      {"old.gpkg/x.gpkg", "old.gpkg/x.gpkg", "x"},
      {"old.gpkg/roads.shp", "old.gpkg/roads.shp", ""},
      {"run.gpkg old/dem.asc", "run.gpkg old/dem.asc", ""},
      {"old.gpkg.mif", "old.gpkg.mif", ""},
      {"roads.shp >> a", "roads.shp >> a", ""},
      {"", "", ""},
  };
  constexpr std::string_view extensions[] = {".gpkg", ".nc"};
  for (const auto& test : cases) {
    const LayerReference reference = splitLayerReference(test.name, extensions);
    EXPECT_EQ(reference.file, test.file) << test.name;
    EXPECT_EQ(reference.layer, test.layer) << test.name;
    EXPECT_EQ(reference.error, "") << test.name;
  }
}

TEST(LayerReference, TellsWhatIsWrong) {
  const struct {
    const char* name;
    const char* error;
  } cases[] = {
      {"x.gpkg > a", "ERROR 0644 - geopackage must use double '>' to reference layers: x.gpkg > a"},
      {"x.nc > a", "ERROR 0637 - netcdf must use double '>' to reference layers: x.nc > a"},
      {"x.gpkg >> ", "ERROR 0645 - Could not determine layer name, please check syntax"},
      {"x.gpkg|layername=a",
       "ERROR 0645 - Could not determine layer name, please check syntax\n"
       "Please use \" >> \" instead of \"|layername=\""},
  };
  constexpr std::string_view extensions[] = {".gpkg", ".nc"};
  for (const auto& test : cases) {
    const LayerReference reference = splitLayerReference(test.name, extensions);
    EXPECT_EQ(reference.error, test.error);
    EXPECT_EQ(reference.layer, "");
  }
}

}  // namespace vortan
