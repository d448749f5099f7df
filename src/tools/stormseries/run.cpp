// stormseries's main routine.
#include "common/files/run.h"

#include <algorithm>

#include "common/files/one_by_one.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"
#include "tools/stormseries/output_names.h"
#include "tools/stormseries/writers.h"

namespace vortan::stormseries {
namespace {

// What the files of a run share: peaks in the store can pass from one file to the next, and inputs
// gathers the notes for the end.
struct Conversion {
  const SERIES_OPTIONS& options;
  const Model& model;
  FileUnit* log;
  SERIES_STORE store = {};
  OneByOne inputs = {};
};

// Names the storms of the file when there can be several.
void findStorms(HydrologyFile& file) {
  if (file.options.multiEvent()) {
    print("\nMultiple Duration Switch Enabled ");
    if (!file.model.findStorms)
      failRun("Multiple event reads are currently supported for RAFTS and WBNM ouputs only.");
  }
  // Called for a single storm too; findRaftsStorms then returns at once and leaves eventNames as
  // they were, which must hold an entry even so.
  if (file.model.findStorms) file.model.findStorms(file);
  if (file.eventNames.empty()) failRun(joined("ERROR - No storms found in ", file.name));
}

// For other kinds of peaks the series are left alone, but the limit holds for whatever records
// there are. Series without values are passed over, as they have no maximum.
void raisePeaks(const HydrologyFile& file, SERIES_STORE& store) {
  if (file.model.peaks == Peaks::fromSeries)
    for (const Series& one : store.series)
      if (!one.values.empty())
        store.peaks.raise(one.name, file.storm, std::ranges::max(one.values));
  checkLimit(store.peaks.records().size(), file.model.peakLimit);
}

// False for a storm without series, which gets no table: an older one stays.
bool convertStorm(Conversion& conversion, HydrologyFile& file, const StormOutputs& outputs) {
  const std::string_view event = strTrim(file.eventNames[file.storm]);
  file.logLine("PROCESSING STORM NO. ", strFromInt(static_cast<std::int64_t>(file.storm) + 1), ": ",
               event);
  printLine("\nConverting...");
  SERIES_STORE& store = conversion.store;
  // Empties the series and the shortcoming of the storm before, but not the peaks, which build up
  // over the storms.
  store.startStorm();
  file.model.readStorm(file, store);
  checkLimit(store.series.size(), file.model.seriesLimit);
  raisePeaks(file, store);
  const bool hasPoints =
      std::ranges::any_of(store.series, [](const Series& one) { return !one.values.empty(); });
  // A reader's own shortcoming says more, so it isn't replaced.
  if (!hasPoints && store.shortcoming.empty()) store.shortcoming = "no time series found";
  if (!store.shortcoming.empty())
    conversion.inputs.note(event.empty() ? file.name : joined(file.name, ", storm ", event),
                           store.shortcoming);
  if (hasPoints) writeStorm(file, outputs, store);
  return hasPoints;
}

void convertStorms(Conversion& conversion, HydrologyFile& file) {
  findStorms(file);
  std::vector<StormOutputs> outputs;
  // file.storm itself is the counter, because nameOutputs and the readers get only the file. All
  // outputs are named before the first storm is read.
  for (file.storm = 0; file.storm < file.eventNames.size(); ++file.storm)
    outputs.push_back(nameOutputs(file));
  file.logLine("Collecting and writing storm data:");
  PeakTable& peaks = conversion.store.peaks;
  // Peaks from summaries gather over all files of one argument, unless each file holds several
  // storms. Otherwise each file starts with an empty table.
  const bool peaksOfGroup = file.model.peaks == Peaks::fromSummary && !file.options.multiEvent();
  if (!peaksOfGroup) peaks.clear();
  peaks.startFile(file.eventNames.size());
  bool hasPoints = false;
  // The |= calls convertStorm for each storm, even after one had points.
  for (file.storm = 0; file.storm < file.eventNames.size(); ++file.storm)
    hasPoints |= convertStorm(conversion, file, outputs[file.storm]);
  if (hasPoints && file.model.peaks != Peaks::none) writePeaks(file, peaks);
}

void convertFile(Conversion& conversion, const std::string& name) {
  const SERIES_OPTIONS& options = conversion.options;
  // Checked before the input is opened, so a wrong event-file name shows at once.
  if (options.multiRafts && findInputFile(options.eventFile).empty())
    failRun(joined("ERROR - File ", options.eventFile, " does not exist."));
  printLine("\nConverting to ", outputExtension(options), ": ", name);
  HydrologyFile file = {options, conversion.model, name, InputLines(), conversion.log};
  // This model gets no open text: its reader has only the name to go by.
  if (options.inputModel == InputModel::xp) return convertStorms(conversion, file);
  InputText text(name);
  file.name = text->name();  // the user may have named another
  // The lines refer to the text, which therefore stays open until all storms are converted.
  file.lines = InputLines(&*text);
  convertStorms(conversion, file);
  text.close();
}

// What a file is that lies among the hydrographs and holds none: "a list of runs". "" for others.
std::string_view kindOfOther(const std::string& name, const Model& model) {
  // The log is known by its name, without opening it. A file that can't be opened or has no line
  // counts as an input here, so that its trouble is met when it is converted.
  if (pathFileName(name) == logName) return "a log";
  FileUnit file;
  std::string_view line;
  if (!file.open(name, FileUnit::Access::read) || !file.readLine(line)) return "";
  // Tests the very first line; the list of runs is looked for in the first line that isn't blank.
  if (beginsOwnTable(line)) return "a table of stormseries";
  while (strIsBlank(line) && file.readLine(line)) continue;
  const bool isList = !model.listStart.empty() && strTrim(line).starts_with(model.listStart);
  return isList ? "a list of runs" : "";
}

// The files of each argument. Peaks can be those of such a group.
std::vector<std::vector<std::string>> findInputs(Conversion& conversion) {
  // Files passed over are only printed as long as some input is left. When none is, the reasons
  // are noted, so that a run without results explains itself.
  OneByOne& inputs = conversion.inputs;
  std::vector<std::vector<std::string>> groups;
  std::vector<std::pair<std::string, std::string>> others;  // and what is wrong with them
  std::int64_t count = 0;
  const auto add = [&](const std::string& file) {
    const std::string_view kind = kindOfOther(file, conversion.model);
    if (!kind.empty()) {
      printLine("   Passed over: ", file, ", ", kind, ".");
      others.emplace_back(file, joined("is only ", kind));
      return;
    }
    noteInput({file, ""});
    groups.back().push_back(file);
    ++count;
  };
  for (const std::string& name : conversion.options.inputs) {
    // An argument without matches keeps an empty group, and add can rely on groups.back().
    groups.emplace_back();
    const std::vector<std::string> matches = expandWildcards(name);
    if (matches.empty()) others.emplace_back(name, "no such file");
    for (const std::string& match : matches) {
      const std::string file = findInputFile(match);
      if (file.empty())
        inputs.noteMissing(match);
      else
        inputs.convert(file, [&] { add(file); });
    }
  }
  printLine("Found ", strFromInt(count), " input files");
  if (count == 0)
    for (const auto& [name, reason] : others) inputs.note(name, reason);
  return groups;
}

}  // namespace

// Sorts all inputs into groups before the first is converted.
void run(const Arguments& arguments) {
  printLine("\nBuild: ", versionText, "\n");
  printLine("\n", programPath(), ":  \n", versionText, "\n");
  const SERIES_OPTIONS options = readOptions(arguments);
  // The outputs go elsewhere, so a folder that takes no log holds nothing up.
  FileUnit log;
  const bool hasLog = log.open(logName, FileUnit::Access::replace);
  // The log pointer is null when no log was asked for or the file couldn't be opened.
  Conversion conversion = {options, modelOf(options.inputModel),
                           hasLog && options.logDetail ? &log : nullptr};
  for (const auto& group : findInputs(conversion)) {
    // Peaks must not pass from one argument's files to those of the next.
    conversion.store.peaks.clear();
    for (const std::string& name : group)
      conversion.inputs.convert(name, [&] { convertFile(conversion, name); });
  }
  const bool isLogged = hasLog && log.close();
  // A log that failed is worth a note only if the user asked for its contents.
  if (options.logDetail && !isLogged) conversion.inputs.note(logName, log.error());
  conversion.inputs.finish(options.batch, "\n Finished.");
}

}  // namespace vortan::stormseries
