/*
 * Builds the five header lines in one string, with values right behind their keywords in fixed
 * widths, and writes them with a single call.
 */
#include "tools/cellmorph/asc_header.h"

#include <algorithm>

#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::cellmorph {
namespace {

// For "12.5" the length 4 less the point's place 2, less 1, gives 1.
int decimalsOf(double value) {
  const std::string text = shortestText(value);
  const std::size_t point = text.find('.');
  return point == std::string::npos ? 0 : static_cast<int>(text.size() - point) - 1;
}

}  // namespace

void write_asc_header(FileUnit& file, std::string_view name, const GridHeader& grid) {
  printLine("\nWriting Header for: ", name);
  std::string text = "ncols";
  appendFixed(text, grid.columns, 10);
  text += "\nnrows";
  appendFixed(text, grid.rows, 10);
  text += "\nxllcorner";
  appendFixed(text, grid.xll, 16, 3);
  text += "\nyllcorner";
  appendFixed(text, grid.yll, 16, 3);
  text += "\ncellsize";
  // The cell size keeps all its decimals, at least two: 25 gets 2, 0.125 gets 3.
  appendFixed(text, grid.dx, 8, std::max(2, decimalsOf(grid.dx)));
  file.writeLine(text);
}

}  // namespace vortan::cellmorph
