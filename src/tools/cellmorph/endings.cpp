#include "tools/cellmorph/endings.h"

#include "common/files/run.h"
#include "host/console.h"

namespace vortan::cellmorph {

void endRun(std::string_view message) {
  printLine("\n", message);
  throw RunEnd{1};
}

void endRunAfterPause(std::string_view message) {
  warnAndPause(message);
  throw RunEnd{1};
}

void warnAndPause(std::string_view message) {
  printLine("\n", message);
  ENTEX_PAUSE();
}

}  // namespace vortan::cellmorph
