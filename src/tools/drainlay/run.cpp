#include "tools/drainlay/run.h"

#include "common/gis/exits.h"
#include "host/console.h"
#include "tools/drainlay/usage.h"

namespace vortan::drainlay {

void run(const Arguments& arguments) {
  printBuildAndArguments(arguments);
  if (arguments.empty()) {
    print(usageText);
    gisExits();
  }
  endRunWithMessage("ERROR - The conversions of drainlay are not available in this version.");
}

}  // namespace vortan::drainlay
