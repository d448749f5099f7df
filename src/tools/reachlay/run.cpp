// reachlay's main routine.
#include "common/files/run.h"

#include "host/console.h"
#include "tools/reachlay/usage.h"

namespace vortan::reachlay {

void run(const Arguments& arguments) {
  printBuildAndArguments(arguments);
  if (arguments.empty()) {
    printIndented(usageText);
    finishRun(false);
  }
  failRun("ERROR - The conversions of reachlay are not available in this version.");
}

}  // namespace vortan::reachlay
