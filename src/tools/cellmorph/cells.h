// Loops over the cells of grids. They run in parallel; a rule sees one cell and changes nothing
// else, so the result is the same for any number of threads.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "grid/grid.h"
#include "host/threads.h"

namespace vortan::cellmorph {

// How many cells long a distance is. Rounding of either takes no whole one away.
inline double cellsTo(double distance, const GridHeader& grid) {
  return distance / grid.dx * (1 + 1e-6);
}

// Calls work(row) for every row of a grid.
template <typename Work>
void forRows(const GridHeader& grid, Work work) {
  constexpr std::int64_t cellsWorthAThread = 4096;
  const auto workOn = [&](std::int64_t from, std::int64_t to) {
    for (std::int64_t row = from; row < to; ++row) work(row);
  };
  forRanges(grid.rows, workOn, cellsWorthAThread / grid.columns + 1);
}

// rule(value) or rule(value, value of the second grid) for every cell, without data or not.
template <typename Rule>
GridCells everyCell(const Grid& grid, Rule rule) {
  GridCells result(grid.values.size());
  forRanges(grid.cellCount(), [&](std::int64_t from, std::int64_t to) {
    std::transform(&grid.values[0] + from, &grid.values[0] + to, &result[0] + from, rule);
  });
  return result;
}

template <typename Rule>
GridCells everyCell(const Grid& grid, const Grid& second, Rule rule) {
  GridCells result(grid.values.size());
  forRanges(grid.cellCount(), [&](std::int64_t from, std::int64_t to) {
    std::transform(&grid.values[0] + from, &grid.values[0] + to, &second.values[0] + from,
                   &result[0] + from, rule);
  });
  return result;
}

// The same where every grid holds data; the other cells have none in the result.
template <typename Rule>
GridCells cellwise(const Grid& grid, Rule rule) {
  return everyCell(grid, [=](float value) { return hasValue(value) ? rule(value) : noValue; });
}

template <typename Rule>
GridCells cellwise(const Grid& grid, const Grid& second, Rule rule) {
  return everyCell(grid, second, [=](float a, float b) {
    return hasValue(a) && hasValue(b) ? rule(a, b) : noValue;
  });
}

// Whether a value is the new maximum, or minimum, of a cell. Of equal ones the first stays. A cell
// without data takes any value.
template <bool maximum>
bool beats(float value, float best) {
  return (maximum ? value > best : value < best) || (!hasValue(best) && hasValue(value));
}

// Puts the values of a grid where they beat the best ones so far, and its number beside them unless
// there are no sources.
template <bool maximum>
void takeBest(std::span<const float> values, float number, std::span<float> best,
              std::span<float> sources) {
  for (std::size_t i = 0; i < sources.size(); ++i)
    sources[i] = beats<maximum>(values[i], best[i]) ? number : sources[i];
  for (std::size_t i = 0; i < values.size(); ++i)
    best[i] = beats<maximum>(values[i], best[i]) ? values[i] : best[i];
}

}  // namespace vortan::cellmorph
