#include "library/files/named_units.h"

#include <gtest/gtest.h>

#include "common/files/registry.h"
#include "common/files/session.h"

namespace vortan::test {

TEST(NamedUnits, TakeTheirNamesFromTheFirst) {
  for (const std::string input : {"I_run.txt", "run.txt"}) {
    const TemporaryFolder folder;
    folder.write(input, "");
    const ProgramResult run = session(folder, [&] {
      int in = 0, out = 0, check = 0, free = 0;
      ENTEX_SET_NAME_AND_OPEN(1, in, input + "  ", "I ", "input", 1);
      ENTEX_DERIVE_NAME_AND_OPEN(2, out, "O ", "output", 1, "O_");
      ENTEX_SET_NAME_AND_OPEN(8, check, "check.csv", "O ", "check", 1);
      ENTEX_OPEN_PREFIXED(free, "O ", "C ", ".md ");
      printf("units %d %d %d %d, names %s %s\n", in, out, check, free, GETNAM(1).c_str(),
             GETNAM(2).c_str());
      fileUnit(out).writeLine("text");
      ENTEX_CLOSE_UNIT(out);
      ENTEX_DERIVE_NAME_AND_OPEN(2, out, "A ", "output", 1, "X_");  // it has its name already
      fileUnit(out).writeLine("more");
    });
    EXPECT_TRUE(run.printed("units 993 994 1000 1001, names " + input + " O_run.txt\n"))
        << run.output;
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(folder.read("O_run.txt"), "text\nmore\n");
    EXPECT_TRUE(folder.has("check.csv") && folder.has("Crun.txt.md"));
  }
}

TEST(NamedUnits, AskForTheNamesOfInputAndOutput) {
  const TemporaryFolder folder;
  folder.write("a.txt", "");
  const ProgramResult run = session(
      folder,
      [] {
        ENTEX_OPEN_INPUT_OUTPUT();
        ENTEX_CLEAR_NAME(1);
        ENTEX_CLEAR_NAME(9);
        printf("named %d %d\n", NAMED(1), NAMED(2));
      },
      "a.txt\nb.txt\n");
  EXPECT_TRUE(run.printed("What is the input file name? ")) << run.output;
  EXPECT_TRUE(run.printed("What is the output file name? ")) << run.output;
  EXPECT_TRUE(run.printed("named 0 1\n")) << run.output;
  EXPECT_TRUE(folder.has("b.txt"));
}

TEST(NamedUnits, EndTheRunWhenTheyAreMisused) {
  const TemporaryFolder folder;
  static int unit = 0;
  const struct {
    void (*misuse)();
    std::string_view text;
  } cases[] = {
      {[] { OPENER(9, unit, "O ", "", 0); }, "Incorrect file number - OPENER\n"},
      {[] { ENTEX_SET_NAME_AND_OPEN(0, unit, "b", "O ", "", 1); },
       "Incorrect file number - OPENER\n"},
      {[] { NAMED(0); }, "Invalid file number - NAMED\n"},
      {[] { GETNAM(9); }, "Invalid file number - GETNAM\n"},
      {[] { OPENER(2, unit, "O ", "", 0); }, "Press Enter to Close\n"},
      {[] {
         ENTEX_CLEAR_NAME(1);
         OPENER(1, unit, "O ", "", 0);
       },
       "File already opened - OPENER\n"},
  };
  for (const auto& c : cases) {
    const ProgramResult run = session(folder, [&] {
      ENTEX_SET_NAME_AND_OPEN(1, unit, "a", "O ", "", 1);
      c.misuse();
    });
    EXPECT_TRUE(run.output.ends_with("\n" + std::string(c.text))) << run.output;
    EXPECT_EQ(run.status, 1) << c.text;
  }
}

}  // namespace vortan::test
