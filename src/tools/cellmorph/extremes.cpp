// -max and -min: the largest or smallest value of every cell, and the grid that it comes from.
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

// Grids are taken one by one, so memory is needed for one input at a time.
template <bool isMaximum>
void takeGrid(const Grid& grid, float number, std::span<float> best, std::span<float> sources) {
  forRanges(grid.cellCount(), [&](std::int64_t from, std::int64_t to) {
    const auto part = [&](auto cells) {
      return cells.subspan(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
    };
    takeBest<isMaximum>(part(std::span(grid.values)), number, part(best),
                        sources.empty() ? sources : part(sources));
  });
}

template <bool isMaximum>
void run(const Settings& settings) {
  const bool hasSources = !settings.noSourceGrid;
  printLine("\nProcessing \"", isMaximum ? "-max" : "-min", "\" option.");
  if (!hasSources) printLine("\nSupressing source grid following \"-src\" option.");

  ReadSteps steps{.memoryFor = {"external grid", "storing maximum / minimum values data"},
                  .announcement = "Processing: " + settings.inputs.front().text()};
  if (hasSources) steps.memoryFor.push_back("storing maximums / minimum source data");

  Grid best, grid;
  GridCells sources;
  float number = 0.0F;
  for (const DataName& name : settings.inputs) {
    if (number > 0.0F) {
      printLine("\nProcessing: ", name.text());
      steps = {.matching = &best};
    }
    grid = readGrid(name, steps, std::move(grid.values));
    printLine("\nComparing ", isMaximum ? "maximums" : "minimums", "...");
    if (++number > 1.0F) {
      takeGrid<isMaximum>(grid, number, best.values, sources);
    } else {
      best = std::move(grid);
      if (hasSources) sources = cellwise(best, [](float) { return 1.0F; });
    }
    printLine("   Done.");
  }

  if (!hasSources)
    return writeGrids(settings, best, {{"maximum / minimum values", "", best.values}});
  writeGrids(settings, best,
             {{"maximum / minimum values", "", best.values},
              {"maximum / minimum source file", "_src", sources}});
  writeSourceLegend(settings.output.base() + "_src_legend.csv", settings.inputs);
}

constexpr GridNames namesWith(std::string_view suffix) {
  return {.suffix = suffix, .others = "_src", .formatAdvice = true};
}

}  // namespace

constexpr Operation operations::maximum = {
    .run = run<true>, .inputs = Operation::any, .grids = namesWith("(maxmax)")};
constexpr Operation operations::minimum = {
    .run = run<false>, .inputs = Operation::any, .grids = namesWith("(minmin)")};

}  // namespace vortan::cellmorph
