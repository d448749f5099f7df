#include "tools/drainlay/run.h"

#include "host/console.h"

namespace vortan::drainlay {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::drainlay
