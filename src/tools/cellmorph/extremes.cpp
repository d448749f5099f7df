// -max and -min: the largest or smallest value of every cell, and the grid that it comes from.
#include "common/files/output_file.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

template <bool isMaximum>
void takeBand(std::size_t first, std::span<const float> cells, float number, GridCells& best,
              GridCells& sources) {
  forRanges(std::ssize(cells), [&](std::int64_t begin, std::int64_t end) {
    const auto from = static_cast<std::size_t>(begin), size = static_cast<std::size_t>(end - begin);
    const auto part = [&](GridCells& whole) {
      return whole.empty() ? std::span<float>() : std::span(whole).subspan(first + from, size);
    };
    takeBest<isMaximum>(cells.subspan(from, size), number, part(best), part(sources));
  });
}

template <bool isMaximum>
void run(const Settings& settings) {
  const bool hasSources = !settings.noSourceGrid;
  printLine("\nProcessing \"", isMaximum ? "-max" : "-min", "\" option.");
  if (!hasSources) printLine("\nSupressing source grid following \"-src\" option.");
  const auto sayCompared = [] {
    printLine("\nComparing ", isMaximum ? "maximums" : "minimums", "...\n   Done.");
  };

  ReadSteps steps{.memoryFor = {"external grid", "storing maximum / minimum values data"},
                  .announcement = "Processing: " + settings.inputs.front().text()};
  if (hasSources) steps.memoryFor.push_back("storing maximums / minimum source data");
  Grid best = readGrid(settings.inputs.front(), steps);
  GridCells sources;
  if (hasSources) sources = cellwise(best, [](float) { return 1.0F; });
  sayCompared();

  // The others are taken one by one, each in bands: memory holds the result alone.
  float number = 1.0F;
  for (const DataName& name : std::span(settings.inputs).subspan(1)) {
    ++number;
    printLine("\nProcessing: ", name.text());
    readInBands(name, best, [&](std::size_t first, std::span<const float> cells) {
      takeBand<isMaximum>(first, cells, number, best.values, sources);
    });
    sayCompared();
  }

  if (!hasSources)
    return writeGrids(settings, best, {{"maximum / minimum values", "", best.values}});
  OutputSet outputs;  // an older legend would name other sources
  writeGrids(settings, best,
             {{"maximum / minimum values", "", best.values},
              {"maximum / minimum source file", "_src", sources}});
  writeSourceLegend(settings.output.base() + "_src_legend.csv", settings.inputs);
  outputs.takeNames();
}

constexpr GridNames namesWith(std::string_view suffix) {
  return {.suffix = suffix, .others = "_src", .formatAdvice = true};
}

}  // namespace

constexpr Operation operations::maximum = {
    .run = run<true>, .inputs = Operation::any, .gridNames = namesWith("(maxmax)")};
constexpr Operation operations::minimum = {
    .run = run<false>, .inputs = Operation::any, .gridNames = namesWith("(minmin)")};

}  // namespace vortan::cellmorph
