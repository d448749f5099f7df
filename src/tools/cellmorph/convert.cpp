// -conv: copies grids into another format.
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/names.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

// Without extension. A layer that isn't named after its file lends the output its own name.
std::string nameAfterInput(const std::string& input, int format) {
  const LayerReference reference = gridLayerReference(input);
  if (!reference.layer.empty()) {
    if (reference.isOwnLayer()) return pathStripExtension(reference.file);
    const bool isNetcdf = gridFormatFromName(input) == GRID_FORMAT_NC;
    return joined(isNetcdf ? pathStripExtension(reference.file) : pathFolder(reference.file),
                  reference.layer);
  }
  const std::string name = pathStripExtension(input);
  // An input in the format already: its text may say more than the copy's decimals.
  return findExactFile(gridFileName(name, format)) == input ? name + "_conv" : name;
}

int chooseFormat(const Settings& settings) {
  const int format = formatAskedFor(settings);
  if (format <= 0)
    failRun(
        "ERROR - a format must be specified with \"-conv\" function in the 2023 release (e.g. To "
        "convert to ASC use \"-conv -asc)\"");
  return format;
}

}  // namespace

void convertGrids(const Settings& settings) {
  printLine("\nConverting grid formats.");
  const std::vector<std::string>& inputs = settings.inputFiles;
  if (inputs.size() > 1 && !settings.outputName.empty())
    failRun("ERROR - Cannot use \"-out\" option when converting multiple grids.");
  const int format = chooseFormat(settings);
  printLine("\nProcessing ", strFromInt(std::ssize(inputs)), " input grids.");

  std::int64_t number = 0;
  for (const std::string& input : inputs) {
    std::string line = "Proecsing File:";
    appendFixed(line, ++number, 3);
    printLine("\n", line, ": ", input);
    Grid grid = readGrid(input, {.memoryFor = {"external grid"}});
    if (settings.noData) grid.noData = *settings.noData;
    const std::string name = settings.outputName.empty()
                                 ? nameAfterInput(input, format)
                                 : withoutGridExtension(settings.outputName);
    writeGrid(settings, name, format, grid, grid.values);
    printLine("\nDeallocating memory...");
    printLine("   Done.");
  }
}

}  // namespace vortan::cellmorph
