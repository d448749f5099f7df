#include "tools/facetmill/options.h"

#include "common/control/command_line.h"
#include "common/text/text.h"

namespace vortan::facetmill {
namespace {

using namespace option;
using R = FACETMILL_RUN;

constexpr Option<FACETMILL_RUN> options[] = {
    {"b", set<&R::batchMode>}, {"sms", set<&R::toSms>}, {"tin", set<&R::toSms>},
    {"12d", set<&R::to12d>},   {"tri", set<&R::toTri>}, {"vm", set<&R::toTri>},
    {"mif", set<&R::withMif>},
};

}  // namespace

FACETMILL_RUN facetmill_parse_arguments(const Arguments& arguments) {
  FACETMILL_RUN run;
  int inputs = 0;
  for (CommandLine line(arguments); line.next();) {
    if (!line.isOption()) {
      run.inputName = strTrimRight(line.argument());
      ++inputs;
    } else if (line.apply(options, run) != OptionResult::applied) {
      failRun(joined("ERROR - Incorrect flag specified: \"", line.argument(), "\""));
    }
  }
  if (inputs > 1) failRun("ERROR - Can only specify one input file.");
  if (!run.toSms && !run.to12d && !run.toTri)
    failRun("ERROR - Must specify which format to convert to (see options).");
  return run;
}

}  // namespace vortan::facetmill
