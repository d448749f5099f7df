// What the tests of the operations along lines and regions share.
#pragma once

#include <gtest/gtest.h>

#include "support/grids.h"
#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {

using Cells = std::vector<float>;
using Lines = std::vector<std::string>;

// A grid at (100, 200) with cells of 10. Each cell holds its row and its column: the one in the
// lower left corner 0, that beside it 1, that above it 10. Two cells in the upper right corner hold
// no data.
class LayerOperations : public testing::Test {
 protected:
  LayerOperations() {
    folder.write("dem.asc", asciiGrid({"50 51 52 53 -999 -999",  //
                                       "40 41 42 43 44 45",      //
                                       "30 31 32 33 34 35",      //
                                       "20 21 22 23 24 25",      //
                                       "10 11 12 13 14 15",      //
                                       "0 1 2 3 4 5"}));
  }
  ProgramResult run(std::vector<std::string> arguments, std::string_view input = {}) {
    arguments.push_back("-b");
    return runIn(folder, "cellmorph", arguments, input);
  }
  const TemporaryFolder folder;
};

}  // namespace vortan::test
