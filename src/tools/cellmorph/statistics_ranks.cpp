// -statRank and -statMedian: the value at a place among the sorted values of a cell.
#include <limits>

#include "tools/cellmorph/statistics.h"

namespace vortan::cellmorph {
namespace {

constexpr float dry = -std::numeric_limits<float>::infinity();

}  // namespace

// Batcher's odd-even merge sort. It compares the same places whatever the values are, so many cells
// are sorted at once.
RankFinder::RankFinder(std::size_t grids, int rank) : rank_(rank) {
  for (std::size_t sorted = 1; sorted < grids; sorted *= 2)
    for (std::size_t step = sorted; step > 0; step /= 2)
      for (std::size_t start = step % sorted; start + step < grids; start += 2 * step)
        for (std::size_t low = start; low < std::min(start + step, grids - step); ++low)
          if (low / (2 * sorted) == (low + step) / (2 * sorted))
            comparisons_.push_back({low, low + step});
}

void RankFinder::take(CellBlock& block, Statistic& result) const {
  const std::size_t size = block.size();
  const std::size_t grids = block.grids.size();
  const auto list = [&](std::size_t place) { return block.space.data() + place * size; };
  const auto sorted = [&](std::size_t place) { return list(grids + place); };
  for (std::size_t grid = 0; grid < grids; ++grid) {
    const std::span<const float> values = block.grids[grid];
    for (std::size_t i = 0; i < size; ++i) {
      list(grid)[i] = hasValue(values[i]) ? values[i] : dry;
      sorted(grid)[i] = list(grid)[i];
    }
  }
  for (const Comparison& places : comparisons_) {
    float* const low = sorted(places.low);
    float* const high = sorted(places.high);
    for (std::size_t i = 0; i < size; ++i) {
      const float a = low[i], b = high[i];
      low[i] = std::min(a, b);
      high[i] = std::max(a, b);
    }
  }

  const float* const found = sorted(static_cast<std::size_t>(rank_) - 1);
  const std::span<float> values = block.of(result.values);
  for (std::size_t i = 0; i < size; ++i) values[i] = found[i] == dry ? noValue : found[i];
  const std::span<float> sources = block.of(result.sources);
  if (sources.empty()) return;

  // Of equal values as many belong to lower ranks as there are ranks left below.
  float* const equalsBefore = sorted(rank_ == 1 ? 1 : 0);
  std::ranges::fill_n(equalsBefore, static_cast<std::ptrdiff_t>(size),
                      static_cast<float>(rank_ - 1));
  for (std::size_t grid = 0; grid < grids; ++grid)
    for (std::size_t i = 0; i < size; ++i)
      equalsBefore[i] -= list(grid)[i] < found[i] ? 1.0F : 0.0F;
  for (std::size_t grid = 0; grid < grids; ++grid) {
    const auto number = static_cast<float>(grid + 1);
    for (std::size_t i = 0; i < size; ++i) {
      const bool isEqual = list(grid)[i] == found[i];
      sources[i] = isEqual && equalsBefore[i] == 0.0F ? number : sources[i];
      equalsBefore[i] -= isEqual ? 1.0F : 0.0F;
    }
  }
  for (std::size_t i = 0; i < size; ++i)
    if (block.wet[i] == 0.0F) sources[i] = noValue;
}

}  // namespace vortan::cellmorph
