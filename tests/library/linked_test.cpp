// The programs of tests/linked, which have no more of the suite than any other that links it.
#include <gtest/gtest.h>

#include "support/grids.h"

namespace vortan::test {
namespace {

TEST(LinkedPrograms, TranslateProjections) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  ASSERT_EQ(std::system(("cd '" + folder.path() +
                         "' && gdal_translate -q -ot Float32 -a_srs EPSG:28356 a.asc a.tif")
                            .c_str()),
            0);
  const ProgramResult run = runIn(folder, "linked", {"a.tif", "b.asc"});
  EXPECT_EQ(run.status, 0);
  EXPECT_TRUE(folder.read("b.prj").starts_with("PROJCS[\"GDA_1994_MGA_Zone_56\"")) << run.output;
}

TEST(LinkedPrograms, MayUseTheGdalPartAlone) {
  EXPECT_EQ(runIn(TemporaryFolder(), "linked_gdal", {}).status, 0);
}

}  // namespace
}  // namespace vortan::test
