#include "tools/cellmorph/inputs.h"

#include <algorithm>
#include <cmath>

#include "common/files/one_by_one.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {
namespace {

// Coordinates are rounded in files. But cells of a grid in degrees are smaller than this.
double matchTolerance(const GridHeader& grid) { return std::min<double>(0.01F, 0.05 * grid.dx); }

}  // namespace

Grid readGrid(const DataName& name, const ReadSteps& steps) {
  const Stopwatch stopwatch(runTimes().reading);
  const OpenGrid input = gridOpenLayer(name, LayerMode::input, steps.format);
  const GridHeader header = gridReadHeader(input);
  if (steps.matching) check_grids_match(*steps.matching, header);
  for (const std::string_view text : steps.memoryFor) printMemory(header, text);
  if (!steps.announcement.empty()) printLine("\n", steps.announcement);
  return gridRead(input);
}

void readInBands(const DataName& name, const GridHeader& matching,
                 const std::function<void(std::size_t first, std::span<const float> cells)>& take) {
  const Stopwatch stopwatch(runTimes().reading);
  const OpenGrid input = gridOpenLayer(name, LayerMode::input);
  check_grids_match(matching, gridReadHeader(input));
  gridReadInBands(input, take);
}

Grid readInputGrid(const Settings& settings) {
  printLine("\nLoading grid data...");
  Grid grid = readGrid(settings.inputs[0],
                       {.memoryFor = {"storing input grid"}, .announcement = "Reading data..."});
  printLine("   Done.");
  return grid;
}

void requireOneGrid(const Settings& settings) {
  if (settings.inputs.size() > 1) failRun("ERROR - Only one input grid file supported.");
}

void refuseThirdInput(const std::vector<DataName>& inputs, std::string_view message) {
  if (inputs.size() == 3)
    failRun("ERROR - Three input grids found where two are used.",
            "        Name the output with \"-out\".");
  if (inputs.size() > 3) failRun(message);
}

void forEachInput(const Settings& settings, const std::vector<DataName>& inputs,
                  const std::function<void(const DataName& input)>& convert,
                  const std::function<void()>& conclude) {
  if (inputs.size() == 1 && settings.missing.empty()) {
    convert(inputs.front());
    return conclude();
  }
  OneByOne run;
  for (const std::string& name : settings.missing) run.noteMissing(name);
  for (const DataName& input : inputs) run.convert(input.text(), [&] { convert(input); });
  conclude();
  run.finish(settings.batch, lastWords(settings.timeit));
}

std::string numberedFile(std::string_view text, std::int64_t number, std::string_view name) {
  std::string line(text);
  appendFixed(line, number, 3);
  return joined(line, ": ", name);
}

void printMemory(const GridHeader& grid, std::string_view text) {
  printLine("\nAllocating ", strFromInt(grid.cellCount() / 250), "Kb memory for ", text, "...");
}

void check_grids_match(const GridHeader& a, const GridHeader& b) {
  const double tolerance = matchTolerance(a);
  bool match = true;
  const auto compare = [&match](std::string_view text, const auto& inA, const auto& inB,
                                double most, std::string (*toText)(decltype(inA + inB))) {
    if (std::abs(static_cast<double>(inA - inB)) <= most) return;
    printLine("\nERROR - ", text, toText(inA), " and ", toText(inB));
    match = false;
  };
  compare("number of rows for input grids do not match. Rows = ", a.rows, b.rows, 0, strFromInt);
  compare("number of columns for input grids do not match. Columns = ", a.columns, b.columns, 0,
          strFromInt);
  compare("x coordinates of input grids do not match. xll = ", a.xll, b.xll, tolerance,
          strFromDouble);
  compare("y coordinates of input grids do not match. yll = ", a.yll, b.yll, tolerance,
          strFromDouble);
  compare("cell size of input grids do not match. cell sizes = ", a.dx, b.dx, tolerance,
          strFromDouble);
  if (!match) failRun("ERROR - dimensions of grids do not match (see above for details).");
  const double apart = std::abs(a.dx - b.dx) * static_cast<double>(std::max(a.columns, a.rows));
  if (apart > 0.5 * a.dx)
    msgWrite(
        1, joined("WARNING - The cell sizes of the input grids are ", strFromDouble(a.dx), " and ",
                  strFromDouble(b.dx), ". Their last cells lie ", strFromDouble(apart), " apart."));
}

}  // namespace vortan::cellmorph
