#include "common/files/paths.h"

#include <gtest/gtest.h>

#include "support/program.h"

namespace vortan::test {

namespace {

struct Case {
  std::string (*function)(std::string_view);
  std::string_view path;
  std::string_view result;
};

}  // namespace

TEST(Paths, AreSplit) {
  const Case cases[] = {
      {pathFolder, "gis\\in/a.txt", "gis\\in/"},
      {pathFolder, "file.txt", ""},
      {pathFileName, "gis\\file.txt", "file.txt"},
      {pathExtension, "C:\\dir.old\\file", ""},
      {pathExtension, "x.TXT", ".txt"},
      {pathExtensionKeepCase, "x.TXT", ".TXT"},
      {pathStripExtension, ".txt", ".txt"},
      {pathStripExtension, "a.b/c", "a.b/c"},
      {pathBaseName, "C:\\a\\.cfg", ".cfg"},
      {pathBaseName, ".cfg", ""},
      {pathBaseName, "a.b\\c", "c"},
      {pathBaseName, "/data/run.v2.asc", "run.v2"},
      {pathAfterLastUnderscore, "C:\\r\\Run_A_h.asc", "_h"},
      {pathAfterLastUnderscore, "r_1/run.asc", ""},
      {pathBeforeLastUnderscore, "r/Run_A_h.asc", "r/Run_A"},
      {pathBeforeLastUnderscore, "r_1/run.asc", "r_1/run"},
      {pathBaseNameBeforeLastUnderscore, "r/Run_A_h.asc", "Run_A"},
      {pathStripTrailingSeparator, "a/b/", "a/b"},
      {pathStripTrailingSeparator, "name", ""},
  };
  for (const Case& c : cases) EXPECT_EQ(c.function(c.path), c.result) << c.path;
}

TEST(Paths, AreNormalised) {
  const Case cases[] = {
      {pathNormalise, "..\\..\\x", "../../x"},
      {pathNormalise, "../../a/../x", "../../x"},
      {pathNormalise, "/a/b/../../c", "/c"},
      {pathNormalise, "/../a/../x", "/../x"},
      {pathNormalise, "a/./../b", "b"},
      {pathNormalise, "./../b", "../b"},
      {pathNormalise, "./b", "./b"},
      {pathNormalise, "./a/../../b", "../b"},
      {pathNormalise, ".//../b", "../b"},
      {pathNormalise, "//a/b//../c", "//a/c"},
      {pathNormalise, "/data//gis///x", "/data/gis/x"},
      {pathNativeSeparators, "\\\\server\\share ", "\\\\server/share"},
      {pathNormalise, "runs\\ a.asc ", "runs/ a.asc"},
      {pathCollapseDoubledSeparators, "gis\\\\in//a.txt", "gis\\in/a.txt"},
      {pathCollapseDoubledSeparators, "//server/x", "//server/x"},
  };
  for (const Case& c : cases) EXPECT_EQ(c.function(c.path), c.result) << c.path;
}

TEST(Paths, ResolveAgainstAFolder) {
  const std::string_view cases[][3] = {
      {"", "", "."},
      {"/base", "", "/base"},
      {"", "a.txt", "a.txt"},
      {"C:\\base\\", "sub/x.txt", "C:/base/sub/x.txt"},
      {"/base", "D:\\x", "D:/x"},
      {"/base", "/x", "/x"},
      {"/base", "run 12:30.csv", "/base/run 12:30.csv"},
      {"/a/b", "..\\c.txt", "/a/c.txt"},
      {"/a", ".\\c.txt", "/a/c.txt"},
  };
  for (const auto& [base, name, result] : cases) EXPECT_EQ(pathResolve(base, name), result);
}

TEST(Paths, TakeNamesFromData) {
  EXPECT_EQ(asFileBelow("csv\\12\" Weir?"), "csv/12_ Weir_");
  EXPECT_EQ(asFileBelow("C:\\csv\\Weir"), "C__csv_Weir");
  EXPECT_EQ(asFileBelow("Weir 3 / left"), "Weir 3 _ left");
  EXPECT_EQ(asFileBelow("../Weir"), ".._Weir");
}

TEST(Paths, RelateToEachOther) {
  EXPECT_EQ(pathRelative("C:\\proj\\model\\runs\\run1.dez", "C:\\proj\\gis\\layer.shp"),
            "../../gis/layer.shp");
  EXPECT_EQ(pathRelative("runs/a.qgs", "gis/layer.shp"), "../gis/layer.shp");
  EXPECT_EQ(pathRelative("a.qgs", std::filesystem::absolute("gis/layer.shp").string()),
            "gis/layer.shp");
  EXPECT_EQ(pathRelative("/p/Runs/a.qgs", "/p/runs/layer.shp"), "../runs/layer.shp");
  EXPECT_EQ(pathRelative("/p/s/../gis/a.shp", "/p/gis/csv/x.csv"), "csv/x.csv");
  EXPECT_EQ(
      pathRelative("../../gis/a.shp", "../run/x.csv"),
      "../" + std::filesystem::current_path().parent_path().filename().string() + "/run/x.csv");
  EXPECT_EQ(pathCommonFolder("/p/gis/a", "/p/gis2/b"), "/p/");
  EXPECT_TRUE(pathSame("C:\\A", "c:/a/"));
  EXPECT_TRUE(pathSame("a.txt", "A.TXT"));
  EXPECT_FALSE(pathSame("a.txt", "a.txt2"));
  EXPECT_EQ(pathUpLevels("/a/b/c", 2), "/a/");

  std::string drive = "d:\\m\\x.csv";
  EXPECT_FALSE(pathCopyTreeName(drive));
  EXPECT_EQ(drive, "D Drive/m/x.csv");
  std::string absolute = "/m/x.csv";
  EXPECT_FALSE(pathCopyTreeName(absolute));
  EXPECT_EQ(absolute, "m/x.csv");
}

TEST(Paths, CreateFolders) {
  const TemporaryFolder folder;
  std::string message;
  EXPECT_FALSE(pathCreateFolder(folder.path("a\\b/c"), false, message));
  EXPECT_TRUE(pathCreateFolder(folder.path("a\\b/c"), true, message));
  EXPECT_TRUE(pathCreateFolder(folder.path("a/b/c/"), false, message));
  folder.write("file", "");
  EXPECT_FALSE(pathCreateFolder(folder.path("file/below"), true, message));
  EXPECT_TRUE(message.starts_with("Could not create directory: " + folder.path("file/")))
      << message;
}

TEST(FindInputFile, CorrectsLetterCaseWhenOneFileFits) {
  const TemporaryFolder folder;
  folder.write("Grid.PRJ", "");
  EXPECT_EQ(findInputFile(folder.path("grid.prj")), folder.path("Grid.PRJ"));
  folder.write("GRID.prj", "");
  EXPECT_EQ(findInputFile(folder.path("grid.prj")), "");
  folder.write("grid.prj", "");
  EXPECT_EQ(findInputFile(folder.path("grid.prj")), folder.path("grid.prj"));
  EXPECT_EQ(findInputFile(folder.path()), "") << "a folder is no input file";
  folder.write("\xC3\x84 1/\xC3\x9C.asc", "");
  EXPECT_EQ(findInputFile(folder.path("\xC3\xA4 1/\xC3\xBC.ASC")),
            folder.path("\xC3\x84 1/\xC3\x9C.asc"));
  EXPECT_EQ(findInputFile(folder.path("\xE4 1/\xDC.asc")), folder.path("\xC3\x84 1/\xC3\x9C.asc"))
      << "typed in ANSI";

  folder.write("gis/Towns/Roads.shp", "");
  EXPECT_EQ(findInputFile(folder.path("GIS\\towns\\roads.shp")),
            folder.path("gis/Towns/Roads.shp"));
  folder.write("GIS/towns/other.shp", "");
  EXPECT_EQ(findInputFile(folder.path("GIS\\towns\\roads.shp")),
            folder.path("gis/Towns/Roads.shp"));
}

TEST(ExpandWildcards, SortsFilesWithoutRegardToCase) {
  const TemporaryFolder folder;
  for (const char* name : {"run_B.asc", "run_a.asc", "run_C.ASC", "run_\xC3\xA9.asc", ".run_x.asc",
                           "run_a.asc.prj", "run_dir.asc/file"}) {
    folder.write(name, "");
  }
  const auto expand = [&folder](std::string_view pattern) {
    std::string names;
    for (const std::string& name : expandWildcards(folder.path(pattern))) {
      names += pathFileName(name) + " ";
    }
    return names;
  };
  EXPECT_EQ(expand("run_?.asc"), "run_a.asc run_B.asc run_C.ASC run_\xC3\xA9.asc ");
  EXPECT_EQ(expand("*.prj"), "run_a.asc.prj ");
  EXPECT_EQ(expand("*none*"), "");
  EXPECT_EQ(expand("RUN_DIR.asc\\*"), "file ");
  EXPECT_EQ(expand("plain"), "plain ");
}

}  // namespace vortan::test
