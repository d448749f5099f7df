#include <gtest/gtest.h>

#include "common/files/session.h"
#include "host/console.h"
#include "support/grids.h"
#include "support/program.h"
#include "tools/cellmorph/times.h"

namespace vortan::test {
namespace {

struct Refusal {
  std::vector<std::string> arguments;
  std::string message;
};

TEST(CellmorphCommandLine, EndsWithStatus1AndSaysWhy) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  const Refusal refusals[] = {
      {{"a.asc"}, "ERROR - No operational flag specified."},
      {{"-zoom", "a.asc"}, "ERROR - Incorrect flag specified: \"-zoom\""},
      {{"-max", "-min", "a.asc"}, "ERROR - More than one operational flag specified."},
      {{"-max", "none.asc"}, "ERROR - No valid file found for input: none.asc"},
      {{"-max", "a.asc", "-out"}, "ERROR - Option \"-out\" needs a value"},
      {{"-max", "-out=m.asc", "a.asc"}, "has to stand behind a blank: \"-out=m.asc\""},
      {{"-max", "-outmax_5m", "a.asc"}, "has to stand behind a blank: \"-outmax_5m\""},
      {{"-cd", "a.asc"}, "ERROR - Unable to read value of cutoff depth"},
      {{"-cdx", "a.asc"}, "ERROR - The value of option \"-cdx\" is no number."},
      {{"-classify", "a.asc"}, "Besides those behind options, no file is named."},
      {{"-cpsd", "a.asc"}, "(e.g. cpsd500). Read argument: \"-cpsd\""},
      {{"-dif", "a.asc"}, "ERROR - More than one file requried for -dif."},
      {{"-dif", "a.asc", "b", "c", "d"}, "ERROR - More than three files specified for -dif"},
      {{"-src", "-fe", "a.asc"}, "ERROR - The src switch is only used"},
      {{"-remap", "-fb-0.1"}, "ERROR - Freeboard can not be less than 0."},
      {{"-remap", "-bd0"}, "ERROR - Buffer distance can not be less than or equal to 0."},
      {{"-statrankx"}, "should be followed by \"All\" or integer rank instead: \"x\""},
      {{"-statRank1,2"}, "integer rank instead: \"1,2\""},
      {{"-stat"}, "ERROR - Expecting  one of \"All\""},
      {{"-conv", "a.asc"}, "ERROR - a format must be specified"},
      {{"-xs", "a.asc", "-branch", "a.asc", "-branch", "a.asc"},
       "ERROR - Only one layer can be given with -branch."},
  };
  for (const Refusal& refusal : refusals) {
    const ProgramResult result = runIn(folder, "cellmorph", refusal.arguments);
    EXPECT_EQ(result.status, 1) << refusal.message;
    EXPECT_TRUE(result.printed(refusal.message)) << refusal.message << "\n" << result.output;
  }
  EXPECT_EQ(folder.names().size(), 1u);
}

TEST(CellmorphCommandLine, ReadsOptionsInEveryUsualForm) {
  const std::vector<std::vector<std::string>> forms = {
      {"-max", "a.asc", "-b", "-out", "m.asc"},
      {"-batch", "-MAXIMUM", "a.asc", "-out", "m"},
      {"/b", "/max", "a.asc", "-out", "m", "-asc"},
      {"\xEF\xBF\xBDmax", "-b", "A.ASC", "-out", "m.asc"},
      {"-b", "-max", "a.asc.", "-out", "m.asc."},
      // From a script that Windows made, with variables that are empty.
      {"-b", "\r", "-max", "a.asc", "-out", "m\r.asc\r", "\r\r", "\r"},
  };
  for (const auto& arguments : forms) {
    const TemporaryFolder folder;
    folder.write("a.asc", asciiGrid({"1 2"}));
    EXPECT_EQ(runIn(folder, "cellmorph", arguments).status, 0) << arguments[0];
    EXPECT_EQ(cellsOf(folder.path("m.asc")), (std::vector<float>{1, 2})) << arguments[0];
  }
}

TEST(CellmorphCommandLine, TakesNoInputForAnEmptyName) {
  const TemporaryFolder folder;
  const std::string first = asciiGrid({"1 2"});
  folder.write("a.asc", first);
  folder.write("b.asc", asciiGrid({"3 1"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-max", "-out", "\r", "a.asc", "b.asc"}).status, 0);
  EXPECT_EQ(folder.read("a.asc"), first);
  EXPECT_EQ(cellsOf(folder.path("a(maxmax).asc")), (std::vector<float>{3, 2}));
}

TEST(CellmorphCommandLine, SaysHowLongFilesTook) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  const ProgramResult result = runIn(folder, "cellmorph", {"-max", "-timeit", "a.asc"}, "\n");
  EXPECT_TRUE(result.printed("\nFinished.\nTime reading GRIDs: "));
  EXPECT_TRUE(result.printed("\nTime writing GRIDs: "));

  // Each run of a program that links the suite for itself.
  const ProgramResult second = session(folder, {[] {
                                                  cellmorph::runTimes() = {5, 6};
                                                },
                                                [] { printLine(cellmorph::lastWords(true)); }});
  EXPECT_TRUE(second.printed("reading GRIDs: 0.000 seconds\nTime writing GRIDs: 0.000 seconds"));
}

TEST(CellmorphCommandLine, ShowsTheTextGridsThatItReads) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-count", "a.asc"});
  EXPECT_TRUE(
      result.printed("\nTrying to open (I ) file a.asc...OK.  File Unit:1001\n"
                     "...Closed File Unit:1001\n"))
      << result.output;
}

TEST(CellmorphCommandLine, ConvertsTheGridsThatAreWhole) {
  const TemporaryFolder folder;
  for (const char* name : {"a.asc", "b.asc", "c.asc"}) folder.write(name, asciiGrid({"1 2"}));
  folder.write("b.asc", folder.read("b.asc").substr(0, 60));
  const ProgramResult run =
      runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "none.asc", "?.asc"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed(
      "ERROR - Not all inputs were converted:\n  none.asc: no such file\n  b.asc: ERROR "))
      << run.output;
  EXPECT_TRUE(folder.has("a.flt") && folder.has("c.flt") && !folder.has("b.flt"));
}

}  // namespace
}  // namespace vortan::test
