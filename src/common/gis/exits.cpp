#include "common/gis/exits.h"

#include "common/files/output_file.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/gis/layer.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

void gisExits() {
  static bool entered = false;
  struct Entry {
    bool outermost = !entered;
    Entry() { entered = true; }
    ~Entry() { entered = !outermost; }
  } const entry;

  if (entry.outermost) {
    const OutputsGivenUp failed(entexRegistry().exitStatus != 0);
    gisCloseAllLayers();
  } else {
    // A layer that couldn't be closed has led back here: the others are left alone.
    printLine("Should not be here [gisExits called recursively.  Please contact ", supportAddress,
              "]");
  }
  ENTEX_EXITS();
}

void endRunWithMessage(std::string_view text, std::string_view line2, std::string_view line3) {
  msgWrite(1, text, line2, line3);
  gisExits();
}

void endRunWithInternalError(std::string_view routine) {
  printLine("\nShould not be here [", routine, "] - please contact ", supportAddress, ".");
  gisExits();
}

}  // namespace vortan
