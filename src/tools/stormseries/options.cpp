#include "tools/stormseries/options.h"

#include "common/control/command_line.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/usage.h"

namespace vortan::stormseries {
namespace {

using namespace option;
using S = SERIES_OPTIONS;

// A name that can't be used is reported here; the run stops when it comes to need the file.
void readEventFile(SERIES_OPTIONS& options, CommandLine& line) {
  constexpr std::string_view required =
      "Text file containing event names required as next argument when using the Multiple RAFTS "
      "events -mr switch";
  if (!line.hasNext()) return;
  options.eventFile = strTrimRight(line.takeNext());
  if (optionWord(options.eventFile))
    msgWrite(1, joined("ERROR - ", required));
  else if (options.eventFile.empty())
    msgWrite(1, joined("ERROR -", required, ", blank encountered."));
  else if (findInputFile(options.eventFile).empty())
    msgWrite(1, joined("ERROR - File ", options.eventFile, " does not exist."));
}

constexpr Option<SERIES_OPTIONS> switches[] = {
    {"s0", set<&S::zeroAtStart>},
    {"e0", set<&S::zeroAtEnd>},
    {"mr", set<&S::multiRafts>, readEventFile},
    {"mw", set<&S::multiWbnm>},
    {"b", set<&S::batch>},
    {"dt", glued<&S::dtMinutes>},
    {"thour"},  // the times of a .csv file are in hours anyway
    {"col", glued<&S::maxColumns>},
    {"csv", set<&S::output, OutputFormat::csv>},
    {"ts1", set<&S::output, OutputFormat::ts1>},
    {"ts2", set<&S::output, OutputFormat::ts2>},
    {"kavel", set<&S::inputModel, InputModel::kavel>},
    {"rafts", set<&S::inputModel, InputModel::rafts>},
    {"rorb", set<&S::inputModel, InputModel::rorb>},
    {"row", set<&S::inputModel, InputModel::rows>},
    {"urbs", set<&S::inputModel, InputModel::urbs>},
    {"wbnm", set<&S::inputModel, InputModel::wbnm>, set<&S::output, OutputFormat::ts1>},
    {"xp", set<&S::inputModel, InputModel::xp>},
    {"dss"},
    {"date", set<&S::dateTimes>},
    {"log", set<&S::logDetail>},
};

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
    msgWrite(0, refusal.message);
    printLine(" ");
    works = false;
  }
  return works;
}

}  // namespace

SERIES_OPTIONS readOptions(const Arguments& arguments) {
  SERIES_OPTIONS options;
  for (CommandLine line(arguments); line.next();) {
    if (!line.isOption()) {
      options.inputs.emplace_back(strTrimRight(line.argument()));
      continue;
    }
    const OptionResult result = line.apply(switches, options);
    if (result == OptionResult::unreadable)
      failRun(joined("ERROR - Reading argument value: ", strTrimRight(line.argument())));
    if (result == OptionResult::unknown)
      msgWrite(1, joined("WARNING - Unknown option: ", line.argument()));
  }
  const bool works = combinationWorks(options);
  if (works && !options.inputs.empty()) return options;
  if (works && !arguments.empty()) failRun("ERROR - No input file was named.");
  print(usageText);
  if (!works) failRun();
  finishRun(false);
}

}  // namespace vortan::stormseries
