#include "tools/stormseries/run.h"

#include "host/console.h"

namespace vortan::stormseries {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::stormseries
