/*
 * Starts each program without arguments, in a fresh folder, and expects its build line; a failure
 * names the program.
 */
#include "support/program.h"

#include <gtest/gtest.h>

namespace vortan::test {

TEST(Programs, ShowTheirBuild) {
  for (const char* program : {"cellmorph", "resultcast", "stormseries", "drainlay", "stringlay",
                              "facetmill", "reachlay", "stationpack"}) {
    const TemporaryFolder folder;
    EXPECT_TRUE(runIn(folder, program, {}).printed("Build: 2027.0.0")) << program;
  }
}

}  // namespace vortan::test
