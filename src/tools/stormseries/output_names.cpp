#include "tools/stormseries/output_names.h"

#include <algorithm>

#include "common/files/claims.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/encodings.h"
#include "host/console.h"

namespace vortan::stormseries {
namespace {

// The outputs of the file's storm without "_tot", "_loc" and extension.
std::string outputStem(const HydrologyFile& file) {
  const SERIES_OPTIONS& options = file.options;
  const bool isWbnm = options.inputModel == InputModel::wbnm;
  const std::string base = pathStripExtension(file.name);
  if (!options.multiEvent())
    return isWbnm && options.output == OutputFormat::ts1 ? base : file.name;
  std::string event = strLatin1ToUtf8(strTrim(file.eventNames[file.storm]));
  for (char& c : event)
    if (c == '/' || c == '\\' || c == ':') c = '_';
  return joined(base, "_", event, isWbnm ? "min" : pathExtension(file.name));
}

std::string nameOutput(const HydrologyFile& file, std::string_view kind, std::string_view suffix) {
  const SERIES_OPTIONS& options = file.options;
  const std::string_view extension = outputExtension(options);
  std::string name = claimOutputName(joined(outputStem(file), suffix, extension), whyTableStays);
  const bool sayKind = options.output == OutputFormat::ts1 &&
                       (options.multiEvent() || options.inputModel == InputModel::wbnm);
  printLine("   ", strUpper(extension.substr(1)), " ",
            sayKind ? joined(kind, " Hydrographs ") : std::string(), "Output File",
            sayKind && options.multiEvent() ? " Based On: " : ": ", name);
  return name;
}

// "Time_A,A,Time_B,B"
bool isHeadingOfTs2(std::string_view heading) {
  constexpr std::string_view time = "Time_";
  while (heading.starts_with(time)) {
    const std::size_t end = std::min(heading.find(time, time.size()), heading.size());
    const std::string_view names = heading.substr(time.size(), end - time.size());
    if (names.substr(0, names.size() / 2) != names.substr(names.size() / 2)) return false;
    heading.remove_prefix(end);
  }
  return heading.empty();
}

}  // namespace

std::string whyTableStays(const std::string& name) {
  // Names of hydrographs or storms follow.
  constexpr std::string_view beginnings[] = {"Filecreatedfrom", "Zeroflowaddedat", "Timehr",
                                             "Timemin"};
  const std::string heading = headingOf(name);
  const bool isOwn =
      pathFileName(name) == logName || heading == "IDQPeak" || isHeadingOfTs2(heading) ||
      std::ranges::any_of(beginnings,
                          [&](std::string_view text) { return heading.starts_with(text); });
  return isOwn ? "" : "is another table";
}

bool beginsOwnTable(std::string_view firstLine) {
  constexpr std::string_view beginnings[] = {"! File created from: ", "! Zero flow added at ",
                                             "Time (hr)   ,", "Time (min)  ,", "ID,Q Peak"};
  std::string line = joined(firstLine, ",");
  std::erase(line, '"');
  std::ranges::replace(line, ';', ',');  // a spreadsheet may have saved it
  if (std::ranges::any_of(beginnings, [&](auto text) { return line.starts_with(text); }))
    return true;
  // The first columns of a .ts2 table are "Time_X" and "X", which may hold commas.
  constexpr std::string_view time = "Time_";
  if (!line.starts_with(time)) return false;
  const std::string_view names = std::string_view(line).substr(time.size());
  for (std::size_t end = names.find(','); end != names.npos; end = names.find(',', end + 1))
    if (names.substr(end + 1).starts_with(names.substr(0, end + 1))) return true;
  return false;
}

std::string peakTableName(const std::string& input) {
  return joined(pathStripExtension(input), "_peak_Q", pathExtension(input), ".csv");
}

std::string_view outputExtension(const SERIES_OPTIONS& options) {
  constexpr std::string_view extensions[] = {".ts1", ".ts2", ".csv"};  // by OutputFormat
  return extensions[static_cast<std::size_t>(options.output)];
}

StormOutputs nameOutputs(const HydrologyFile& file) {
  const SERIES_OPTIONS& options = file.options;
  const bool isWbnm = options.inputModel == InputModel::wbnm;
  if (options.output == OutputFormat::ts2 && (isWbnm || options.multiEvent()))
    failRun("   TS2 Output Format not supported for WBNM format or multiple event switch.");
  if (!isWbnm) return {nameOutput(file, "Total", ""), ""};
  return {nameOutput(file, "Total", "_tot"), nameOutput(file, "Local", "_loc")};
}

}  // namespace vortan::stormseries
