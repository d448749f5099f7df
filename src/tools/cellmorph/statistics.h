// What the statistics share. Each has its values and, beside them, the numbers of the grids that
// they come from.
#pragma once

#include <array>
#include <vector>

#include "grid/grid.h"
#include "tools/cellmorph/cell_blocks.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

struct Statistic {
  GridCells values;
  GridCells sources;  // empty with -src

  Statistic(const GridHeader& header, bool hasSources)
      : values(static_cast<std::size_t>(header.cellCount())),
        sources(hasSources ? values.size() : 0) {}
};

// Ranks begin with 1 for the lowest value. Dry grids come before wet ones, equal values in the
// order of the grids.
class RankFinder {
 public:
  RankFinder(std::size_t grids, int rank);
  void take(CellBlock& block, Statistic& result) const;

 private:
  struct Comparison {
    std::size_t low, high;  // places in a list
  };
  std::vector<Comparison> comparisons_;  // that sort any list of as many values as there are grids
  int rank_;
};

class MeanFinder {
 public:
  MeanFinder(const Settings& settings, const GridHeader& header);
  void take(CellBlock& block, Statistic& result);
  void finish(Statistic& result);  // carries it outward, when that was asked for

 private:
  struct Extension {
    std::size_t cell;
    std::size_t from;  // the neighbour whose mean it takes
  };
  // West, east, south, north. Beyond the border it is the cell itself.
  std::array<std::size_t, 4> neighbours(std::size_t cell) const;
  void extendTo(std::size_t cell, const Statistic& mean, std::vector<Extension>& extensions);

  const Settings& settings_;
  GridHeader header_;
  GridCells dem_;                  // empty without -dem
  std::vector<char> isPartlyWet_;  // cells that may take the mean of a neighbour; empty without -bd
};

}  // namespace vortan::cellmorph
