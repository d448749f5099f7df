/*
 * Checks how a run picks output names that don't overwrite its inputs or its earlier outputs.
 * Inputs and names typed by the user are noted first; claimOutputName then gives the wanted name
 * or one with a number added. The notes are shared by the process, so tests call forgetClaims to
 * start from none.
 */
#include "common/files/claims.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "common/files/run.h"
#include "support/program.h"

namespace vortan::test {

TEST(Claims, SecondOutputOfARunGetsItsOwnName) {
  const TemporaryFolder folder;
  forgetClaims();
  EXPECT_EQ(claimOutputName(folder.path("a.asc")), folder.path("a.asc"));
  // ./a.asc leads to the same place as a.asc and so counts as taken; the folder stays as written.
  EXPECT_EQ(claimOutputName(folder.path("./a.asc")), folder.path("./a_2.asc"));
  EXPECT_EQ(claimOutputName(folder.path("a.asc")), folder.path("a_3.asc"));
  // Names differ also in a folder that can't be searched.
  std::filesystem::create_directory_symlink("loop", folder.path("loop"));
  // The link points to itself, so no path through it can be resolved. The two names must still not
  // be taken for one.
  for (const std::string name : {"loop/a.asc", "loop/b.asc"})
    EXPECT_EQ(claimOutputName(folder.path(name)), folder.path(name));
}

TEST(Claims, OnlyTypedNamesReplaceWhatIsRead) {
  // roads.mid holds back roads.mif, as the two belong together. A typed net.inp.shp puts the
  // number behind that stem: net.inp_2_L.shp. A typed name may replace its input, but a typed
  // x.gpkg alone doesn't free its layer.
  const struct {
    const char* input;
    const char* typed;
    const char* wanted;
    const char* given;
  } cases[] = {
      {"a.asc", "b.asc", "./a.asc", "./a_2.asc"},
      {"a.asc", "a.asc", "./a.asc", "./a.asc"},
      {"roads.mid", "", "roads.mif", "roads_2.mif"},
      {"net.inp_L.dbf", "net.inp.shp", "net.inp_L.shp", "net.inp_2_L.shp"},
      {"run.nc >> depth", "", "run.nc", "run_2.nc"},
      {"run.nc", "run.nc", "run.nc", "run.nc"},
      {"run.nc", "run.nc >> wet", "run.nc", "run.nc"},
      {"x.gpkg >> a", "x.gpkg", "x.gpkg >> A", "x.gpkg >> A_2"},
      {"x.gpkg >> a", "x.gpkg >> a", "x.gpkg >> a", "x.gpkg >> a"},
      {"x.gpkg", "x.gpkg", "x.gpkg >> x", "x.gpkg >> x_2"},
      {"x.gpkg", "", "x.gpkg >> a", "x.gpkg >> a"},
  };
  for (const auto& test : cases) {
    forgetClaims();
    noteInput(test.input);
    noteTypedOutput(test.typed);
    EXPECT_EQ(claimOutputName(test.wanted), test.given) << test.input << ", " << test.typed;
    EXPECT_EQ(isTypedByLayer("./run.nc"), std::string_view(test.typed) == "run.nc >> wet");
  }
}

TEST(Claims, ARuleKeepsWhatOthersMade) {
  forgetClaims();
  noteTypedOutput("typed.csv");
  noteTypedOutput("x.gpkg >> typed");
  // The rule gives a reason to refuse a name, or an empty text to allow it. It notes an input
  // while the claim is under way, so claiming must cope with changed notes.
  const KeepRule keepsFirst = [](const std::string& name) {
    noteInput("seen_2.csv");  // as an opener does
    return name.find("_2") == std::string::npos ? "was made by somebody else" : "";
  };
  EXPECT_EQ(claimOutputName("a.csv", keepsFirst), "a_2.csv");
  EXPECT_EQ(claimOutputName("typed.csv", keepsFirst), "typed.csv");
  // Unlike a typed file, a typed layer is still put to the rule.
  EXPECT_EQ(claimOutputName("x.gpkg >> typed", keepsFirst), "x.gpkg >> typed_2");
}

TEST(Claims, NamesEndBeforeNoZeroByte) {
  // The length 7 keeps the zero byte in the view; without it the literal would end after x.
  EXPECT_THROW(claimOutputName(std::string_view("x\0y.csv", 7)), RunEnd);
}

}  // namespace vortan::test
