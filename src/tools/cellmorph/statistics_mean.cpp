// -statMean: the mean of every cell and the grid nearest to it, filled with ground levels (-dem) or
// carried outward (-bd).
#include <array>
#include <cmath>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/statistics.h"

namespace vortan::cellmorph {
namespace {

bool isDry(float value) { return !hasValue(value); }

// The number of the grid whose value is the next at or above the mean, or, with -closest, nearest
// to it. Of equal values above the mean the first counts, of those below it the last.
float sourceOf(std::span<const float> values, float mean, bool closest) {
  const float* above = nullptr;
  const float* below = nullptr;
  for (const float& value : values) {
    if (value >= mean) {
      if (!above || value < *above) above = &value;
    } else if (!below || value >= *below) {
      below = &value;
    }
  }
  const bool takeBelow = !above || (closest && below && mean - *below <= *above - mean);
  return static_cast<float>((takeBelow ? below : above) - values.data() + 1);
}

Grid readDem(const std::string& name, const Grid& matching) {
  printLine("   Apply DEM elevation to replace dry grid: ", name);
  printLine("Reading DEM header...");
  return readGrid(
      name,
      {.memoryFor = {"storing DEM"}, .announcement = "Reading DEM data", .matching = &matching});
}

void computeMeans(const GridStack& stack, const Grid* dem, bool closest, Statistic& mean) {
  const auto count = static_cast<float>(stack.size());
  forCells(stack, [&](std::size_t cell, std::span<float> values, std::span<float>) {
    const auto dry = std::ranges::count_if(values, isDry);
    if (dry == std::ssize(values)) return;
    if (dry > 0) {
      if (!dem || !hasValue(dem->values[cell])) return;
      std::ranges::replace_if(values, isDry, dem->values[cell]);
    }
    float sum = 0.0F;
    for (const float value : values) sum += value;
    mean.values.values[cell] = sum / count;
    mean.sources[cell] = sourceOf(values, mean.values.values[cell], closest);
  });
}

// Cells that are wet in some of the grids only, as indices into the rows and columns.
std::vector<Cell> partlyWetCells(const GridStack& stack, const Statistic& mean) {
  std::vector<char> isPartlyWet(mean.sources.size());
  forCells(stack, [&](std::size_t cell, std::span<float> values, std::span<float>) {
    isPartlyWet[cell] = !hasValue(mean.sources[cell]) && std::ranges::any_of(values, hasValue);
  });
  std::vector<Cell> cells;
  for (std::int64_t row = 0; row < mean.values.rows; ++row) {
    for (std::int64_t column = 0; column < mean.values.columns; ++column) {
      if (isPartlyWet[static_cast<std::size_t>(row * mean.values.columns + column)])
        cells.push_back({row, column});
    }
  }
  return cells;
}

struct Extension {
  std::size_t cell;
  std::size_t from;  // the neighbour whose mean it takes
};

// The neighbour with the greatest mean: west, east, south, north; the first of equal ones. The cell
// itself when none has a mean.
std::size_t greatestNeighbour(const Statistic& mean, Cell cell) {
  const Grid& values = mean.values;
  const auto index = [&](Cell at) {
    return static_cast<std::size_t>(at.row * values.columns + at.column);
  };
  std::size_t best = index(cell);
  for (const Cell& neighbour : std::array<Cell, 4>{{{cell.row, cell.column - 1},
                                                    {cell.row, cell.column + 1},
                                                    {cell.row - 1, cell.column},
                                                    {cell.row + 1, cell.column}}}) {
    if (!holdsCell(values, neighbour) || !hasValue(mean.sources[index(neighbour)])) continue;
    if (best == index(cell) || values.values[index(neighbour)] > values.values[best])
      best = index(neighbour);
  }
  return best;
}

// Every sweep carries the mean outward by one cell, into cells that are wet in some of the grids.
void extendOutward(const GridStack& stack, float distance, Statistic& mean) {
  printLine("\nExtending mean grid extent outward");
  const double cells = static_cast<double>(distance) / mean.values.dx;
  const auto sweeps = static_cast<std::int64_t>(cells) + 1;
  printLine("\nMaximum number of iterations: ", strFromInt(sweeps));

  std::vector<Cell> waiting = partlyWetCells(stack, mean);
  std::vector<Extension> extensions;
  for (std::int64_t sweep = 0; sweep <= sweeps; ++sweep) {
    const bool spreads = sweep == 0 || !extensions.empty();
    extensions.clear();
    const auto takesNeighbour = [&](Cell cell) {
      const auto here = static_cast<std::size_t>(cell.row * mean.values.columns + cell.column);
      const std::size_t from = greatestNeighbour(mean, cell);
      if (from == here) return false;
      extensions.push_back({here, from});
      return true;
    };
    if (spreads) std::erase_if(waiting, takesNeighbour);
    for (const Extension& extension : extensions) {
      mean.values.values[extension.cell] = mean.values.values[extension.from];
      mean.sources[extension.cell] = mean.sources[extension.from];
    }
    printLine("Iteration ", strFromInt(sweep), " extra wet cells ",
              strFromInt(std::ssize(extensions)));
  }
}

}  // namespace

void checkMeanOptions(const Settings& settings) {
  if (settings.bufferDistance && !strIsBlank(settings.demGrid))
    failRun(
        "ERROR - Buffer distance (-bd) and DEM grid (-dem) cannot be applied at the same time.");
}

Statistic meanOf(const Settings& settings, const GridStack& stack) {
  printLine("\nProcessing grid mean...");
  printLine("\nCHECK - The source grid is the ",
            settings.closest ? "closest grid to" : "next grid above", " the mean value.");
  const bool hasDem = !strIsBlank(settings.demGrid);
  if (settings.bufferDistance)
    printLine("   Extend mean grid using buffer distance: ", strFromReal(*settings.bufferDistance));
  const Grid dem = hasDem ? readDem(settings.demGrid, stack.front()) : Grid();

  Statistic mean(stack.front());
  computeMeans(stack, hasDem ? &dem : nullptr, settings.closest, mean);
  if (settings.bufferDistance) extendOutward(stack, *settings.bufferDistance, mean);
  printLine("Done.");
  return mean;
}

}  // namespace vortan::cellmorph
