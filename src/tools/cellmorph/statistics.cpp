// -stat...: minimum, maximum, ranks, median, mean and wet share of every cell over many grids.
#include "tools/cellmorph/statistics.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"

namespace vortan::cellmorph {
namespace {

// What is asked for. The first three are gathered while the grids are read, one by one; ranks and
// mean need all values of a cell at once.
struct Selection {
  std::optional<Statistic> minimum;  // where every grid is wet
  std::optional<Statistic> maximum;  // where any grid is wet
  std::optional<Grid> wetShare;
  std::vector<int> ranks;
  int medianRank = 0;  // 0: not asked for
  bool mean = false;

  bool needsStack() const { return !ranks.empty() || mean; }
};

std::string text(std::int64_t number) { return strFromInt(number); }

void selectRanks(const Settings& settings, Selection& selection) {
  const int grids = static_cast<int>(settings.inputFiles.size());
  selection.ranks = settings.ranks;
  if (settings.allRanks) {
    printLine("Processing all ", text(grids), " ranks");
    selection.ranks.resize(settings.inputFiles.size());
    std::iota(selection.ranks.begin(), selection.ranks.end(), 1);
  }
  if (settings.statMedian || settings.statAll) {
    selection.medianRank = grids / 2 + 1;
    printLine("For ", text(grids), " files the median rank is ", text(selection.medianRank));
    selection.ranks.push_back(selection.medianRank);
  }
  std::vector<int> once;
  for (const int rank : selection.ranks) {
    if (rank < 1 || rank > grids)
      failRun(joined("ERROR - Unable to process rank ", text(rank), " as only ", text(grids),
                     " input grids."));
    if (std::ranges::find(once, rank) == once.end()) once.push_back(rank);
  }
  selection.ranks = once;
}

// Calls take(cell, value) for every cell of the grid, in parallel.
template <typename Take>
void forValues(const Grid& grid, Take take) {
  forRanges(grid.cellCount(), [&](std::int64_t from, std::int64_t to) {
    for (auto i = static_cast<std::size_t>(from); i < static_cast<std::size_t>(to); ++i)
      take(i, grid.values[i]);
  });
}

void takeMinimum(Statistic& minimum, const Grid& grid, float number) {
  forValues(grid, [&](std::size_t i, float value) {
    float& least = minimum.values.values[i];
    const bool dryBefore = number > 1.0F && !hasValue(least);
    if (dryBefore || value >= least) return;
    least = value;
    minimum.sources[i] = hasValue(value) ? number : noValue;
  });
}

void takeMaximum(Statistic& maximum, const Grid& grid, float number) {
  forValues(grid, [&](std::size_t i, float value) {
    float& greatest = maximum.values.values[i];
    if (!hasValue(value) || value <= greatest) return;
    greatest = value;
    maximum.sources[i] = number;
  });
}

void takeWetShare(Grid& count, const Grid& grid) {
  forValues(grid, [&](std::size_t i, float value) {
    if (hasValue(value))
      count.values[i] = hasValue(count.values[i]) ? count.values[i] + 1.0F : 1.0F;
  });
}

void prepare(const Settings& settings, const GridHeader& header, Selection& selection) {
  if (selection.needsStack()) {
    const std::int64_t cells = header.cellCount() * std::ssize(settings.inputFiles);
    printLine("\nAllocating ", text(cells / 250000), " Mb of memory for storing all grids.");
  }
  if (settings.statMin || settings.statAll) selection.minimum.emplace(header);
  if (settings.statMax || settings.statAll) selection.maximum.emplace(header);
  if (settings.statFrac || settings.statAll) selection.wetShare.emplace(header, noValue);
}

// The grids themselves, when a statistic needs them; else only the header of the first.
GridStack readGrids(const Settings& settings, Selection& selection) {
  GridStack stack;
  Grid first;
  float number = 0.0F;
  for (const std::string& name : settings.inputFiles) {
    Grid grid = readGrid(name, {.matching = number > 0.0F ? &first : nullptr, .sameNoData = true});
    if (number == 0.0F) {
      static_cast<GridHeader&>(first) = grid;
      first.name = name;
      prepare(settings, first, selection);
    }
    ++number;
    if (selection.minimum) takeMinimum(*selection.minimum, grid, number);
    if (selection.maximum) takeMaximum(*selection.maximum, grid, number);
    if (selection.wetShare) takeWetShare(*selection.wetShare, grid);
    if (selection.needsStack()) stack.push_back(std::move(grid));
  }
  printLine("\nFinished reading input grids.");
  if (stack.empty()) stack.push_back(std::move(first));
  return stack;
}

// The value at a place among a cell's sorted values, and the number of its grid. Dry grids come
// before wet ones, equal values in the order of the grids. Values are shuffled.
struct Ranked {
  float value;
  float source;
};
Ranked valueAtRank(std::span<float> values, std::span<float> shuffled, int rank) {
  constexpr float lowest = -std::numeric_limits<float>::infinity();
  std::ranges::replace_if(
      values, [](float value) { return !hasValue(value); }, lowest);
  std::ranges::copy(values, shuffled.begin());
  std::ranges::nth_element(shuffled, shuffled.begin() + (rank - 1));
  const float found = shuffled[static_cast<std::size_t>(rank - 1)];
  auto equalsBefore =
      rank - 1 - std::ranges::count_if(values, [=](float value) { return value < found; });
  std::size_t source = 0;
  while (values[source] != found || equalsBefore-- > 0) ++source;
  return {found == lowest ? noValue : found, static_cast<float>(source + 1)};
}

Statistic rankOf(const GridStack& stack, int rank) {
  Statistic result(stack.front());
  forCells(stack, [&](std::size_t cell, std::span<float> values, std::span<float> shuffled) {
    if (std::ranges::none_of(values, hasValue)) return;
    const Ranked ranked = valueAtRank(values, shuffled, rank);
    result.values.values[cell] = ranked.value;
    result.sources[cell] = ranked.source;
  });
  return result;
}

std::string legendName(const Settings& settings) {
  if (settings.outputName.empty())
    return pathStripExtension(settings.inputFiles.front()) + "_Src_legend.csv";
  return settings.output.format->hasLayers
             ? settings.output.companion("_src_legend.csv", "_srs_legend.csv")
             : settings.output.companion("_Src_legend.csv");
}

void writeWetShare(const Settings& settings, const Grid& count) {
  printLine("\nProcessing grid fraction wet...");
  const auto grids = static_cast<float>(settings.inputFiles.size());
  GridCells share = cellwise(count, [=](float wet) { return wet / grids; });
  printLine("Done.");
  writeGrids(settings, count, {{"fraction values", "_Frac_Wet", share}});
}

}  // namespace

void writeStatistic(const Settings& settings, Statistic statistic, const StatisticWords& words) {
  const std::string valueText = joined(words.values, " values");
  const std::string sourceText = joined(words.source, " source file");
  const std::string valueSuffix = joined(words.suffix, "_Val");
  const std::string sourceSuffix = joined(words.suffix, "_Src");
  Grid& values = statistic.values;
  writeGrids(settings, values, {{valueText, valueSuffix, values.values}});
  if (!settings.noSourceGrid)
    writeGrids(settings, values, {{sourceText, sourceSuffix, statistic.sources}});
}

void statistics(const Settings& settings) {
  const std::size_t grids = settings.inputFiles.size();
  printLine("\nProcessing Grid Stats.");
  if (grids < 2) failRun("ERROR - Expecting more than 1 grid for \"-stat\" option..");
  printLine("Processing stats from ", text(static_cast<std::int64_t>(grids)), " grids.");
  Selection selection;
  selectRanks(settings, selection);
  selection.mean = settings.statMean || settings.statAll;
  if (selection.mean) checkMeanOptions(settings);

  const GridStack stack = readGrids(settings, selection);
  if (!settings.noSourceGrid) writeSourceLegend(legendName(settings), settings.inputFiles);

  if (selection.minimum) {
    printLine("\nProcessing grid minimums...\nDone.");
    writeStatistic(settings, std::move(*selection.minimum), {"_Min", "minimum", "minimum"});
    selection.minimum.reset();
  }
  if (selection.maximum) {
    printLine("\nProcessing grid maximums...\nDone.");
    writeStatistic(settings, std::move(*selection.maximum), {"_Max", "maximums", "maximums"});
    selection.maximum.reset();
  }
  for (const int rank : selection.ranks) {
    const std::string suffix =
        rank == selection.medianRank ? "_Median" : joined("_Rank", text(rank));
    writeStatistic(settings, rankOf(stack, rank), {suffix, "rank", "rank / median"});
  }
  if (selection.mean) writeStatistic(settings, meanOf(settings, stack), {"_Mean", "mean", "mean"});
  if (selection.wetShare) writeWetShare(settings, *selection.wetShare);
}

}  // namespace vortan::cellmorph
