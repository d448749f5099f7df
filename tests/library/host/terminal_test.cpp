/*
 * Checks the folder for a user's logs and what reaches a terminal when names hold control
 * characters.
 */
#include "library/host/terminal.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include "host/console.h"

namespace vortan::test {

TEST(Terminal, NamesTheFolderOfTheUsersLogs) {
  std::string folder;
  setenv("PROGRAMDATA", "/var/lib", 1);
  setenv("USERNAME", "user1", 1);
  EXPECT_TRUE(VNUSERLOGFOLDER(folder));
  EXPECT_EQ(folder, "/var/lib/VORTAN/log/user1");
  unsetenv("PROGRAMDATA");
  EXPECT_FALSE(VNUSERLOGFOLDER(folder));
  // On failure the text is overwritten too, so callers must look at the result.
  EXPECT_EQ(folder, "Do not use");
  unsetenv("USERNAME");
}

// A file's name may tell a terminal to type, or to hide what follows.
TEST(Terminal, ObeysTheLibraryButNoNames) {
  int terminal = -1;
  const pid_t process = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (process < 0) GTEST_SKIP() << "needs a terminal";
  const std::string name = "\x1B[8mZ\u00fcrich \u20ac\u009b8m";
  if (process == 0) {
    VNSETCONSOLETITLE(name);
    print(name);
    consoleError(name);
    // Leaves the child at once, without running the rest of the tests a second time.
    _exit(0);
  }
  std::string shown;
  char bytes[256];
  // Read before waiting, since a child blocked on a full terminal buffer would never exit.
  for (ssize_t count; (count = read(terminal, bytes, sizeof bytes)) > 0;)
    shown.append(bytes, static_cast<std::size_t>(count));
  waitpid(process, nullptr, 0);
  close(terminal);
  // U+009B takes two bytes in UTF-8 and so becomes two question marks.
  const std::string harmless = "?[8mZ\u00fcrich \u20ac??8m";
  EXPECT_EQ(shown, "\x1B]0;" + harmless + "\a" + harmless + harmless + "\r\n");
}

}  // namespace vortan::test
