// -trans_m and -trans_c: every value as y = m x + c.
#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

void run(const Settings& settings) {
  const float m = settings.multiplier;
  const float c = settings.addedValue;
  printLine("\nTransforming data (y = mx + c).");
  std::string line = "Multiplier (m) = ";
  appendFixed(line, m, 10, 4);
  line += "\nAdd Value  (c) = ";
  appendFixed(line, c, 10, 4);
  printLine(line);

  const DataName& name = settings.inputs.front();
  const Grid grid = readGrid(name, {.memoryFor = {"storing input grid", "storing output grid"},
                                    .announcement = "Reading: " + name.text()});
  printLine("\nProcessing transformation....");
  printLine("\nProcessing Row:");
  GridCells result = cellwise(grid, [=](float x) {
    const float product = m * x;
    return c + product;
  });
  printLine("\nDone");

  writeGrids(settings, grid, {{"transformed values", "", result}});
}

}  // namespace

constexpr Operation operations::transform = {
    .run = run,
    .inputs = Operation::first,
    .gridNames = GridNames{.suffix = "_trans", .formatAdvice = true}};

}  // namespace vortan::cellmorph
