// -statMean: the mean of every cell and the grid nearest to it, filled with ground levels (-dem) or
// carried outward (-bd).
#include <utility>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/statistics.h"

namespace vortan::cellmorph {

MeanFinder::MeanFinder(const Settings& settings, const GridHeader& header)
    : settings_(settings), header_(header) {
  const bool hasDem = !strIsBlank(settings.demGrid);
  if (settings.bufferDistance && hasDem)
    failRun(
        "ERROR - Buffer distance (-bd) and DEM grid (-dem) cannot be applied at the same time.");
  printLine("\nCHECK - The source grid is the ",
            settings.closest ? "closest grid to" : "next grid above", " the mean value.");
  if (settings.bufferDistance) {
    printLine("   Extend mean grid using buffer distance: ", strFromReal(*settings.bufferDistance));
    isPartlyWet_.resize(static_cast<std::size_t>(header.cellCount()));
  }
  if (!hasDem) return;
  printLine("   Apply DEM elevation to replace dry grid: ", settings.demGrid);
  printLine("Reading DEM header...");
  dem_ = readGrid(settings.demGrid, {.memoryFor = {"storing DEM"},
                                     .announcement = "Reading DEM data",
                                     .matching = &header})
             .values;
}

void MeanFinder::take(CellBlock& block, Statistic& result) {
  const std::size_t size = block.size();
  const auto grids = static_cast<float>(block.grids.size());
  const std::span<float> means = block.of(result.values);
  const std::span<const float> ground = block.of(dem_);
  const auto filled = [&](std::size_t grid) { return block.space.data() + grid * size; };
  std::vector<double> sums(size);
  for (std::size_t grid = 0; grid < block.grids.size(); ++grid) {
    for (std::size_t i = 0; i < size; ++i) {
      const float value = block.grids[grid][i];
      filled(grid)[i] = hasValue(value) || ground.empty() ? value : ground[i];
      sums[i] += static_cast<double>(filled(grid)[i]);
    }
  }
  for (std::size_t i = 0; i < size; ++i) {
    means[i] = block.wet[i] > 0.0F ? static_cast<float>(sums[i] / grids) : noValue;
    if (!isPartlyWet_.empty())
      isPartlyWet_[block.first + i] = block.wet[i] > 0.0F && block.wet[i] < grids;
  }

  const std::span<float> sources = block.of(result.sources);
  if (sources.empty()) return;
  // The grid whose value is the next at or above the mean, or, with -closest, nearest to it. Of
  // equal values above the mean the first counts, of those below it the last.
  struct Nearest {
    float value = noValue, source = noValue;
  };
  for (std::size_t i = 0; i < size; ++i) {
    Nearest above, below;
    for (std::size_t grid = 0; grid < block.grids.size(); ++grid) {
      const Nearest own{filled(grid)[i], static_cast<float>(grid + 1)};
      if (own.value >= means[i]) {
        if (!(own.value >= above.value)) above = own;
      } else if (own.value < means[i] && !(own.value < below.value)) {
        below = own;
      }
    }
    const bool isBelowNearer = means[i] - below.value <= above.value - means[i];
    const bool takesBelow = !hasValue(above.value) || (settings_.closest && isBelowNearer);
    sources[i] = (takesBelow ? below : above).source;
  }
}

std::array<std::size_t, 4> MeanFinder::neighbours(std::size_t cell) const {
  const auto columns = static_cast<std::size_t>(header_.columns);
  const std::size_t column = cell % columns;
  return {column > 0 ? cell - 1 : cell, column + 1 < columns ? cell + 1 : cell,
          cell >= columns ? cell - columns : cell,
          cell + columns < isPartlyWet_.size() ? cell + columns : cell};
}

// The neighbour with the greatest mean counts, the first of equal ones.
void MeanFinder::extendTo(std::size_t cell, const Statistic& mean,
                          std::vector<Extension>& extensions) {
  if (!isPartlyWet_[cell]) return;
  std::size_t best = cell;
  for (const std::size_t neighbour : neighbours(cell))
    if (beats<true>(mean.values[neighbour], mean.values[best])) best = neighbour;
  if (best == cell) return;
  isPartlyWet_[cell] = false;
  extensions.push_back({cell, best});
}

// Every sweep carries the mean outward by one cell, into cells that are wet in some of the grids.
void MeanFinder::finish(Statistic& mean) {
  if (isPartlyWet_.empty()) return;
  printLine("\nExtending mean grid extent outward");
  const double cells = cellsTo(*settings_.bufferDistance, header_);
  const auto sweeps = static_cast<std::int64_t>(std::min(cells, 1e15)) + 1;
  printLine("\nMaximum number of iterations: ", strFromInt(sweeps));

  std::vector<Extension> extensions;
  for (std::int64_t sweep = 0; sweep <= sweeps; ++sweep) {
    // After the first sweep only cells beside new ones have a new neighbour.
    const std::vector<Extension> last = std::exchange(extensions, {});
    if (sweep == 0)
      for (std::size_t cell = 0; cell < isPartlyWet_.size(); ++cell)
        extendTo(cell, mean, extensions);
    for (const Extension& extension : last)
      for (const std::size_t neighbour : neighbours(extension.cell))
        extendTo(neighbour, mean, extensions);
    for (const Extension& extension : extensions) {
      mean.values[extension.cell] = mean.values[extension.from];
      if (!mean.sources.empty()) mean.sources[extension.cell] = mean.sources[extension.from];
    }
    printLine("Iteration ", strFromInt(sweep), " extra wet cells ",
              strFromInt(std::ssize(extensions)));
    if (extensions.empty()) break;
  }
}

}  // namespace vortan::cellmorph
