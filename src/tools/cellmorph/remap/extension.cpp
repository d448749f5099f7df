// Water levels beyond the wet cells of the model.
#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/remap/remap.h"
#include "tools/cellmorph/surroundings.h"

namespace vortan::cellmorph {
namespace {

// How many columns apart cells may be, by how many rows apart they are. The last entry is -1: they
// are too far apart in any column.
std::vector<std::int64_t> reachOf(const GridHeader& grid, float distance) {
  const auto isWithin = [&](std::int64_t rows, std::int64_t columns) {
    const auto dy = static_cast<float>(rows), dx = static_cast<float>(columns);
    return distance >= std::sqrt(dx * dx + dy * dy) * static_cast<float>(grid.dx);
  };
  std::vector<std::int64_t> reach;
  std::int64_t columns = 0;
  while (columns < grid.columns && isWithin(0, columns + 1)) ++columns;
  for (std::int64_t rows = 0; rows < grid.rows && columns >= 0; ++rows) {
    while (columns >= 0 && !isWithin(rows, columns)) --columns;
    reach.push_back(columns);
  }
  if (reach.back() >= 0) reach.push_back(-1);
  return reach;
}

// How many rows each cell is apart from the nearest one with data in its column, at most `far`.
std::vector<std::int32_t> rowsToData(const Grid& grid, std::int32_t far) {
  std::vector<std::int32_t> rows(grid.values.size());
  const auto width = static_cast<std::size_t>(grid.columns);
  for (std::size_t i = 0; i < rows.size(); ++i)
    rows[i] = hasValue(grid.values[i]) ? 0 : i < width ? far : std::min(rows[i - width] + 1, far);
  for (std::size_t i = rows.size() - width; i-- > 0;)
    rows[i] = std::min(rows[i], rows[i + width] + 1);
  return rows;
}

struct Neighbour {
  std::int64_t squaredDistance;  // in cells
  float value;
};

double weightedMean(std::span<const Neighbour> cells) {
  double sum = 0, weights = 0;
  for (const auto& [squaredDistance, value] : cells) {
    const double weight = 1.0 / static_cast<double>(squaredDistance);
    sum += value * weight;
    weights += weight;
  }
  return sum / weights;
}

Grid turned(const Grid& grid) {
  Grid result(grid, noValue);
  std::swap(result.rows, result.columns);
  forRows(result, [&](std::int64_t row) {
    for (std::int64_t column = 0; column < result.columns; ++column)
      result.at(row, column) = grid.at(column, row);
  });
  return result;
}

struct WetCells {
  const Grid& grid;
  DataCells inRows{grid}, inColumns{turned(grid)};
  std::int64_t count = std::ranges::count_if(grid.values, hasValue);
};

// Looks at the cells of one row, from west to east. Around each, a square grows until it holds
// enough wet cells; the nearest of these count. Of equal distances the cell that was found first
// does.
class NearestCells {
 public:
  NearestCells(const WetCells& wet, std::int64_t points)
      : wet_(wet),
        wanted_(std::min(points, wet.count)),
        leastRadius_(static_cast<std::int64_t>(std::sqrt(static_cast<double>(points)))) {}

  std::span<const Neighbour> around(Cell cell) {
    centre_ = cell;
    nearest_.clear();
    found_ = 0;
    // Where the square around the last cell was empty, most of this one is.
    const std::int64_t empty = emptyRadius_ - (cell.column - lastColumn_);
    lastColumn_ = cell.column;
    emptyRadius_ = 0;
    std::int64_t radius = std::max(empty, leastRadius_);
    if (radius > empty)
      for (std::int64_t row = cell.row - radius; row <= cell.row + radius; ++row)
        addRow(row, cell.column - radius, cell.column + radius);
    while (found_ < wanted_) {
      if (found_ == 0) emptyRadius_ = radius;
      addRing(++radius);
    }
    return nearest_;
  }

