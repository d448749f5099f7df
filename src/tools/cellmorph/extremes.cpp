// -max and -min: the largest or smallest value of every cell, and the grid that it comes from.
#include "common/files/paths.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

// Whether a value takes the place of the best one so far, which may be none; ties keep the earlier
// grid.
template <bool maximum>
bool beats(float value, float best) {
  return hasValue(value) && !(maximum ? best >= value : best <= value);
}

// Grids are taken one by one, so memory is needed for one input at a time.
template <bool maximum>
void takeGrid(const Grid& grid, float number, std::vector<float>& best,
              std::vector<float>& sources) {
  const bool hasSources = !sources.empty();
  forRanges(grid.cellCount(), [&](std::int64_t from, std::int64_t to) {
    for (auto i = static_cast<std::size_t>(from); i < static_cast<std::size_t>(to); ++i) {
      if (!beats<maximum>(grid.values[i], best[i])) continue;
      best[i] = grid.values[i];
      if (hasSources) sources[i] = number;
    }
  });
}

}  // namespace

void extremes(const Settings& settings) {
  const bool isMaximum = settings.asksFor(Operation::maximum);
  const bool hasSources = !settings.noSourceGrid;
  printLine("\nProcessing \"", isMaximum ? "-max" : "-min", "\" option.");
  if (!hasSources) printLine("\nSupressing source grid following \"-src\" option.");

  ReadSteps steps{.memoryFor = {"external grid", "storing maximum / minimum values data"},
                  .announcement = "Processing: " + settings.inputFiles.front()};
  if (hasSources) steps.memoryFor.push_back("storing maximums / minimum source data");

  Grid best;
  std::vector<float> sources;
  float number = 0.0F;
  for (const std::string& name : settings.inputFiles) {
    if (number > 0.0F) {
      printLine("\nProcessing: ", name);
      steps = {.matching = &best};
    }
    const Grid grid = readGrid(name, steps);
    if (number == 0.0F) {
      best = Grid(grid, noValue);
      if (hasSources) sources = best.values;
    }
    printLine("\nComparing ", isMaximum ? "maximums" : "minimums", "...");
    (isMaximum ? takeGrid<true> : takeGrid<false>)(grid, ++number, best.values, sources);
    printLine("   Done.");
  }

  if (!hasSources)
    return writeGrids(settings, best, {{"maximum / minimum values", "", best.values}});
  writeGrids(settings, best,
             {{"maximum / minimum values", "", best.values},
              {"maximum / minimum source file", "_src", sources}});
  writeSourceLegend(settings.output.companion("_src_legend.csv"), settings.inputFiles);
}

}  // namespace vortan::cellmorph
