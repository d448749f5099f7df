#include "common/files/one_by_one.h"

#include <gtest/gtest.h>

#include "common/files/open_file.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/session.h"

namespace vortan::test {

TEST(OneByOne, ConvertsWhatItCanAndNamesTheRest) {
  const TemporaryFolder folder;
  for (const char* name : {"a.dat", "b.dat", "c.dat", "a.dat.out", "a.dat_2.out", "c.dat_2.out"})
    folder.write(name, name);
  const ProgramResult run = session(folder, [] {
    int list = 0;
    ENTEX_OPEN_FREE_UNIT(list, "O ", "list.txt");
    OneByOne inputs;
    const auto outputOf = [](const std::string& name) { return std::vector{name + ".out"}; };
    const KeepRule keeps = unlessItBegins({"a.dat"});
    for (const auto& group : inputs.find({"?.dat*", "none.dat", "."}, outputOf, keeps)) {
      for (const std::string& name : group) {
        inputs.convert(name, [&] {
          int output = 0;
          ENTEX_OPEN_FREE_UNIT(output, "O ", name + ".out");
          if (name == "b.dat") failRun("ERROR - Line 7 holds no number.");
          fileUnit(list).writeLine(name);
        });
      }
    }
    inputs.finish(true);
  });
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(
      run.output.ends_with("\nERROR - Not all inputs were converted:\n"
                           "  none.dat: no such file\n"
                           "  .: is a folder\n"
                           "  b.dat: ERROR - Line 7 holds no number.\n"))
      << run.output;
  // "c.dat_2.out" has its number from somebody else: there was no "c.dat.out".
  EXPECT_EQ(folder.read("list.txt"), "a.dat\nc.dat\nc.dat_2.out\n");
  EXPECT_TRUE(folder.has("a.dat.out") && folder.has("c.dat.out"));
  EXPECT_FALSE(folder.has("b.dat.out"));
}

}  // namespace vortan::test
