/*
 * Checks how names of the form file >> layer are split and completed, and which files accompany a
 * grid.
 */
#include "library/grid/references.h"

#include <gtest/gtest.h>

namespace vortan {
namespace {

TEST(GridReferences, NameLayersOfNetcdfFiles) {
  const struct {
    std::string name;
    // 1 is a layer of a NetCDF file, named after the file if none is given; 0 is another file,
    // without a layer; -1 is a reference that can't be used.
    int result;
    std::string file, layer;
  } cases[] = {{"x/run.nc >> depth", 1, "x/run.nc", "depth"},
               {"x/run.nc", 1, "x/run.nc", "run"},
               {"run.asc", 0, "run.asc", ""},
               {"run.nc > depth", -1, "", ""},
               {"run.nc >> a && b", -1, "", ""},
               {"run.nc >> use all", -1, "", ""}};
  for (const auto& [name, result, file, layer] : cases) {
    DataName reference;
    EXPECT_EQ(gridParseLayerReference(name, reference), result) << name;
    if (result < 0) continue;
    EXPECT_EQ(reference.file(), file);
    EXPECT_EQ(reference.layer, layer);
  }

  std::string name = "depth";
  EXPECT_TRUE(gridCompleteLayerReference(name, " ", "run.nc"));
  EXPECT_EQ(name, "run.nc >> depth");
  // The name has its file already, so nothing is completed.
  EXPECT_FALSE(gridCompleteLayerReference(name, "other.nc"));
  name = "depth";
  // The blank was passed over above, but run.asc is not: it ends the search before run.nc.
  EXPECT_FALSE(gridCompleteLayerReference(name, "run.asc", "run.nc"));
  EXPECT_EQ(name, "depth");
}

TEST(GridReferences, KnowTheFilesOfAGrid) {
  using Names = std::vector<std::string>;
  // The flag puts the grid's own file first.
  EXPECT_EQ(gridCompanionFiles("x/a.flt", true), (Names{"x/a.flt", "x/a.hdr", "x/a.prj"}));
  EXPECT_EQ(gridCompanionFiles("a.ASC", false), Names{"a.prj"});
  EXPECT_EQ(gridCompanionFiles("a.nc", false), Names{});
}

}  // namespace
}  // namespace vortan
