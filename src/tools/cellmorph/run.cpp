#include "tools/cellmorph/run.h"

#include "common/files/registry.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/options.h"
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

  const Settings settings = readArguments(arguments);
  gridInitialise();
  runOperation(settings);

  const auto seconds = [](double time) { return strFromRealDp(static_cast<float>(time), 3); };
  std::string lastWords = "\nFinished.";
  if (settings.timeit) {
    lastWords += joined("\nTime reading GRIDs: ", seconds(runTimes().reading), " seconds",
                        "\nTime writing GRIDs: ", seconds(runTimes().writing), " seconds");
  }
  finishRun(settings.batch, lastWords);
}

}  // namespace vortan::cellmorph
