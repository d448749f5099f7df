// -fe: 1 wherever the grid is wet.
#include <cmath>

#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

void run(const Settings& settings) {
  constexpr float dry = 0.0001F;
  printLine("\nLoading grid data...");
  const DataName& name = settings.inputs.front();
  const Grid grid = readGrid(name, {.memoryFor = {"storing input grid", "storing output grid"}});

  printLine("\nCreating flood extent.");
  printLine("\nProcessing Row:");
  GridCells extent =
      cellwise(grid, [=](float value) { return std::abs(value) < dry ? noValue : 1.0F; });

  writeGrids(settings, grid, {{"transformed values", "", extent}});
}

}  // namespace

constexpr Operation operations::floodExtent = {
    .run = run, .inputs = Operation::first, .gridNames = GridNames{.suffix = "_extent"}};

}  // namespace vortan::cellmorph
