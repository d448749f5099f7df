#include "library/files/paths.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(LibraryPaths, GiveTheirParts) {
  EXPECT_EQ(pathBaseNameBeforeLastUnderscore("r/Run_A_h.asc"), "Run_A");
  EXPECT_EQ(pathUpLevels("/a/b/c", 2), "/a/");
}

}  // namespace vortan
