// stationpack's main routine.
#include "common/files/run.h"

#include <netcdf.h>

#include "host/console.h"
#include "tools/stationpack/usage.h"

namespace vortan::stationpack {

void run(const Arguments& arguments) {
  printLine("\nstationpack Build: ", versionText, "\n");
  printLine("Checking netcdf version: \n ", nc_inq_libvers());
  if (arguments.empty()) {
    print(usageText);
    finishRun(false);
  }
  failRun("ERROR - The conversions of stationpack are not available in this version.");
}

}  // namespace vortan::stationpack
