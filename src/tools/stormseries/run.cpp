#include "tools/stormseries/run.h"

#include <algorithm>

#include "common/files/one_by_one.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"
#include "tools/stormseries/writers.h"

namespace vortan::stormseries {
namespace {

constexpr std::string_view extensions[] = {".ts1", ".ts2", ".csv"};  // by OutputFormat

std::string_view outputExtension(const SERIES_OPTIONS& options) {
  return extensions[static_cast<std::size_t>(options.output)];
}

struct Conversion {
  const SERIES_OPTIONS& options;
  const Model& model;
  FileUnit* log;
  SERIES_STORE store = {};
  OneByOne inputs = {};
};

// The storm's outputs without "_tot", "_loc" and extension.
std::string outputStem(const HydrologyFile& file) {
  const SERIES_OPTIONS& options = file.options;
  const bool isWbnm = options.inputModel == InputModel::wbnm;
  const std::string base = pathStripExtension(file.name);
  if (!options.multiEvent())
    return isWbnm && options.output == OutputFormat::ts1 ? base : file.name;
  std::string event(strTrim(file.eventNames[file.storm]));
  for (char& c : event)
    if (c == '/' || c == '\\' || c == ':') c = '_';
  return joined(base, "_", event, isWbnm ? "min" : pathExtension(file.name));
}

std::string nameOutput(const HydrologyFile& file, std::string_view kind, std::string_view suffix) {
  const SERIES_OPTIONS& options = file.options;
  const std::string_view extension = outputExtension(options);
  std::string name = claimOutputName(joined(outputStem(file), suffix, extension));
  const bool sayKind = options.output == OutputFormat::ts1 &&
                       (options.multiEvent() || options.inputModel == InputModel::wbnm);
  printLine("   ", strUpper(extension.substr(1)), " ",
            sayKind ? joined(kind, " Hydrographs ") : std::string(), "Output File",
            sayKind && options.multiEvent() ? " Based On: " : ": ", name);
  return name;
}

StormOutputs nameOutputs(const HydrologyFile& file) {
  const SERIES_OPTIONS& options = file.options;
  const bool isWbnm = options.inputModel == InputModel::wbnm;
  if (options.output == OutputFormat::ts2 && (isWbnm || options.multiEvent())) {
    printLine("   TS2 Output Format not supported for WBNM format or multiple event switch.");
    failRun();
  }
  if (!isWbnm) return {nameOutput(file, "Total", ""), ""};
  return {nameOutput(file, "Total", "_tot"), nameOutput(file, "Local", "_loc")};
}

// False, after a message: the model can't read this file's storms.
bool findStorms(HydrologyFile& file) {
  if (file.options.multiEvent()) {
    print("\nMultiple Duration Switch Enabled ");
    if (!file.model.findStorms)
      failRun("Multiple event reads are currently supported for RAFTS and WBNM ouputs only.");
  }
  return !file.model.findStorms || file.model.findStorms(file);
}

void convertStorm(Conversion& conversion, HydrologyFile& file, const StormOutputs& outputs) {
  SERIES_STORE& store = conversion.store;
  file.logLine("PROCESSING STORM NO. ", strFromInt(static_cast<std::int64_t>(file.storm) + 1), ": ",
               strTrim(file.eventNames[file.storm]));
  printLine("\nConverting...");
  store.series.clear();
  store.timeStep = 0;
  store.shortcoming.clear();
  file.model.readStorm(file, store);
  checkLimit(store.series.size(), file.model.seriesLimit);
  if (file.model.peaks == Peaks::fromSeries) {
    for (const Series& one : store.series)
      if (!one.values.empty())
        store.peaks.raise(one.name, file.storm, *std::ranges::max_element(one.values));
  }
  checkLimit(store.peaks.records().size(), file.model.peakLimit);
  if (store.series.empty()) store.shortcoming = "no time series found";
  if (!store.shortcoming.empty()) {
    const std::string& event = file.eventNames[file.storm];
    conversion.inputs.note(event.empty() ? file.name : joined(file.name, ", storm ", event),
                           store.shortcoming);
  }
  writeStorm(file, outputs, store);
}

void convertStorms(Conversion& conversion, HydrologyFile& file) {
  if (!findStorms(file)) {
    conversion.inputs.note(file.name, "not converted");
    return;
  }
  std::vector<StormOutputs> outputs;
  for (file.storm = 0; file.storm < file.eventNames.size(); ++file.storm)
    outputs.push_back(nameOutputs(file));
  file.logLine("Collecting and writing storm data:");
  PeakTable& peaks = conversion.store.peaks;
  const bool peaksOfGroup = file.model.peaks == Peaks::fromSummary && !file.options.multiEvent();
  if (!peaksOfGroup) peaks.clear();
  peaks.startFile(file.eventNames.size());
  for (file.storm = 0; file.storm < file.eventNames.size(); ++file.storm)
    convertStorm(conversion, file, outputs[file.storm]);
  if (file.model.peaks != Peaks::none) writePeaks(file, peaks);
}

void convertFile(Conversion& conversion, const std::string& name) {
  const SERIES_OPTIONS& options = conversion.options;
  if (options.multiRafts && findInputFile(options.eventFile).empty())
    failRun(joined("ERROR - File ", options.eventFile, " does not exist."));
  printLine("\nConverting to ", outputExtension(options), ": ", name);
  int unit = 0;
  InputLines lines;
  if (options.inputModel != InputModel::xp) {
    ENTEX_OPEN_FREE_UNIT(unit, "I ", name);
    lines = InputLines(&fileUnit(unit));
  }
  HydrologyFile file = {options, conversion.model, name, lines, conversion.log};
  convertStorms(conversion, file);
  ENTEX_CLOSE_UNIT(unit);
}

// The files of each argument. Peaks can be those of such a group.
std::vector<std::vector<std::string>> findInputs(Conversion& conversion) {
  std::vector<std::vector<std::string>> groups;
  std::size_t count = 0;
  for (const std::string& input : conversion.options.inputs) {
    groups.push_back(conversion.inputs.find(input));
    count += groups.back().size();
  }
  printLine("Found ", strFromInt(static_cast<std::int64_t>(count)), " input files");
  return groups;
}

}  // namespace

void run(const Arguments& arguments) {
  ENTEX_INIT(1000);
  printLine("\nBuild: ", versionText, "\n");
  printLine("\n", programPath(), ":  \n", versionText, "\n");
  const SERIES_OPTIONS options = readOptions(arguments);
  int logUnit = 0;
  ENTEX_OPEN_FREE_UNIT(logUnit, "O ", "stormseries.log");
  Conversion conversion = {options,
                           modelOf(options.inputModel),
                           options.logDetail ? &fileUnit(logUnit) : nullptr,
                           {},
                           {}};
  for (const auto& group : findInputs(conversion)) {
    conversion.store.peaks.clear();
    for (const std::string& name : group)
      conversion.inputs.convert(name, [&] { convertFile(conversion, name); });
  }
  ENTEX_CLOSE_UNIT(logUnit);
  conversion.inputs.finish(options.batch, "\n Finished.");
}

}  // namespace vortan::stormseries
