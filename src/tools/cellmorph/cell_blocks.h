// The same cells of many grids, looked at together.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "grid/grid_stack.h"
#include "host/threads.h"

namespace vortan::cellmorph {

// So few cells that the processor's cache holds them for all grids. Loops run over the cells of one
// grid after the other: the processor takes several at once.
struct CellBlock {
  std::size_t first = 0;                        // the place of these cells in a whole grid
  std::vector<std::span<const float>> grids{};  // their values
  std::vector<float> wet{};                     // in how many grids each cell has data
  std::vector<float> space{};                   // twice the size of all their values, to work in

  std::size_t size() const { return wet.size(); }
  std::span<float> of(GridCells& whole) const {
    return whole.empty() ? std::span<float>() : std::span(whole).subspan(first, size());
  }
};

// Calls take(block) for all cells of the band, in parallel.
template <typename Take>
void forBlocks(const GridStack& stack, Take take) {
  constexpr std::size_t most = 256;  // cells
  const std::size_t cells = stack.cells(0).size();
  const auto newBlock = [&] {
    CellBlock block;
    block.grids.resize(stack.size());
    block.space.resize(2 * most * stack.size());
    return block;
  };
  const auto takeBlock = [&](CellBlock& block, std::int64_t number) {
    const std::size_t from = static_cast<std::size_t>(number) * most;
    block.first = static_cast<std::size_t>(stack.firstCell()) + from;
    block.wet.assign(std::min(most, cells - from), 0.0F);
    for (std::size_t grid = 0; grid < stack.size(); ++grid) {
      block.grids[grid] = stack.cells(grid).subspan(from, block.size());
      for (std::size_t i = 0; i < block.size(); ++i)
        block.wet[i] += hasValue(block.grids[grid][i]) ? 1.0F : 0.0F;
    }
    take(block);
  };
  inAnyOrder(static_cast<std::int64_t>((cells + most - 1) / most), newBlock, takeBlock);
}

}  // namespace vortan::cellmorph
