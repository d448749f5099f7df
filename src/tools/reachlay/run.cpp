#include "tools/reachlay/run.h"

#include "host/console.h"

namespace vortan::reachlay {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::reachlay
