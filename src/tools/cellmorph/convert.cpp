// -conv: copies grids into another format.
#include "common/files/one_by_one.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {

// A layer that isn't named after its file lends the output its own name.
std::string convertedName(const Settings& settings) {
  const std::string& input = settings.inputFiles.front();
  const LayerReference reference = gridLayerReference(input);
  const std::string stem = pathStripExtension(reference.file);
  if (!reference.layer.empty() && !reference.isOwnLayer()) {
    const bool isNetcdf = pathExtension(reference.file) == ".nc";
    return joined(isNetcdf ? stem : pathFolder(reference.file), reference.layer);
  }
  // An input in the format already: its text may say more than the copy's decimals.
  const GridFormat* format = gridFormat(settings.format);
  return format && pathExtension(input) == format->extension() ? stem + "_conv" : stem;
}

namespace {

void convertGrid(const Settings& settings, const std::string& input) {
  std::string line = "Proecsing File:";
  appendFixed(line, &input - settings.inputFiles.data() + 1, 3);
  printLine("\n", line, ": ", input);
  Grid grid = readGrid(input, {.memoryFor = {"external grid"}});
  grid.projection = gridReadProjection(input, *settings.output.format);
  if (settings.noData) grid.noData = *settings.noData;
  Settings single = settings;
  single.inputFiles = {input};
  const std::string name =
      settings.outputName.empty() ? convertedName(single) : settings.outputName;
  writeGrid(settings, placeOf(name, *settings.output.format), grid, grid.values);
  printLine("\nDeallocating memory...");
  printLine("   Done.");
}

}  // namespace

void convertGrids(const Settings& settings) {
  printLine("\nConverting grid formats.");
  const std::vector<std::string>& inputs = settings.inputFiles;
  if (inputs.size() > 1 && !settings.outputName.empty())
    failRun("ERROR - Cannot use \"-out\" option when converting multiple grids.");
  if (settings.format == 0 && !has_file_extension(settings.outputName))
    failRun(
        "ERROR - a format must be specified with \"-conv\" function in the 2023 release (e.g. To "
        "convert to ASC use \"-conv -asc)\"");
  printLine("\nProcessing ", strFromInt(std::ssize(inputs)), " input grids.");

  if (inputs.size() == 1) return convertGrid(settings, inputs.front());

  OneByOne grids;
  for (const std::string& input : inputs)
    grids.convert(input, [&] { convertGrid(settings, input); });
  grids.finish(settings.batch, lastWords(settings.timeit));
}

}  // namespace vortan::cellmorph
