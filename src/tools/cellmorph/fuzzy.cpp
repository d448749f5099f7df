// -fuzzy: the share of the grids that are wet in each cell.
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

void run(const Settings& settings) {
  printLine("\nLoading header info...");
  Grid wet;
  for (const DataName& name : settings.inputs) {
    const bool first = wet.values.empty();
    if (!first) printLine("\nProcessing: ", name.text());
    const Grid grid =
        first ? readGrid(name, {.memoryFor = {"storing input grid", "storing output grid"},
                                .announcement = "Processing: " + name.text()})
              : readGrid(name, {.matching = &wet});
    if (first) wet = Grid(grid, noValue);
    printLine("\nProcessing row:");
    wet.values = everyCell(wet, grid, [](float count, float value) {
      if (!hasValue(value)) return count;
      return hasValue(count) ? count + 1.0F : 1.0F;
    });
    printLine("\n   Done.");
  }

  printLine("\nScaling by number of files...");
  printLine("\nProcessing row:");
  const auto files = static_cast<float>(settings.inputs.size());
  GridCells shares = cellwise(wet, [=](float count) { return count / files; });

  writeGrids(settings, wet, {{"fuzzy values", "", shares}});
}

}  // namespace

constexpr Operation operations::fuzzy = {
    .run = run, .inputs = Operation::any, .gridNames = GridNames{.suffix = "_fuzzy"}};

}  // namespace vortan::cellmorph
