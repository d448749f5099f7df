#include "tools/stormseries/options.h"

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/usage.h"

namespace vortan::stormseries {
namespace {

struct Switch {
  std::string_view keyword;  // an option that begins with it is this switch
  bool (*apply)(SERIES_OPTIONS& options, std::string_view value);  // false: unreadable value
};

template <auto field, auto value>
bool set(SERIES_OPTIONS& options, std::string_view) {
  options.*field = value;
  return true;
}

bool accept(SERIES_OPTIONS&, std::string_view) { return true; }

using Options = SERIES_OPTIONS;
constexpr Switch switches[] = {
    {"s0", set<&Options::zeroAtStart, true>},
    {"e0", set<&Options::zeroAtEnd, true>},
    {"mr", set<&Options::multiRafts, true>},
    {"mw", set<&Options::multiWbnm, true>},
    {"b", set<&Options::batch, true>},
    {"dt", [](Options& options,
              std::string_view value) { return strReadDouble(value, options.dtMinutes); }},
    {"thour", accept},  // the times of a .csv file are in hours anyway
    {"col", [](Options& options,
               std::string_view value) { return strReadInt(value, options.maxColumns); }},
    {"csv", set<&Options::output, OutputFormat::csv>},
    {"ts1", set<&Options::output, OutputFormat::ts1>},
    {"ts2", set<&Options::output, OutputFormat::ts2>},
    {"kavel", set<&Options::inputModel, InputModel::kavel>},
    {"rafts", set<&Options::inputModel, InputModel::rafts>},
    {"rorb", set<&Options::inputModel, InputModel::rorb>},
    {"row", set<&Options::inputModel, InputModel::rows>},
    {"urbs", set<&Options::inputModel, InputModel::urbs>},
    {"wbnm",
     [](Options& options, std::string_view) {
       options.inputModel = InputModel::wbnm;
       options.output = OutputFormat::ts1;
       return true;
     }},
    {"xp", set<&Options::inputModel, InputModel::xp>},
    {"dss", accept},
    {"date", set<&Options::dateTimes, true>},
    {"log", set<&Options::logDetail, true>},
};

// The keyword of the switch; "" for an unknown one, which is ignored.
std::string_view readSwitch(std::string_view argument, SERIES_OPTIONS& options) {
  const std::string_view word = optionWord(argument);
  for (const Switch& entry : switches) {
    if (!strEqualNoCase(word.substr(0, entry.keyword.size()), entry.keyword)) continue;
    if (entry.apply(options, word.substr(entry.keyword.size()))) return entry.keyword;
    printLine("ERROR - Reading argument value: ", strTrim(argument));
    failRun();
  }
  return {};
}

// A name that can't be used is reported here; the run stops when it comes to need the file.
void readEventFile(std::string_view argument, SERIES_OPTIONS& options) {
  constexpr std::string_view required =
      "Text file containing event names required as next argument when using the Multiple RAFTS "
      "events -mr switch";
  options.eventFile = strTrim(argument);
  if (isOption(argument))
    printLine("\nERROR - ", required);
  else if (options.eventFile.empty())
    printLine("\nERROR -", required, ", blank encountered.");
  else if (findInputFile(options.eventFile).empty())
    printLine("\nERROR - File ", options.eventFile, " does not exist.");
}

// Whether the options can work together; says what is wrong.
bool combinationWorks(const SERIES_OPTIONS& options) {
  const struct {
    bool met;
    std::string_view message;
  } refusals[] = {
      {options.multiRafts && options.inputs.size() >= 2,
       "ERROR - Multiple input filename via wildcard not currently supported with the -mr switch "
       "enabled"},
      {options.multiRafts && options.inputModel == InputModel::wbnm,
       "ERROR - -mr switch compatible with RAFTS results only. Check input switches and result "
       "files"},
      {options.multiWbnm && options.inputModel == InputModel::rafts,
       "ERROR - -mw switch compatible with WBNM results only. Check input switches and result "
       "files"},
  };
  bool works = true;
  for (const auto& refusal : refusals) {
    if (!refusal.met) continue;
    printLine(refusal.message, "\n ");
    works = false;
  }
  return works;
}

}  // namespace

SERIES_OPTIONS readOptions(const Arguments& arguments) {
  SERIES_OPTIONS options;
  bool eventFileNext = false;
  for (const std::string& argument : arguments) {
    if (eventFileNext) {
      readEventFile(argument, options);
      eventFileNext = false;
    } else if (isOption(argument)) {
      eventFileNext = readSwitch(argument, options) == "mr";
    } else {
      options.inputs.emplace_back(strTrim(argument));
    }
  }
  const bool works = combinationWorks(options);
  if (works && !arguments.empty()) return options;
  print(usageText);
  if (!works) failRun();
  finishRun(false);
}

}  // namespace vortan::stormseries
