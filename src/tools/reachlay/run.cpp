#include "tools/reachlay/run.h"

#include "common/gis/exits.h"
#include "host/console.h"
#include "tools/reachlay/usage.h"

namespace vortan::reachlay {

void run(const Arguments& arguments) {
  printBuildAndArguments(arguments);
  if (arguments.empty()) {
    printIndented(usageText);
    gisExits();
  }
  endRunWithMessage("ERROR - The conversions of reachlay are not available in this version.");
}

}  // namespace vortan::reachlay