 private:
  void addRing(std::int64_t radius) {
    const auto [row, column] = centre_;
    addRow(row - radius, column - radius, column + radius);
    addColumn(column - radius, row - radius + 1, row + radius);
    addRow(row + radius, column - radius + 1, column + radius);
    addColumn(column + radius, row - radius + 1, row + radius - 1);
  }
  void addRow(std::int64_t row, std::int64_t first, std::int64_t last) {
    if (row < 0 || row >= wet_.grid.rows) return;
    forCells(wet_.inRows, row, first, std::min(last, wet_.grid.columns - 1),
             [&](std::int64_t column) {
               add({row, column});
             });
  }
  void addColumn(std::int64_t column, std::int64_t first, std::int64_t last) {
    if (column < 0 || column >= wet_.grid.columns) return;
    forCells(wet_.inColumns, column, first, std::min(last, wet_.grid.rows - 1),
             [&](std::int64_t row) {
               add({row, column});
             });
  }
  template <typename Take>
  void forCells(const DataCells& cells, std::int64_t line, std::int64_t first, std::int64_t last,
                Take take) {
    first = std::max<std::int64_t>(first, 0);
    for (auto i = cells.eastwards(line, first, last); i <= last;
         i = cells.eastwards(line, i + 1, last))
      take(i);
  }

  void add(Cell cell) {
    ++found_;
    const std::int64_t rows = cell.row - centre_.row, columns = cell.column - centre_.column;
    const std::int64_t squaredDistance = rows * rows + columns * columns;
    if (std::ssize(nearest_) == wanted_) {
      if (squaredDistance >= nearest_.back().squaredDistance) return;
      nearest_.pop_back();
    }
    nearest_.insert(
        std::ranges::upper_bound(nearest_, squaredDistance, {}, &Neighbour::squaredDistance),
        {squaredDistance, wet_.grid.at(cell.row, cell.column)});
  }

  const WetCells& wet_;
  std::int64_t wanted_, leastRadius_;
  Cell centre_{};
  std::int64_t found_ = 0;
  std::vector<Neighbour> nearest_;
  std::int64_t lastColumn_ = 0, emptyRadius_ = 0;  // of the square around the last cell
};

}  // namespace

CellFlags remap_buffer_cells(const Grid& grid, float distance) {
  const std::vector<std::int64_t> reach = reachOf(grid, distance);
  const std::vector<std::int32_t> rows =
      rowsToData(grid, static_cast<std::int32_t>(reach.size() - 1));
  CellFlags flags(grid.values.size());
  forRows(grid, [&](std::int64_t row) {
    const auto begin = static_cast<std::size_t>(row * grid.columns);
    const auto width = static_cast<std::size_t>(grid.columns);
    const auto sweep = [&](auto cellAt) {
      std::int64_t left = -1;  // how many further cells the last ones reach
      for (std::size_t i = 0; i < width; ++i) {
        const std::size_t cell = cellAt(i);
        left = std::max(left - 1, reach[static_cast<std::size_t>(rows[cell])]);
        if (left >= 0) flags[cell] = 1;
      }
    };
    sweep([=](std::size_t i) { return begin + i; });
    sweep([=](std::size_t i) { return begin + width - 1 - i; });
  });

  const std::int64_t wet = std::ranges::count(rows, 0);
  std::string line = "Found ";
  appendFixed(line, wet, 12);
  line += " wet cells in input grid and added ";
  appendFixed(line, std::ranges::count(flags, 1) - wet, 12);
  printLine(line, " buffered cells.");
  return flags;
}

GridCells remap_neighbourhood(const Grid& levels) {
  GridCells result = levels.values;
  forRows(levels, [&](std::int64_t row) {
    std::vector<Neighbour> near;
    for (std::int64_t column = 0; column < levels.columns; ++column) {
      if (hasValue(levels.at(row, column))) continue;
      near.clear();
      for (std::int64_t r = std::max<std::int64_t>(row - 1, 0);
           r <= std::min(row + 1, levels.rows - 1); ++r)
        for (std::int64_t c = std::max<std::int64_t>(column - 1, 0);
             c <= std::min(column + 1, levels.columns - 1); ++c)
          if (const float level = levels.at(r, c); hasValue(level))
            near.push_back({std::abs(r - row) + std::abs(c - column), level});
      if (near.empty()) continue;
      result[static_cast<std::size_t>(row * levels.columns + column)] =
          static_cast<float>(weightedMean(near));
    }
  });
  return result;
}

GridCells remap_idw(const Grid& grid, const CellFlags& extent, std::int64_t points) {
  const WetCells wet{grid};
  GridCells result = grid.values;
  forRows(grid, [&](std::int64_t row) {
    NearestCells nearest(wet, points);
    for (std::int64_t column = 0; column < grid.columns; ++column) {
      const auto cell = static_cast<std::size_t>(row * grid.columns + column);
      if (hasValue(grid.values[cell]) || !extent[cell] || wet.count == 0) continue;
      result[cell] = static_cast<float>(weightedMean(nearest.around({row, column})));
    }
  });
  return result;
}

}  // namespace vortan::cellmorph
