#include "tools/stormseries/output_names.h"

#include "common/files/claims.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "host/console.h"

namespace vortan::stormseries {
namespace {

// The outputs of a storm without "_tot", "_loc" and extension.
std::string outputStem(const SERIES_OPTIONS& options, const std::string& input,
                       std::string_view event) {
  const bool isWbnm = options.inputModel == InputModel::wbnm;
  const std::string base = pathStripExtension(input);
  if (options.multiEvent()) return joined(base, "_", event, isWbnm ? "min" : pathExtension(input));
  return isWbnm && options.output == OutputFormat::ts1 ? base : input;
}

std::string outputStem(const HydrologyFile& file) {
  std::string event(strTrim(file.eventNames[file.storm]));
  for (char& c : event)
    if (c == '/' || c == '\\' || c == ':') c = '_';
  return outputStem(file.options, file.name, event);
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

}  // namespace

std::string whyTableStays(const std::string& name) {
  static const KeepRule rule =
      unlessItBegins({"! File created from: ", "! Zero flow added at ", "Time (hr)   ",
                      "Time (min)  ", "\"Time_", "\"ID\",\"Q Peak\""});
  return pathFileName(name) == logName ? "" : rule(name);
}

std::string peakTableName(const std::string& input) {
  return joined(pathStripExtension(input), "_peak_Q", pathExtension(input), ".csv");
}

std::vector<std::string> outputNamesOf(const SERIES_OPTIONS& options, const std::string& input) {
  const auto table = [&](std::string_view suffix) {
    return joined(outputStem(options, input, "*"), suffix, outputExtension(options));
  };
  std::vector<std::string> names = {std::string(logName), peakTableName(input)};
  if (options.inputModel == InputModel::wbnm)
    names.insert(names.end(), {table("_tot"), table("_loc")});
  else
    names.push_back(table(""));
  return names;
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
