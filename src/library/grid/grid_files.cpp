/*
 * Opens grid layers and shows their headers to the user, and writes a grid's cells as text. The
 * full opening looks for the projection first, then opens the layer and reads its header, and
 * leaves the layer open under the returned id. The echo works on a layer that the caller has
 * opened already.
 */
#include "library/grid/grid_files.h"

#include "common/files/paths.h"
#include "common/gis/projection.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"

namespace vortan {
namespace {

// "" when there is no .prj file or no projected system in it.
std::string projectionBeside(const std::string& gridName) {
  const std::string prj = findInputFile(pathStripExtension(gridName) + ".prj");
  if (prj.empty()) return "";
  printLine("\nUsing ", prj, " for setting projection.");
  const std::string text = readPrjFile(prj);
  if (!strContainsNoCase(text, "PROJCS")) {
    printLine("\nWARNING - Unable to find PROJCS line in ", prj);
    return "";
  }
  printLine("\nshp Projection: ", text);
  return text;
}

}  // namespace

GridFileHeader read_grid_header(const std::string& name) {
  GridFileHeader header;
  header.projection = projectionBeside(name);
  header.id = gridOpenLayer(name, LayerMode::input);
  // Assigns the base part alone, so the projection and id set above survive.
  static_cast<GridHeader&>(header) = gridReadHeader(header.id);
  printLine("\nExternal Grid Info: ", strFromInt(header.rows), " rows by ",
            strFromInt(header.columns), " columns with ",
            strFromReal(static_cast<float>(header.dx)), " cell size.");
  return header;
}

GridHeader read_header_echo(int id, std::string_view name) {
  printLine("\nReading Header for: ", name);
  const GridHeader header = gridReadHeader(id);
  // Takes the line by value because the number is appended to it; the format is a width, then
  // decimals for real numbers.
  const auto show = [](std::string line, auto value, auto... format) {
    appendFixed(line, value, format...);
    printLine(line);
  };
  show("Number Rows:", header.rows, 12);
  show("Number Columns:", header.columns, 12);
  show("X LL Corner:", header.xll, 16, 3);
  show("Y LL Corner:", header.yll, 16, 3);
  show("Cell Size:", header.dx, 10, 3);
  show("NODATA_value: ", header.noData, 12, 3);
  return header;
}

void write_grid_rows(const Grid& grid, FileUnit& file) {
  printLine("\nWriting Row:");
  std::string line;
  // Row 0 is the southern one, so three rows are written as 2, 1, 0. A grid without rows writes
  // none.
  for (std::int64_t row = grid.rows; row > 0; --row) {
    line.clear();
    for (const float value : grid.row(row - 1)) appendFixed(line, value, 11, 4);
    file.writeLine(line);
  }
  printLine("\n   Done");
}

}  // namespace vortan
