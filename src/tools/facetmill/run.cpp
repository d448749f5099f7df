#include "tools/facetmill/run.h"

#include "host/console.h"

namespace vortan::facetmill {

void run(const Arguments&) { printLine("\nBuild: ", versionText, "\n"); }

}  // namespace vortan::facetmill
