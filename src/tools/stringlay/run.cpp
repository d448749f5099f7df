// stringlay's main routine.
#include "common/files/run.h"

#include "host/console.h"
#include "tools/stringlay/usage.h"

namespace vortan::stringlay {

void run(const Arguments& arguments) {
  printLine("\nBuild: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    finishRun(false);
  }
  failRun("ERROR - The conversions of stringlay are not available in this version.");
}

}  // namespace vortan::stringlay
