#include "tools/cellmorph/run.h"

#include "common/files/registry.h"
#include "common/text/numbers.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/options.h"
#include "tools/cellmorph/preparation.h"
#include "tools/cellmorph/times.h"
#include "tools/cellmorph/usage.h"

namespace vortan::cellmorph {

void run(const Arguments& arguments) {
  entexRegistry().programName = "cellmorph";
  printLine("\nBuild: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    return ENTEX_PAUSE();
  }

  Settings settings = readArguments(arguments);
  expandInputNames(settings);
  gridInitialise();
  readCreationArgs(settings);
  findProjection(settings);
  runOperation(settings);

  printLine("\nFinished.");
  if (settings.timeit) {
    printLine("Time reading GRIDs: ", strFromRealDp(static_cast<float>(runTimes().reading), 3),
              " seconds");
    printLine("Time writing GRIDs: ", strFromRealDp(static_cast<float>(runTimes().writing), 3),
              " seconds");
  }
  if (!settings.batch) ENTEX_PAUSE();
}

}  // namespace vortan::cellmorph
