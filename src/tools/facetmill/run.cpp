#include "tools/facetmill/run.h"

#include "common/gis/exits.h"
#include "host/console.h"
#include "tools/facetmill/usage.h"

namespace vortan::facetmill {

void run(const Arguments& arguments) {
  printLine("\nExecutable: ", programPath());
  printLine("\nfacetmill Build: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    return waitForEnter();
  }
  endRunWithMessage("ERROR - The conversions of facetmill are not available in this version.");
}

}  // namespace vortan::facetmill
