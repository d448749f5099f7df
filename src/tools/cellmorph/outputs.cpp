#include "tools/cellmorph/outputs.h"

#include <algorithm>

#include "common/files/text_files.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/replaced_files.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {

void writeGrid(const Settings& settings, const GridPlace& place, GridHeader header,
               std::span<float> values, const GridLayer& layer) {
  const Stopwatch stopwatch(runTimes().writing);
  GridProjection projection = settings.ownProjection;
  projection.complete(header.projection);
  projection.complete(settings.projection);
  header.projection = std::move(projection);
  int id = gridOpenLayer(place.name.text(), GridMode::output, place.format->code);
  gridWriteHeader(id, header, settings.createOptions, layer);
  gridWriteFromArray_real4(id, values, settings.writeOptions);
  if (!place.format->hasLayers) gridCloseLayer(id);
}

void writeGrids(const Settings& settings, const GridHeader& header,
                std::initializer_list<GridOutput> grids) {
  for (const GridOutput& grid : grids) {
    const GridPlace place = settings.output.with(grid.suffix);
    const std::string name = place.name.text();
    printLine("\nWriting ", grid.text, " to: ", name);
    if (settings.outputIsThirdName && grid.suffix.empty()) keepReplacedFile(place.name.file);
    const std::vector<std::string>& inputs = settings.inputFiles;
    if (inputs.size() > 1 && std::ranges::find(inputs, name) != inputs.end())
      msgWrite(1, joined("WARNING - ", name, " was also an input."),
               "          A wildcard may have taken in the result of an earlier run.");
    writeGrid(settings, place, header, grid.values);
  }
}

void writeSourceLegend(const std::string& name, const std::vector<std::string>& inputFiles) {
  printLine("\nWriting legend for source file to: ", name);
  OutputText file(name);
  file->writeLine("\"Value in Grid\",\"Source Grid File\"");
  std::int64_t number = 0;
  for (const std::string& input : inputFiles)
    file->writeLine(joined(strFromInt(++number), ",", asField(input)));
  file.close();
}

}  // namespace vortan::cellmorph
