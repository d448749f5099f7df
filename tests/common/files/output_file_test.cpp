#include "common/files/output_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "common/files/file_unit.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/session.h"

namespace vortan::test {

namespace fs = std::filesystem;
using Access = FileUnit::Access;

TEST(OutputFile, ReplacesOnlyWhenWhole) {
  const TemporaryFolder folder;
  folder.write("a.txt", "old\n");
  chmod(folder.path("a.txt").c_str(), 0640);
  fs::create_symlink("a.txt", folder.path("link"));
  {
    FileUnit input, output;
    ASSERT_TRUE(input.open(folder.path("a.txt"), Access::read));
    ASSERT_TRUE(output.open(folder.path("link"), Access::replace));
    output.writeLine("given up");
  }
  EXPECT_EQ(folder.read("a.txt"), "old\n");
  EXPECT_EQ(folder.names().size(), 2u) << "a temporary file is left";

  FileUnit input, output;
  std::string_view line;
  ASSERT_TRUE(input.open(folder.path("a.txt"), Access::read));
  ASSERT_TRUE(output.open(folder.path("link"), Access::replace));
  output.writeLine("new");
  EXPECT_EQ(folder.read("a.txt"), "old\n");
  EXPECT_TRUE(output.close());
  EXPECT_TRUE(input.readLine(line));
  EXPECT_EQ(line, "old");
  EXPECT_EQ(folder.read("a.txt"), "new\n");
  EXPECT_TRUE(fs::is_symlink(folder.path("link")));
  struct stat status;
  stat(folder.path("a.txt").c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0640u);
  EXPECT_EQ(folder.names().size(), 2u);
}

// As with a file that a container has mounted, or a colleague's in a shared folder.
TEST(OutputFile, IsCopiedIntoAFileThatCannotBeReplaced) {
  const TemporaryFolder folder;
  folder.write("a.csv", "old and longer\n");
  chmod(folder.path("a.csv").c_str(), 0666);
  chmod(folder.path().c_str(), 01777);
  const ProgramResult run = session(folder, [] {
    constexpr uid_t nobody = 65534;
    if (setuid(nobody) != 0) throw RunEnd{9};
    int unit = 0;
    ENTEX_OPEN_FREE_UNIT(unit, "O ", "a.csv");
    fileUnit(unit).writeLine("new");
  });
  if (run.status == 9) GTEST_SKIP() << "needs another user";
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(folder.read("a.csv"), "new\n");
  EXPECT_EQ(folder.names().size(), 1u);
}

TEST(OutputFile, IsKeptUnderAnotherNameWhenNobodyFreesItsOwn) {
  const TemporaryFolder folder;
  folder.write("a.shp", "old");
  folder.write("a_2.dbf", "other");
  const ProgramResult run = session(folder, [] {
    int shp = 0, dbf = 0, csv = 0;
    ENTEX_OPEN_FREE_UNIT(shp, "O ", "a.shp");
    ENTEX_OPEN_FREE_UNIT(dbf, "O ", "a.dbf");
    ENTEX_OPEN_FREE_UNIT(csv, "O ", "b.csv");
    fileUnit(shp).write("new shp");
    fileUnit(dbf).write("new dbf");
    fs::create_directories("a.dbf/in the way");
    OutputSet files;
    ENTEX_CLOSE_UNIT(shp);
    ENTEX_CLOSE_UNIT(dbf);
    ENTEX_CLOSE_UNIT(csv);
    files.takeNames();
  });
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("The result is kept as \"a_3.shp\"")) << run.output;
  EXPECT_EQ(folder.names(),
            (std::vector<std::string>{"a.shp", "a_2.dbf", "a_3.dbf", "a_3.shp", "b_3.csv"}));
  EXPECT_EQ(folder.read("a.shp"), "old");
  EXPECT_EQ(folder.read("a_3.dbf"), "new dbf");
}

TEST(OutputFile, TakesTheFilesAlongThatALibraryPutsBesideIt) {
  const TemporaryFolder folder;
  for (const bool isWhole : {false, true}) {
    std::string reason;
    OutputFile output = OutputFile::withSideFiles(folder.path("a.tif"));
    for (const char* end : {"", ".aux.xml"}) {
      FileUnit file;
      ASSERT_TRUE(file.open(output.writeName() + end, Access::append));
      file.write("x");
      ASSERT_TRUE(file.close());
    }
    EXPECT_TRUE(!isWhole || output.commit(reason)) << reason;
  }
  EXPECT_EQ(folder.names(), (std::vector<std::string>{"a.tif", "a.tif.aux.xml"}));
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 2);
}

}  // namespace vortan::test
