// -cd: keeps the cells at or above a threshold, of one grid or of a second one.
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

void run(const Settings& settings) {
  printLine("Processing cutoff option.");
  const std::vector<DataName>& names = settings.inputs;
  const bool hasSecond = names.size() > 1;
  if (hasSecond)
    printLine("\nMore than one input file specified, using \"", names[0].text(),
              "\" for setting cutoff depth / threshold.");
  if (settings.outputIsThirdName)
    printLine("   Using third filename as output: \"", settings.outputName, "\".");
  refuseThirdInput(names, "ERROR - More than three files specified with the cutoff depth option.");

  const Grid depths = readGrid(names[0], {.memoryFor = {"storing grid 1", "storing output grid"},
                                          .announcement = "Reading: " + names[0].text()});
  const float threshold = *settings.cutOff;
  GridCells kept;
  if (hasSecond) {
    printMemory(depths, "storing grid 2");
    const Grid values =
        readGrid(names[1], {.announcement = "Reading: " + names[1].text(), .matching = &depths});
    printLine("\nProcessing Row:");
    kept = cellwise(depths, values,
                    [=](float depth, float value) { return depth >= threshold ? value : noValue; });
  } else {
    printLine("\nProcessing Row:");
    kept = cellwise(depths, [=](float depth) { return depth >= threshold ? depth : noValue; });
  }
  printLine("\n   Done.");

  writeGrids(settings, depths, {{"output", "", kept}});
}

std::string nameOf(const Settings& settings, const std::vector<DataName>& inputs) {
  return joined(inputs.back().base(), inputs.size() > 1 ? "_filtered" : "_cd",
                strFromReal(*settings.cutOff));
}

}  // namespace

constexpr Operation operations::cutOff = {
    .run = run,
    .inputs = Operation::two,
    .gridNames = GridNames{.name = nameOf, .nameLine = GridNames::specified, .formatAdvice = true}};

}  // namespace vortan::cellmorph
