// -resize: one cell for each block of cells, with their average, minimum or maximum.
#include <algorithm>
#include <limits>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

// Calls use(value) for the cells with data in a block. Blocks at the north and east may be cut off.
template <typename Use>
void forBlock(const Grid& grid, std::int64_t factor, Cell block, Use use) {
  const std::int64_t lastRow = std::min((block.row + 1) * factor, grid.rows);
  const std::int64_t lastColumn = std::min((block.column + 1) * factor, grid.columns);
  for (std::int64_t row = block.row * factor; row < lastRow; ++row) {
    for (std::int64_t column = block.column * factor; column < lastColumn; ++column) {
      if (const float value = grid.at(row, column); hasValue(value)) use(value);
    }
  }
}

float average(const Grid& grid, std::int64_t factor, Cell block) {
  double sum = 0.0;
  std::int64_t count = 0;
  forBlock(grid, factor, block, [&](float value) {
    sum += value;
    ++count;
  });
  return count == 0 ? noValue : static_cast<float>(sum / static_cast<double>(count));
}

float minimum(const Grid& grid, std::int64_t factor, Cell block) {
  float least = std::numeric_limits<float>::infinity();
  forBlock(grid, factor, block, [&](float value) { least = std::min(least, value); });
  return least == std::numeric_limits<float>::infinity() ? noValue : least;
}

float maximum(const Grid& grid, std::int64_t factor, Cell block) {
  float greatest = -std::numeric_limits<float>::infinity();
  forBlock(grid, factor, block, [&](float value) { greatest = std::max(greatest, value); });
  return greatest == -std::numeric_limits<float>::infinity() ? noValue : greatest;
}

using Method = float (*)(const Grid&, std::int64_t, Cell);

Method methodOf(ResizeMethod method) {
  switch (method) {
    case ResizeMethod::minimum:
      return minimum;
    case ResizeMethod::maximum:
      return maximum;
    case ResizeMethod::average:
      break;
  }
  return average;
}

void printSizes(double size, int factor, double newSize) {
  std::string text = "Current grid size = ";
  appendFixed(text, size, 10, 4);
  text += "\nResize factor     = ";
  appendFixed(text, factor, 10);
  text += "\nNew cell size (c) = ";
  appendFixed(text, newSize, 10, 4);
  printLine(text);
}

void run(const Settings& settings) {
  printLine("\nResizing grid.");
  if (settings.inputs.size() > 1)
    failRun("ERROR - More than one grid file specified with the resize option.");
  const int factor = settings.resizeFactor;
  if (factor < 1) failRun("ERROR - The factor of the resize option must be 1 or more.");

  printLine("\nLoading grid data...");
  const DataName& name = settings.inputs.front();
  const Grid grid = readGrid(name, {.memoryFor = {"storing input grid"}});
  GridHeader header = grid;
  header.rows = (grid.rows + factor - 1) / factor;
  header.columns = (grid.columns + factor - 1) / factor;
  header.dx = grid.dx * factor;
  header.dy = header.dx;
  printSizes(grid.dx, factor, header.dx);
  printMemory(header, "storing output grid");

  printLine("\nProcessing Output Row:");
  Grid result(header, 0.0F);
  const Method valueOf = methodOf(settings.resizeMethod);
  forRanges(result.cellCount(), [&](std::int64_t from, std::int64_t to) {
    for (std::int64_t i = from; i < to; ++i)
      result.values[static_cast<std::size_t>(i)] =
          valueOf(grid, factor, {i / header.columns, i % header.columns});
  });

  writeGrids(settings, header, {{"resized grid", "", result.values}});
}

std::string nameOf(const Settings& settings, const std::vector<DataName>& inputs) {
  return joined(inputs.front().base(), "_resize", strFromInt(settings.resizeFactor));
}

}  // namespace

constexpr Operation operations::resize = {.run = run, .gridNames = GridNames{.name = nameOf}};

}  // namespace vortan::cellmorph
