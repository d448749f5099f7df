#include "tools/cellmorph/endings.h"

#include "common/files/run.h"
#include "common/messages/messages.h"

namespace vortan::cellmorph {

void endRun(std::string_view message) {
  msgWrite(1, message);
  throw RunEnd{1};
}

void endRunAfterPause(std::string_view message, std::string_view line2) {
  msgWrite(1, message, line2);
  ENTEX_PAUSE();
  throw RunEnd{1};
}

void warnAndPause(std::string_view message) {
  msgWrite(1, message);
  ENTEX_PAUSE();
}

}  // namespace vortan::cellmorph
