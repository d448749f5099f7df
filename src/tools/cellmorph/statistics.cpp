// -stat...: minimum, maximum, ranks, median, mean and wet share of every cell over many grids.
#include "tools/cellmorph/statistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "common/files/output_file.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {
namespace {

std::string text(std::int64_t number) { return strFromInt(number); }

// The ranks that are asked for, each once. The median is one of them.
std::vector<int> selectRanks(const Settings& settings, int medianRank) {
  const int grids = static_cast<int>(settings.inputs.size());
  std::vector<int> ranks = settings.ranks;
  if (settings.allRanks) {
    printLine("Processing all ", text(grids), " ranks");
    ranks.resize(settings.inputs.size());
    std::iota(ranks.begin(), ranks.end(), 1);
  }
  if (medianRank > 0) {
    printLine("For ", text(grids), " files the median rank is ", text(medianRank));
    ranks.push_back(medianRank);
  }
  std::vector<int> once;
  for (const int rank : ranks) {
    if (rank < 1 || rank > grids)
      failRun(joined("ERROR - Unable to process rank ", text(rank), " as only ", text(grids),
                     " input grids."));
    if (std::ranges::find(once, rank) == once.end()) once.push_back(rank);
  }
  return once;
}

// The outputs can have one no-data value only. Values that are no usual numbers are replaced
// anyway.
void checkNoData(const GridStack& stack, const std::vector<DataName>& names) {
  const double first = stack.header().noData;
  for (std::size_t i = 1; i < stack.size(); ++i) {
    const double other = stack.header(i).noData;
    if (!isUsualNoData(first) || !isUsualNoData(other) || std::abs(first - other) <= 0.01) continue;
    failRun(joined("ERROR - \"NODATA_value\" data does not match for grid ", names[0].text(),
                   " and ", names[i].text()));
  }
}

GridStack openGrids(const std::vector<DataName>& names) {
  GridStack stack(names);
  for (std::size_t i = 1; i < stack.size(); ++i) check_grids_match(stack.header(), stack.header(i));
  checkNoData(stack, names);
  return stack;
}

template <typename Take>
void readGrids(GridStack& stack, Take take) {
  for (;;) {
    {
      const Stopwatch stopwatch(runTimes().reading);
      if (!stack.readBand()) break;
    }
    forBlocks(stack, take);
  }
  printLine("\nFinished reading input grids.");
}

void takeMinimum(const CellBlock& block, Statistic& minimum) {
  const std::span<float> values = block.of(minimum.values);
  const std::span<float> sources = block.of(minimum.sources);
  std::ranges::fill(values, noValue);
  for (std::size_t grid = 0; grid < block.grids.size(); ++grid)
    takeBest<false>(block.grids[grid], static_cast<float>(grid + 1), values, sources);
  // One dry grid makes the minimum dry.
  for (std::size_t i = 0; i < block.size(); ++i) {
    if (block.wet[i] == static_cast<float>(block.grids.size())) continue;
    values[i] = noValue;
    if (!sources.empty()) sources[i] = noValue;
  }
}

void takeMaximum(const CellBlock& block, Statistic& maximum) {
  const std::span<float> values = block.of(maximum.values);
  const std::span<float> sources = block.of(maximum.sources);
  std::ranges::fill(values, noValue);
  std::ranges::fill(sources, noValue);
  for (std::size_t grid = 0; grid < block.grids.size(); ++grid)
    takeBest<true>(block.grids[grid], static_cast<float>(grid + 1), values, sources);
}

void takeWetShare(const CellBlock& block, GridCells& share) {
  const auto grids = static_cast<float>(block.grids.size());
  std::ranges::transform(block.wet, block.of(share).begin(),
                         [=](float wet) { return wet > 0.0F ? wet / grids : noValue; });
}

std::string legendName(const Settings& settings) {
  if (settings.outputName.empty()) return settings.inputs.front().base() + "_Src_legend.csv";
  const DataName& output = settings.output;
  return output.base() + (output.layer.empty()  ? "_Src_legend.csv"
                          : output.isOwnLayer() ? "_src_legend.csv"
                                                : "_srs_legend.csv");
}

// How a statistic is called in the names of its files and in the lines about them.
struct Words {
  std::string_view suffix;  // "_Min": "_Min_Val" and "_Min_Src"
  std::string_view values;  // "minimum": "minimum values"
  std::string_view source;  // "minimum": "minimum source file"
};

void writeStatistic(const Settings& settings, const GridHeader& header, Statistic& statistic,
                    const Words& words) {
  OutputSet outputs;  // the sources belong to the values
  writeGrids(settings, header,
             {{joined(words.values, " values"), joined(words.suffix, "_Val"), statistic.values}});
  if (!statistic.sources.empty())
    writeGrids(
        settings, header,
        {{joined(words.source, " source file"), joined(words.suffix, "_Src"), statistic.sources}});
  outputs.takeNames();
}

// All that one reading of the grids gives. What wasn't asked for is empty.
struct Results {
  std::optional<Statistic> minimum, maximum, ranked, mean;
  GridCells wetShare;
  std::optional<RankFinder> rankFinder;
  std::optional<MeanFinder> meanFinder;

