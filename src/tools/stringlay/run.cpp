#include "tools/stringlay/run.h"

#include "common/gis/exits.h"
#include "host/console.h"
#include "tools/stringlay/usage.h"

namespace vortan::stringlay {

void run(const Arguments& arguments) {
  printLine("\nBuild: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    gisExits();
  }
  endRunWithMessage("ERROR - The conversions of stringlay are not available in this version.");
}

}  // namespace vortan::stringlay
