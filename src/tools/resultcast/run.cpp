#include "tools/resultcast/run.h"

#include "host/console.h"

namespace vortan::resultcast {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::resultcast
