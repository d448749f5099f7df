#include "tools/cellmorph/outputs.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/names.h"
#include "tools/cellmorph/replaced_files.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {
namespace {

int formatByOption(const Settings& settings) {
  if (settings.asc) return GRID_FORMAT_ASC;
  if (settings.flt) return GRID_FORMAT_FLT;
  if (settings.tif) return GRID_FORMAT_TIF;
  if (settings.gpkg) return GRID_FORMAT_GPKG;
  return settings.nc ? GRID_FORMAT_NC : GRID_FORMAT_UNKNOWN;
}

}  // namespace

int formatAskedFor(const Settings& settings) {
  return settings.formatGiven ? formatByOption(settings) : gridFormatFromName(settings.outputName);
}

void checkOutputFormat(const Settings& settings, int usualFormat) {
  const int asked = formatAskedFor(settings);
  const GridFormat* format = gridFormat(asked > 0 ? asked : usualFormat);
  if (format && !format->openOutput)
    failRun(joined("ERROR 0631 - ", format->extension(), " is not a supported GRID file format."),
            "        Use -asc or -flt.");
}

void writeGrid(const Settings& settings, const std::string& name, int format,
               const GridHeader& header, std::span<float> values) {
  const Stopwatch stopwatch(runTimes().writing);
  int id = gridOpenLayer(name, GridMode::output, format);
  gridWriteHeader(id, header, settings.createOptions);
  gridWriteFromArray_real4(id, values, settings.writeOptions);
  gridCloseLayer(id);
}

GridOutputs::GridOutputs(const Settings& settings, const GridHeader& header, std::string name,
                         const OutputWords& words)
    : settings_(settings), header_(header), name_(std::move(name)) {
  if (!settings.outputName.empty()) {
    name_ = settings.outputName;
    if (words.name == OutputWords::Name::outSwitch)
      printLine("\nUsing output file name specified with -out switch: \"", name_, "\"");
    if (words.name == OutputWords::Name::specified)
      printLine("\nUsing specified output file name: \"", name_, "\"");
  }
  chooseFormat(words);
}

void GridOutputs::chooseFormat(const OutputWords& words) {
  if (settings_.formatGiven) {
    format_ = formatByOption(settings_);
    printLine("Using output format ", gridFormat(format_)->extension(), " as specified.");
  } else {
    printLine("Setting output format based on input grids.",
              words.formatAdvice ? "  To set use -asc or -flt." : "");
    format_ = gridFormatFromName(name_);
    if (format_ > 0) {
      if (!hasLayers()) name_ = pathStripExtension(name_);
    } else {
      format_ = words.usualFormat != 0 ? words.usualFormat
                                       : gridFormatFromName(settings_.inputFiles.front());
    }
  }
  const std::string_view extension = gridFormat(format_)->extension();
  if (hasLayers() && gridFormatFromName(name_) != format_)
    name_ = joined(withoutGridExtension(name_), extension);
  if (hasLayers() && settings_.outputName.empty() && !words.fileSuffix.empty()) {
    const std::string stem = pathStripExtension(name_);
    name_ = joined(stem, words.fileSuffix, extension, " >> ", pathFileName(stem));
  }
}

bool GridOutputs::hasLayers() const { return gridFormat(format_)->hasLayers; }

void GridOutputs::write(std::initializer_list<OutputLayer> layers) {
  if (format_ == GRID_FORMAT_NC) return writeIntoNetcdf(layers);
  for (const OutputLayer& layer : layers) {
    std::string name = name_;
    if (format_ != GRID_FORMAT_GPKG) {
      name += layer.suffix;
    } else if (!layer.suffix.empty()) {
      const LayerReference reference = gridLayerReference(name_);
      name = joined(reference.file, " >> ", reference.layer, layer.suffix);
    }
    writeLayer(layer, name);
  }
}

void GridOutputs::writeLayer(const OutputLayer& layer, const std::string& name) {
  printLine("\nWriting ", layer.text, " to: ", name);
  const std::string file = gridFileName(name, format_);
  if (settings_.outputIsThirdName && layer.suffix.empty()) keepReplacedFile(file);
  const std::vector<std::string>& inputs = settings_.inputFiles;
  if (inputs.size() > 1 && std::ranges::find(inputs, file) != inputs.end())
    msgWrite(1, joined("WARNING - ", file, " was also an input."),
             "          A wildcard may have taken in the result of an earlier run.");
  writeGrid(settings_, name, format_, header_, layer.values);
}

void GridOutputs::writeIntoNetcdf(std::initializer_list<OutputLayer> layers) {
  const LayerReference reference = gridLayerReference(name_);
  const Stopwatch stopwatch(runTimes().writing);
  for (const OutputLayer& layer : layers) {
    printLine("\nWriting ", layer.text, " to: ", reference.file);
    if (netcdfFile_ == 0) netcdfFile_ = gridOpenLayer(reference.file, GridMode::output, format_);
    gridWriteHeader(netcdfFile_, header_, settings_.createOptions,
                    {.name = joined(reference.layer, layer.suffix)});
    gridWriteFromArray_real4(netcdfFile_, layer.values, settings_.writeOptions);
  }
}

std::string GridOutputs::companionName(std::string_view suffix, std::string_view ofLayer) const {
  if (!hasLayers()) return joined(name_, suffix);
  const LayerReference reference = gridLayerReference(name_);
  const std::string file = pathStripExtension(reference.file);
  if (reference.isOwnLayer()) return joined(file, suffix);
  return joined(file, "_", reference.layer, ofLayer.empty() ? suffix : ofLayer);
}

void writeSourceLegend(const std::string& name, const std::vector<std::string>& inputFiles) {
  printLine("\nWriting legend for source file to: ", name);
  int unit = 0;
  ENTEX_OPEN_FREE_UNIT(unit, "O ", name);
  FileUnit& file = fileUnit(unit);
  file.writeLine("\"Value in Grid\",\"Source Grid File\"");
  std::int64_t number = 0;
  for (const std::string& input : inputFiles)
    file.writeLine(joined(strFromInt(++number), ",", input));
  ENTEX_CLOSE_UNIT(unit);
}

}  // namespace vortan::cellmorph
