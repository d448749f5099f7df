// -dif: the first grid less the second, and where only one of them is wet.
#include "common/files/run.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

constexpr float wetInFirst = 99.0F;
constexpr float wetInSecond = -99.0F;

void run(const Settings& settings) {
  printLine("Processing \"-dif\" option.");
  const std::vector<DataName>& names = settings.inputs;
  if (names.size() < 2) failRun("ERROR - Must specify at least two grid files for -dif options.");
  refuseThirdInput(names, "ERROR - A maximum of three grids are used for -dif options.");

  const Grid after =
      readGrid(names[0], {.memoryFor = {"storing grid 1", "storing grid 2",
                                        "storing difference grid", "storing wet/dry grid"},
                          .announcement = "Reading: " + names[0].text()});
  const Grid before =
      readGrid(names[1], {.announcement = "Reading: " + names[1].text(), .matching = &after});

  printLine("\nProcessing difference calculations...");
  printLine("\nProcessing row:");
  GridCells change;
  if (settings.change && !settings.noWetDry) {
    change = everyCell(after, before, [](float a, float b) {
      if (!hasValue(a) && !hasValue(b)) return noValue;
      return (hasValue(a) ? a : 0.0F) - (hasValue(b) ? b : 0.0F);
    });
  } else {
    change = cellwise(after, before, [](float a, float b) { return a - b; });
  }
  printLine("Done processing differences.");

  if (settings.change || settings.noWetDry) {
    writeGrids(settings, after, {{"difference values", "", change}});
  } else {
    GridCells classes = everyCell(after, before, [](float a, float b) {
      if (hasValue(a) == hasValue(b)) return noValue;
      return hasValue(a) ? wetInFirst : wetInSecond;
    });
    Settings withClasses = settings;
    withClasses.writeOptions.push_back("INT=NO");  // a "_wd.vgo" would only say where it is wet
    writeGrids(withClasses, after,
               {{"difference values", "", change}, {"wet/dry file", "_wd", classes}});
  }
  printLine();
}

std::string nameOf(const Settings&, const std::vector<DataName>& inputs) {
  return joined(inputs.front().base(), " - ", inputs.back().baseName());
}

}  // namespace

constexpr Operation operations::difference = {
    .run = run, .inputs = Operation::two, .gridNames = GridNames{.name = nameOf, .others = "_wd"}};

}  // namespace vortan::cellmorph
