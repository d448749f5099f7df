#include "tools/resultcast/run.h"

#include "common/files/run.h"
#include "host/console.h"
#include "tools/resultcast/usage.h"

namespace vortan::resultcast {

void run(const Arguments& arguments) {
  printBuildAndArguments(arguments);
  printLine("\nInitialising input structure...");
  printLine("Done.");
  if (arguments.empty()) {
    printIndented(usageText);
    finishRun(false);
  }
  failRun("ERROR - The conversions of resultcast are not available in this version.");
}

}  // namespace vortan::resultcast
