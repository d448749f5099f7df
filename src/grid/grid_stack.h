// Many grids of one size, read side by side in bands of rows from the north. Memory holds one band
// of each, and there may be more of them than grids can be open by number.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "grid/formats.h"
#include "grid/grid.h"

namespace vortan {

class GridStack {
 public:
  explicit GridStack(const std::vector<DataName>& names);

  std::size_t size() const { return inputs_.size(); }
  // That of each grid. Compare them before the first band is read: the first one's size counts.
  const GridHeader& header(std::size_t grid = 0) const { return inputs_[grid].header; }

  // In the bands of all grids.
  std::int64_t cellsInMemory() const { return bandRows_ * header().columns * std::ssize(inputs_); }

  // Reads the next rows of every grid. False: there are none.
  bool readBand();
  // The cells of the band: the first one's place in a grid, and those of each grid.
  std::int64_t firstCell() const { return rowsLeft_ * header().columns; }
  std::span<const float> cells(std::size_t grid) const;

 private:
  struct Input {
    std::unique_ptr<GridReader> reader;
    GridHeader header;
    GridCells cells;
  };

  bool areTooMany_;  // to be open at once
  std::vector<Input> inputs_;
  std::int64_t rowsLeft_ = 0;
  std::int64_t bandRows_ = 0;
};

}  // namespace vortan
