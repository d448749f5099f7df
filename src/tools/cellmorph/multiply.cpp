// -multiply: the product of two grids.
#include "common/files/run.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

// Both grids are held in memory at once, and the product is a third set of cells laid out like the
// first grid.
void run(const Settings& settings) {
  printLine("\nProcessing multiply option.");
  const std::vector<DataName>& names = settings.inputs;
  // Must come before the reads below, which take names[0] and names[1] without looking.
  if (names.size() < 2) failRun("ERROR - Multiply function requires two input grids.");
  refuseThirdInput(names, "ERROR - More than three files specified with the mulitply option.");
  printLine("\nTwo input grids specified.");
  if (settings.outputIsThirdName)
    printLine("   Using third filename as output: \"", settings.outputName, "\".");

  const Grid grid = readGrid(names[0], {.memoryFor = {"storing grid 1", "storing output grid"},
                                        .announcement = "Reading: " + names[0].text()});
  printMemory(grid, "storing grid 2");
  // The second grid is matched against the first, because cellwise pairs their cells one to one.
  const Grid second =
      readGrid(names[1], {.announcement = "Reading: " + names[1].text(), .matching = &grid});
  printLine("\nProcessing Row:");
  GridCells product = cellwise(grid, second, [](float a, float b) { return a * b; });
  printLine("\n   Done.");

  // The empty suffix gives the product the common name alone.
  writeGrids(settings, grid, {{"output", "", product}});
}

// Joins both names without extensions: "depth.asc" and "mask.asc" give "depth_mlt_mask". The front
// of the name comes from the first input.
std::string nameOf(const Settings&, const std::vector<DataName>& inputs) {
  return joined(inputs.front().base(), "_mlt_", inputs.back().baseName());
}

}  // namespace

constexpr Operation operations::multiply = {
    .run = run,
    .inputs = Operation::two,
    .gridNames = GridNames{.name = nameOf, .nameLine = GridNames::specified}};

}  // namespace vortan::cellmorph
