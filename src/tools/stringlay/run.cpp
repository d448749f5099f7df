#include "tools/stringlay/run.h"

#include "host/console.h"

namespace vortan::stringlay {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::stringlay
