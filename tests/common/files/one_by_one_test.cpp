#include "common/files/one_by_one.h"

#include <gtest/gtest.h>

#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/session.h"

namespace vortan::test {

TEST(OneByOne, ConvertsWhatItCanAndNamesTheRest) {
  const TemporaryFolder folder;
  const ProgramResult run = session(folder, [] {
    int list = 0;
    ENTEX_OPEN_FREE_UNIT(list, "O ", "list.txt");
    OneByOne inputs;
    inputs.noteMissing("none.dat");
    inputs.noteMissing(".");
    for (const std::string name : {"a.dat", "b.dat", "c.dat"}) {
      inputs.convert(name, [&] {
        int output = 0;
        ENTEX_OPEN_FREE_UNIT(output, "O ", name + ".out");
        if (name == "b.dat") failRun("ERROR - Line 7 holds no number.");
        fileUnit(list).writeLine(name);
      });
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
  EXPECT_EQ(folder.read("list.txt"), "a.dat\nc.dat\n");
  EXPECT_TRUE(folder.has("a.dat.out") && folder.has("c.dat.out"));
  EXPECT_FALSE(folder.has("b.dat.out"));
}

}  // namespace vortan::test
