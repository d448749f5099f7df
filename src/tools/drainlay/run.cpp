// drainlay's main routine.
#include "common/files/run.h"

#include "host/console.h"
#include "tools/drainlay/usage.h"

namespace vortan::drainlay {

void run(const Arguments& arguments) {
  printBuildAndArguments(arguments);
  if (arguments.empty()) {
    print(usageText);
    finishRun(false);
  }
  failRun("ERROR - The conversions of drainlay are not available in this version.");
}

}  // namespace vortan::drainlay
