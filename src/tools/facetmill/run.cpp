// facetmill's main routine.
#include "common/files/run.h"

#include "host/console.h"
#include "tools/facetmill/usage.h"

namespace vortan::facetmill {

void run(const Arguments& arguments) {
  printLine("\nExecutable: ", programPath());
  printLine("\nfacetmill Build: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    finishRun(false);
  }
  failRun("ERROR - The conversions of facetmill are not available in this version.");
}

}  // namespace vortan::facetmill
