// Grids of one geometry and one no-data value, looked through cell by cell.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "grid/grid.h"
#include "host/threads.h"

namespace vortan::cellmorph {

using GridStack = std::vector<Grid>;

// Calls rule(cell, values, space) for every cell, with its values in the order of the grids and
// room for as many. The rule may change both. Cells are visited in parallel.
template <typename Rule>
void forCells(const GridStack& stack, Rule rule) {
  constexpr std::int64_t block = 512;  // so many cells of every grid are brought together at a time
  const std::size_t grids = stack.size();
  forRanges(stack.front().cellCount(), [&](std::int64_t from, std::int64_t to) {
    std::vector<float> values(block * grids);
    std::vector<float> space(grids);
    for (; from < to; from += block) {
      const auto first = static_cast<std::size_t>(from);
      const auto count = static_cast<std::size_t>(std::min(block, to - from));
      for (std::size_t grid = 0; grid < grids; ++grid) {
        for (std::size_t i = 0; i < count; ++i)
          values[i * grids + grid] = stack[grid].values[first + i];
      }
      for (std::size_t i = 0; i < count; ++i)
        rule(first + i, std::span(&values[i * grids], grids), std::span(space));
    }
  });
}

}  // namespace vortan::cellmorph
