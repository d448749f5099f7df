#include "tools/cellmorph/run.h"

#include "host/console.h"

namespace vortan::cellmorph {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::cellmorph
