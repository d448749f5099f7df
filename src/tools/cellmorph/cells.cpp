/*
 * Frames a loop over rows: printRows before it, endRows after it, which breaks the line from 100
 * rows on.
 */
#include "tools/cellmorph/cells.h"

#include "grid/progress.h"
#include "host/console.h"

namespace vortan::cellmorph {

constexpr std::int64_t shownRows = 100;

void printRows(std::string_view heading, std::int64_t rows) {
  printLine("\n", heading);
  printRowProgress(1, rows + 1, shownRows);
}

void endRows(std::int64_t rows) {
  if (rows >= shownRows) printLine();
}

}  // namespace vortan::cellmorph
