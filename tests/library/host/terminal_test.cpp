#include "library/host/terminal.h"

#include <gtest/gtest.h>
#include <stdlib.h>

namespace vortan::test {

TEST(Terminal, NamesTheFolderOfTheUsersLogs) {
  std::string folder;
  setenv("PROGRAMDATA", "/var/lib", 1);
  setenv("USERNAME", "user1", 1);
  EXPECT_TRUE(VNUSERLOGFOLDER(folder));
  EXPECT_EQ(folder, "/var/lib/VORTAN/log/user1");
  unsetenv("PROGRAMDATA");
  EXPECT_FALSE(VNUSERLOGFOLDER(folder));
  EXPECT_EQ(folder, "Do not use");
  unsetenv("USERNAME");
}

}  // namespace vortan::test
