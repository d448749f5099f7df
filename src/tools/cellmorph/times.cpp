#include "tools/cellmorph/times.h"

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan::cellmorph {

RunTimes& runTimes() {
  static RunTimes times;
  static const RunSettings ofRun(times);
  return times;
}

std::string lastWords(bool withTimes) {
  if (!withTimes) return "\nFinished.";
  const auto seconds = [](double time) { return strFromRealDp(static_cast<float>(time), 3); };
  return joined("\nFinished.\nTime reading GRIDs: ", seconds(runTimes().reading), " seconds",
                "\nTime writing GRIDs: ", seconds(runTimes().writing), " seconds");
}

}  // namespace vortan::cellmorph
