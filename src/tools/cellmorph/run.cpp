// cellmorph's main routine.
#include "common/files/run.h"

#include "common/files/registry.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/creation_args.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/options.h"
#include "tools/cellmorph/run_files.h"
#include "tools/cellmorph/times.h"
#include "tools/cellmorph/usage.h"

namespace vortan::cellmorph {

void run(const Arguments& arguments) {
  entexRegistry().programName = "cellmorph";
  printLine("\nBuild: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    finishRun(false);
  }

  Settings settings = readArguments(arguments);
  gridInitialise();
  readCreationArgs(settings);
  settleFiles(settings);
  settings.operation->run(settings);
  gridCloseAll();

  finishRun(settings.batch, lastWords(settings.timeit));
}

}  // namespace vortan::cellmorph
