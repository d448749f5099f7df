#include "tools/stationpack/run.h"

#include "host/console.h"

namespace vortan::stationpack {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::stationpack
