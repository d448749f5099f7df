// Loops over the cells of grids. They run in parallel; a rule sees one cell and changes nothing
// else, so the result is the same for any number of threads.
#pragma once

#include <algorithm>
#include <cstdint>

#include "grid/grid.h"
#include "host/threads.h"

namespace vortan::cellmorph {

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

}  // namespace vortan::cellmorph
