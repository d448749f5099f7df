// The cells near a point. A cell stands for its north-east corner.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/geometry/point.h"
#include "grid/grid.h"

namespace vortan::cellmorph {

struct NearCell {
  float value;
  float distance;
  Point corner;
};

// Which cells of a grid hold data: a bit for each, so that a search passes 64 empty ones at once.
class DataCells {
 public:
  explicit DataCells(const Grid& grid);
  // The column of the first one from `column` on, to either side. Beyond `last`: there is none up
  // to there.
  std::int64_t eastwards(std::int64_t row, std::int64_t column, std::int64_t last) const;
  std::int64_t westwards(std::int64_t row, std::int64_t column, std::int64_t last) const;

 private:
  const std::uint64_t* wordsOf(std::int64_t row) const { return bits_.data() + row * rowWords_; }

  std::int64_t rowWords_;
  std::vector<std::uint64_t> bits_;
};

// The nearest cell with data within the search polygon of a radius around the point. Of cells at
// the same distance the one in the lowest row wins, then the one furthest west.
std::optional<NearCell> closestCell(const Grid& grid, const DataCells& data, Point point,
                                    float radius);

// The first of those with the lowest value, and with the highest.
struct ExtremeCells {
  std::optional<NearCell> lowest, highest;
};
ExtremeCells extremeCells(const Grid& grid, Point point, float radius);

}  // namespace vortan::cellmorph
