// A small mesh with results for tests of resultcast.
//
//   4---5---6   8        Two quadrilaterals of 10 m and a triangle of a 1D channel. The ground lies
//   at | 1 | 2 |   | 3      0 m, the channel's levels are 2, 1 and 3 m. 1---2---3   7--9
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "support/program.h"
#include "tools/resultcast/results.h"

namespace vortan::test {

constexpr std::size_t meshNodes = 9, meshCells = 3;

// Line 1 of the usual form: origin, angle, counts and sizes of cells, an offset of levels.
std::string meshHeader(double levelOffset = 0);
std::string mesh();

struct DatStep {
  float time;
  std::vector<float> values;        // x and y of each vector
  std::vector<std::uint8_t> wet{};  // none: the file has no flags for this time
};
std::string datFile(const std::vector<DatStep>& steps, const std::string& name = "",
                    bool isVector = false, std::int32_t valueCount = meshNodes,
                    std::int32_t cellCount = meshCells);

// Datasets as the readers give them.
resultcast::MESH_RESULT_TYPE scalars(float time, const std::vector<float>& values,
                                     const std::vector<std::uint8_t>& active = {});
resultcast::MESH_RESULT_TYPE vectors(float time, const std::vector<float>& x,
                                     const std::vector<float>& y,
                                     const std::vector<std::uint8_t>& active = {});

// What an action on an XMDF file failed with; "" when it didn't.
std::string messageOf(const std::function<void()>& action);

// The program with -b in a folder that holds x.2dm.
class Resultcast {
 public:
  Resultcast() { folder.write("x.2dm", mesh()); }
  ProgramResult run(std::vector<std::string> arguments, std::string_view input = {}) const {
    arguments.insert(arguments.begin(), "-b");
    return runIn(folder, "resultcast", arguments, input);
  }
  // What the run wrote: all files but the inputs.
  std::string outputs(const std::vector<std::string>& arguments) const;

  const TemporaryFolder folder;
};

}  // namespace vortan::test
