// Tables of runs that each write a grid of a few cells.
#pragma once

#include <gtest/gtest.h>

#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {

struct GridCase {
  const char* name;
  std::vector<std::string> arguments;
  const char* output;
  const char* cells;  // as rowsOf shows them
};

class GridCases : public testing::TestWithParam<GridCase> {
 protected:
  // Runs the case; `inputs` follow its arguments.
  void check(const std::vector<std::string>& inputs = {}) {
    const GridCase& test = GetParam();
    std::vector<std::string> arguments = {"-b", "-decimal2"};
    arguments.insert(arguments.end(), test.arguments.begin(), test.arguments.end());
    arguments.insert(arguments.end(), inputs.begin(), inputs.end());
    const ProgramResult result = runIn(folder, "cellmorph", arguments);
    EXPECT_EQ(result.status, 0) << result.output;
    EXPECT_EQ(rowsOf(folder.path(test.output)), test.cells) << result.output;
  }
  const TemporaryFolder folder;
};

inline std::string nameOfCase(const testing::TestParamInfo<GridCase>& test) {
  return test.param.name;
}

}  // namespace vortan::test