  Results(const Settings& settings, const GridHeader& header, const std::vector<int>& ranks) {
    const bool hasSources = !settings.noSourceGrid;
    const auto prepare = [&](std::optional<Statistic>& statistic, bool isWanted) {
      if (isWanted) statistic.emplace(header, hasSources);
    };
    prepare(minimum, settings.statMin || settings.statAll);
    prepare(maximum, settings.statMax || settings.statAll);
    prepare(ranked, !ranks.empty());
    prepare(mean, settings.statMean || settings.statAll);
    if (ranked) rankFinder.emplace(settings.inputs.size(), ranks.front());
    if (mean) meanFinder.emplace(settings, header);
    if (settings.statFrac || settings.statAll)
      wetShare.resize(static_cast<std::size_t>(header.cellCount()));
  }

  void take(CellBlock& block) {
    if (minimum) takeMinimum(block, *minimum);
    if (maximum) takeMaximum(block, *maximum);
    if (ranked) rankFinder->take(block, *ranked);
    if (mean) meanFinder->take(block, *mean);
    if (!wetShare.empty()) takeWetShare(block, wetShare);
  }
};

// The first rank is there. Memory for all others may be more than there is, so each has a reading
// of its own.
void writeRanks(const Settings& settings, const GridHeader& header, Statistic& ranked,
                const std::vector<int>& ranks, int medianRank) {
  for (const int rank : ranks) {
    if (rank != ranks.front()) {
      GridStack stack = openGrids(settings.inputs);
      const RankFinder finder(stack.size(), rank);
      readGrids(stack, [&](CellBlock& block) { finder.take(block, ranked); });
    }
    const std::string suffix = rank == medianRank ? "_Median" : joined("_Rank", text(rank));
    writeStatistic(settings, header, ranked, {suffix, "rank", "rank / median"});
  }
}

void run(const Settings& settings) {
  const int grids = static_cast<int>(settings.inputs.size());
  printLine("\nProcessing Grid Stats.");
  if (grids < 2) failRun("ERROR - Expecting more than 1 grid for \"-stat\" option..");
  printLine("Processing stats from ", text(grids), " grids.");
  const int medianRank = settings.statMedian || settings.statAll ? grids / 2 + 1 : 0;
  const std::vector<int> ranks = selectRanks(settings, medianRank);

  GridStack stack = openGrids(settings.inputs);
  const GridHeader header = stack.header();
  printLine("\nAllocating ", text(stack.cellsInMemory() / 250000),
            " Mb of memory for storing all grids.");
  Results results(settings, header, ranks);
  readGrids(stack, [&](CellBlock& block) { results.take(block); });
  if (!settings.noSourceGrid) writeSourceLegend(legendName(settings), settings.inputs);

  if (results.minimum) {
    printLine("\nProcessing grid minimums...\nDone.");
    writeStatistic(settings, header, *results.minimum, {"_Min", "minimum", "minimum"});
    results.minimum.reset();
  }
  if (results.maximum) {
    printLine("\nProcessing grid maximums...\nDone.");
    writeStatistic(settings, header, *results.maximum, {"_Max", "maximums", "maximums"});
    results.maximum.reset();
  }
  if (results.ranked) writeRanks(settings, header, *results.ranked, ranks, medianRank);
  results.ranked.reset();
  if (results.mean) {
    printLine("\nProcessing grid mean...");
    results.meanFinder->finish(*results.mean);
    printLine("Done.");
    writeStatistic(settings, header, *results.mean, {"_Mean", "mean", "mean"});
  }
  if (!results.wetShare.empty()) {
    printLine("\nProcessing grid fraction wet...\nDone.");
    writeGrids(settings, header, {{"fraction values", "_Frac_Wet", results.wetShare}});
  }
}

// With source grids, which the last run may have written.
std::string endingsOf(const Settings& settings) {
  const bool all = settings.statAll;
  std::string endings = all || settings.statFrac ? "_Frac_Wet " : "";
  const auto add = [&](bool isWritten, std::string_view name) {
    if (isWritten) endings += joined(name, "_Val ", name, "_Src ");
  };
  add(all || settings.statMin, "_Min");
  add(all || settings.statMax, "_Max");
  add(all || settings.statMean, "_Mean");
  add(all || settings.statMedian, "_Median");
  add(settings.allRanks, "_Rank#");
  for (const int rank : settings.ranks) add(true, joined("_Rank", text(rank)));
  return endings;
}

}  // namespace

constexpr Operation operations::statistics = {
    .run = run,
    .inputs = Operation::any,
    .gridNames =
        GridNames{.othersOf = endingsOf, .fileSuffixes = "_stats", .nameLine = GridNames::unsaid}};

}  // namespace vortan::cellmorph
