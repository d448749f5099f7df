/*
 * Checks how a typed data name is split into stem, extension and layer, and how related names are
 * built from it. The constructor ends the run on bad syntax, while DataName::read reports the same
 * through a string. Comparison goes by the place a name leads to and not by its spelling.
 */
#include "common/files/data_name.h"

#include <gtest/gtest.h>

#include "common/files/run.h"

namespace vortan {

TEST(DataName, TakesNamesApart) {
  // The extension starts at the last dot, even in depth_cd0.1. A geopackage without a layer gets
  // its stem as layer, so inputs.gpkg has the layer inputs. Folders named like geopackages don't
  // count, and in roads.shp >> a the layer part stays with the extension, as shapefiles have no
  // layers.
  const struct {
    const char* typed;
    const char* stem;
    const char* extension;
    const char* layer;
  } cases[] = {
      {"out/dem.ASC ", "out/dem", ".ASC", ""},
      {"depth_cd0.1", "depth_cd0", ".1", ""},
      {"inputs.gpkg", "inputs", ".gpkg", "inputs"},
      {"run.nc >>depth", "run", ".nc", "depth"},
      {R"(C:\a\B.GPKG >>  Main Roads )", R"(C:\a\B)", ".GPKG", "Main Roads"},
      {"my.data/x.gpkg >> v1.gpkg", "my.data/x", ".gpkg", "v1.gpkg"},
      {"old.gpkg/x.gpkg", "old.gpkg/x", ".gpkg", "x"},
      {"old.gpkg/roads.shp", "old.gpkg/roads", ".shp", ""},
      {"run.gpkg old/dem.asc", "run.gpkg old/dem", ".asc", ""},
      {"old.gpkg.mif", "old.gpkg", ".mif", ""},
      {"results/.asc", "results/", ".asc", ""},
      {"roads.shp >> a", "roads", ".shp >> a", ""},
      {"", "", "", ""},
  };
  for (const auto& test : cases) {
    const DataName name(test.typed);
    EXPECT_EQ(name.stem, test.stem) << test.typed;
    EXPECT_EQ(name.extension, test.extension) << test.typed;
    EXPECT_EQ(name.layer, test.layer) << test.typed;
  }
}

TEST(DataName, TellsWhatIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"x.gpkg > a", "ERROR 0644 - geopackage must use double '>' to reference layers: x.gpkg > a"},
      {"x.nc > a", "ERROR 0637 - netcdf must use double '>' to reference layers: x.nc > a"},
      {"x.gpkg >> ", "ERROR 0645 - Could not determine layer name, please check syntax"},
      {"x.gpkg|layername=a",
       "ERROR 0645 - Could not determine layer name, please check syntax\n"
       "Please use \" >> \" instead of \"|layername=\""},
  };
  for (const auto& [typed, message] : cases) {
    // read fills the text and returns a name without a layer, so a caller can go on; the
    // constructor throws for the same input.
    std::string error;
    EXPECT_EQ(DataName::read(typed, error).layer, "");
    EXPECT_EQ(error, message);
    EXPECT_THROW(DataName{typed}, RunEnd) << typed;
  }
}

TEST(DataName, NamesWhatGoesWithIt) {
  // with adds to the layer if there is one, else to the stem; inFile adds to the file, and beside
  // to both. So a/run.nc >> max gives max_x, run_x.nc or the two together. base joins stem and
  // layer by an underscore, turns a slash in the layer into one, and leaves out a geopackage layer
  // named like its stem. Only beside writes .MIF in small letters.
  const struct {
    const char* name;
    const char* base;
    const char* with;
    const char* inFile;
    const char* beside;
  } cases[] = {
      {"a/d.asc", "a/d", "a/d_x.asc", "a/d.asc", "a/d_x.asc"},
      {"ROADS.MIF", "ROADS", "ROADS_x.MIF", "ROADS.MIF", "ROADS_x.mif"},
      {"a/run.nc >> max", "a/run_max", "a/run.nc >> max_x", "a/run_x.nc >> max",
       "a/run_x.nc >> max_x"},
      {"run.nc >> run_max", "run_run_max", "run.nc >> run_max_x", "run_x.nc >> run_max",
       "run_x.nc >> run_max_x"},
      {"Roads.gpkg >> roads", "Roads", "Roads.gpkg >> roads_x", "Roads_x.gpkg >> roads",
       "Roads_x.gpkg >> roads_x"},
      {"a/run.nc >> q m3/s", "a/run_q m3_s", "a/run.nc >> q m3/s_x", "a/run_x.nc >> q m3/s",
       "a/run_x.nc >> q m3/s_x"},
  };
  for (const auto& test : cases) {
    const DataName name = test.name;
    EXPECT_EQ(name.text(), test.name);
    EXPECT_EQ(name.base(), test.base);
    EXPECT_EQ(name.with("_x").text(), test.with);
    EXPECT_EQ(name.inFile("_x").text(), test.inFile);
    EXPECT_EQ(name.beside("_x").text(), test.beside);
  }
}

TEST(DataName, IsThePlaceToWhichItLeads) {
  // Backslashes and dots are resolved, the layer left out on one side is run, and geopackage
  // layers ignore case. netCDF variables don't, as the next line shows.
  EXPECT_EQ(DataName("run.gpkg"), DataName(R"(.\x\..\run.gpkg >> RUN)"));
  EXPECT_NE(DataName("run.nc >> Depth"), DataName("run.nc >> depth"));
  EXPECT_NE(DataName("run.asc"), DataName("run.flt"));
}

}  // namespace vortan
