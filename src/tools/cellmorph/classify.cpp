// -classify: the number of the class in which each value lies, as a grid or, with -grc, as an ASCII
// grid with a table of its classes.
#include <algorithm>
#include <array>

#include "common/files/open_file.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/classes.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

void writeHeaderLine(FileUnit& file, std::string_view key, std::int64_t number) {
  std::string line(key);
  appendFixed(line, number, 10);
  file.writeLine(line);
}

void writeHeaderLine(FileUnit& file, std::string_view key, double number, int width, int decimals) {
  std::string line(key);
  appendFixed(line, number, width, decimals);
  file.writeLine(line);
}

void write_asc_header(FileUnit& file, std::string_view name, const GridHeader& header) {
  printLine("\nWriting Header for: ", name);
  // As many decimals as the cell size needs.
  const std::string size = strFromDouble(header.dx);
  const int decimals = static_cast<int>(size.size() - size.find('.')) - 1;
  writeHeaderLine(file, "ncols", header.columns);
  writeHeaderLine(file, "nrows", header.rows);
  const int cornerDecimals = decimalsFor(header.dx, std::max(decimals, 3));
  writeHeaderLine(file, "xllcorner", header.xll, 16, cornerDecimals);
  writeHeaderLine(file, "yllcorner", header.yll, 16, cornerDecimals);
  writeHeaderLine(file, "cellsize", header.dx, 8, std::max(decimals, 2));
}

void writeClassLine(FileUnit& file, std::size_t number, std::string_view name,
                    const std::array<int, 3>& colour) {
  std::string line;
  appendFixed(line, static_cast<std::int64_t>(number), 3);
  line += joined(" \"", name, "\" ");
  for (const int part : colour) appendFixed(line, part, 4);
  file.writeLine(line);
}

void writeClassTable(FileUnit& file, const std::vector<GridClass>& classes, bool colours) {
  const std::size_t above = classes.size() + 1;
  std::string count = "nClasses";
  appendFixed(count, static_cast<std::int64_t>(above), 3);
  file.writeLine(count);
  for (std::size_t k = 1; k < above; ++k) {
    const GridClass& entry = classes[k - 1];
    const double share = static_cast<double>(1000 * k / above) / 1000.0;
    writeClassLine(file, k, entry.name,
                   colours ? entry.colour : std::array{static_cast<int>(255.0 * share), 0, 0});
  }
  writeClassLine(file, above, "Above", {255, 0, 0});
}

// Northern row first; 0 where there is no data.
void writeClassNumbers(FileUnit& file, const Grid& grid) {
  std::string line;
  for (std::int64_t row = grid.rows - 1; row >= 0; --row) {
    line.clear();
    for (const float number : grid.row(row))
      appendFixed(line, hasValue(number) ? static_cast<int>(number) : 0, 4);
    file.writeLine(line);
  }
}

void writeClassifiedAsc(const Settings& settings, const Grid& grid,
                        const std::vector<GridClass>& classes) {
  printLine("Writting .asc in classified format.");
  const std::string name = settings.output.file();
  OpenFile file("O ", name);
  write_asc_header(*file, name, grid);
  writeClassTable(*file, classes, settings.colours);
  printMemory(grid, "conversion to integer grid");
  writeClassNumbers(*file, grid);
  file.close();
}

void run(const Settings& settings) {
  printLine("\nClassifying  grid.");
  if (settings.inputs.size() > 1)
    failRun("ERROR - Only a single grid file accepted for \"-classify\" option.");
  if (settings.colours && !settings.classifiedAsc)
    printLine("WARNING - Must specify \"-grc\" to get classified .asc grid.");

  printLine("\nLoading grid data...");
  const DataName& name = settings.inputs.front();
  Grid grid = readGrid(name, {.memoryFor = {"storing input grid", "storing output grid"},
                              .announcement = "Reading data..."});
  printLine("   Done.");
  const std::vector<GridClass> classes = readClasses(settings.classesFile, settings.colours,
                                                     {"classifications", "classes", "Classes"});

  printLine("\nProcessing Row:");
  grid.values =
      cellwise(grid, [&](float value) { return static_cast<float>(classOf(classes, value) + 1); });
  printLine("\n   Done.");

  if (!settings.classifiedAsc)
    return writeGrids(settings, grid, {{"clssified grid", "", grid.values}});
  if (settings.outputFormat->code != GRID_FORMAT_ASC)
    failRun("ERROR - \"-grc\" option only valid, if outputting to a .asc grid.");
  writeClassifiedAsc(settings, grid, classes);
}

}  // namespace

constexpr Operation operations::classify = {.run = run,
                                            .gridNames = GridNames{.suffix = "_classified"}};

}  // namespace vortan::cellmorph
