// Water levels beyond the wet cells of the model.
#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/remap/remap.h"

namespace vortan::cellmorph {
namespace {

// How many columns apart cells may be, by how many rows apart they are. The last entry is -1: they
// are too far apart in any column.
std::vector<std::int64_t> reachOf(const GridHeader& grid, float distance) {
  // Distances are compared in cells, so rows and columns can be used as they are. With 1.5 cells
  // the result is 1, 1, -1: a diagonal neighbour is 1.41 away, a cell two rows off is 2 away.
  const auto isWithin = [far = cellsTo(distance, grid)](std::int64_t rows, std::int64_t columns) {
    return std::hypot(static_cast<double>(rows), static_cast<double>(columns)) <= far;
  };
  std::vector<std::int64_t> reach;
  // Bounded by the width of the grid, so that a very large distance doesn't keep the loop
  // counting.
  std::int64_t columns = 0;
  while (columns < grid.columns && isWithin(0, columns + 1)) ++columns;
  // The reach can only shrink with more rows between, so the search goes on from the last value
  // and never widens again.
  for (std::int64_t rows = 0; rows < grid.rows && columns >= 0; ++rows) {
    while (columns >= 0 && !isWithin(rows, columns)) --columns;
    reach.push_back(columns);
  }
  // If the grid has run out of rows first, the closing -1 is still missing. remap_buffer_cells
  // takes the last index as its limit and relies on finding -1 there.
  if (reach.back() >= 0) reach.push_back(-1);
  return reach;
}

// How many rows each cell is apart from the nearest one with data in its column, at most `far`.
std::vector<std::int32_t> rowsToData(const Grid& grid, std::int32_t far) {
  std::vector<std::int32_t> rows(grid.values.size());
  const auto width = static_cast<std::size_t>(grid.columns);
  // The first pass looks south only, the second one adds what lies north. With a limit of 3 and
  // data in the third of five rows, the first gives 3, 3, 0, 1, 2 and the second 2, 1, 0, 1, 2.
  for (std::size_t i = 0; i < rows.size(); ++i)
    rows[i] = hasValue(grid.values[i]) ? 0 : i < width ? far : std::min(rows[i - width] + 1, far);
  // Starts one row before the last, because the last one has no row beyond it to compare with.
  for (std::size_t i = rows.size() - width; i-- > 0;)
    rows[i] = std::min(rows[i], rows[i + width] + 1);
  return rows;
}

struct Neighbour {
  // Whole numbers, so that equal distances compare as exactly equal.
  std::int64_t squaredDistance;  // in cells
  float value;
};

// Needs at least one cell and no distance of 0; callers ensure both by asking only for cells
// without data and testing for an empty list. A value of 2 at squared distance 1 and one of 5 at 2
// give (2 + 2.5) / 1.5 = 3.
double weightedMean(std::span<const Neighbour> cells) {
  double sum = 0, weights = 0;
  for (const auto& [squaredDistance, value] : cells) {
    const double weight = 1.0 / static_cast<double>(squaredDistance);
    sum += value * weight;
    weights += weight;
  }
  return sum / weights;
}

// Knows how many cells hold data in any part of a grid, so that searches pass over empty parts.
class DataCounts {
 public:
  // The table has one row and one column of zeros more than the grid, so that countOf needs no
  // special case at the southern and western edge.
  explicit DataCounts(const Grid& grid)
      : rows_(grid.rows),
        columns_(grid.columns),
        sums_(static_cast<std::size_t>((rows_ + 1) * (columns_ + 1))) {
    for (std::int64_t row = 0; row < rows_; ++row) {
      std::uint32_t count = 0;
      for (std::int64_t column = 0; column < columns_; ++column) {
        count += hasValue(grid.at(row, column)) ? 1 : 0;
        // The count covers this row up to the column, and the entry before it in the table covers
        // all rows further south.
        sums_[at(row + 1, column + 1)] = sums_[at(row, column + 1)] + count;
      }
    }
  }

  std::int64_t within(GridWindow part) const { return countOf(clipped(part)); }
  // Calls take(cell) for the cells with data, row by row from the south, from west to east.
  template <typename Take>
  void forEach(GridWindow part, Take take) const {
    const GridWindow inside = clipped(part);
    visit(inside, countOf(inside), take);
  }

 private:
  // Both ends of a window are inclusive. A window that lies wholly outside comes out with its
  // first end beyond its last, which countOf takes as empty.
  GridWindow clipped(const GridWindow& part) const {
    return {std::max<std::int64_t>(part.firstRow, 0), std::min(part.lastRow, rows_ - 1),
            std::max<std::int64_t>(part.firstColumn, 0), std::min(part.lastColumn, columns_ - 1)};
  }
  std::int64_t countOf(const GridWindow& part) const {
    const auto [south, north, west, east] = part;
    if (south > north || west > east) return 0;
    // What lies south and what lies west is taken off, and the corner that both contain is added
    // back. The unsigned sum may wrap on the way, but the last addition brings it back into range.
    return sums_[at(north + 1, east + 1)] - sums_[at(south, east + 1)] -
           sums_[at(north + 1, west)] + sums_[at(south, west)];
  }
  // Halves the window until a part is either empty or completely filled. The count is handed down,
  // so each split needs only one new lookup.
  template <typename Take>
  void visit(const GridWindow& part, std::int64_t count, const Take& take) const {
    const auto [south, north, west, east] = part;
    if (count == 0) return;
    // A single cell has a count of 0 or 1 and so ends here at the latest; the halving below always
    // has at least two cells.
    if (count == (north - south + 1) * (east - west + 1)) {
      for (std::int64_t row = south; row <= north; ++row)
        for (std::int64_t column = west; column <= east; ++column) take(Cell{row, column});
      return;
    }
    GridWindow first = part, second = part;
    // Rows are split until one is left, and only then columns. Any other order would break the
    // promise to go row by row from the south.
    if (south < north) {
      first.lastRow = (south + north) / 2;
      second.firstRow = first.lastRow + 1;
    } else {
      first.lastColumn = (west + east) / 2;
      second.firstColumn = first.lastColumn + 1;
    }
    const std::int64_t countOfFirst = countOf(first);
    visit(first, countOfFirst, take);
    visit(second, count - countOfFirst, take);
  }

  std::size_t at(std::int64_t row, std::int64_t column) const {
    return static_cast<std::size_t>(row * (columns_ + 1) + column);
  }

  std::int64_t rows_, columns_;
  std::vector<std::uint32_t> sums_;  // of all cells further south and further west
};

// Around a cell, a square grows until it holds enough cells with data; the nearest of these count.
// Of equal distances the cell that was found first does.
class NearestCells {
 public:
  // The number wanted is limited to the cells that have data at all, otherwise around() would
  // enlarge its square without end. For 12 points the first square has radius 3, which is 7 by 7
  // cells.
  NearestCells(const Grid& grid, const DataCounts& data, std::int64_t points)
      : grid_(grid),
        data_(data),
        wanted_(std::min(points, data.within({0, grid.rows, 0, grid.columns}))),
        leastRadius_(static_cast<std::int64_t>(std::sqrt(static_cast<double>(points)))) {}

  // The result refers to nearest_ and is valid only until the next call. It is empty if the grid
  // has no data.
  std::span<const Neighbour> around(Cell cell) {
    centre_ = cell;
    nearest_.clear();
    std::int64_t radius = leastRadius_;
    add(square(radius));
    for (std::int64_t found = data_.within(square(radius)); found < wanted_;
         found = data_.within(square(radius))) {
      radius = nextRadius(radius, found);
      addRing(radius);
    }
    return nearest_;
  }

 private:
  GridWindow square(std::int64_t radius) const {
    return {centre_.row - radius, centre_.row + radius, centre_.column - radius,
            centre_.column + radius};
  }
  // Of the next square that holds more than those found so far.
  std::int64_t nextRadius(std::int64_t radius, std::int64_t found) const {
    // Expects data beyond the present square. Steps double while nothing new appears, then halve
    // to close in. From radius 3 with the next data at 9, the radius goes to 4, 6 and 8, and 9 is
    // returned.
    const auto isEmpty = [&](std::int64_t to) { return data_.within(square(to)) == found; };
    std::int64_t step = 1;
    for (; isEmpty(radius + step); step *= 2) radius += step;
    while (step > 1) {
      step /= 2;
      if (isEmpty(radius + step)) radius += step;
    }
    return radius + 1;
  }

  // The rings skipped by nextRadius are empty, so the outermost one is enough. The four strips
  // share no corner, as a cell added twice would count twice.
  void addRing(std::int64_t radius) {
    const auto [south, north, west, east] = square(radius);
    add({south, south, west, east});
    add({south + 1, north, west, west});
    add({north, north, west + 1, east});
    add({south + 1, north - 1, east, east});
  }
  void add(GridWindow part) {
    data_.forEach(part, [&](Cell cell) { add(cell); });
  }
  // Keeps nearest_ sorted by distance and no longer than wanted_.
  void add(Cell cell) {
    const std::int64_t rows = cell.row - centre_.row, columns = cell.column - centre_.column;
    const std::int64_t squaredDistance = rows * rows + columns * columns;
    if (std::ssize(nearest_) == wanted_) {
      if (squaredDistance >= nearest_.back().squaredDistance) return;
      nearest_.pop_back();
    }
    // Goes behind entries of equal distance, so that the one found last is also the first to be
    // dropped.
    nearest_.insert(
        std::ranges::upper_bound(nearest_, squaredDistance, {}, &Neighbour::squaredDistance),
        {squaredDistance, grid_.at(cell.row, cell.column)});
  }

  const Grid& grid_;
  const DataCounts& data_;
  // Both are set once for the whole grid, while the two members below start anew with each cell.
  std::int64_t wanted_, leastRadius_;
  Cell centre_{};
  std::vector<Neighbour> nearest_;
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
    // Each cell takes the larger of its own reach and what is left of the one before, less one.
    // With a reach of 1, the next cell is left with 0 and still flagged, the one after gets -1 and
    // is not.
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

  // For a distance of 0 or more the limit is at least 1, so 0 rows occur only in cells that have
  // data themselves.
  const std::int64_t wet = std::ranges::count(rows, 0);
  std::string line = "Found ";
  appendFixed(line, wet, 12);
  line += " wet cells in input grid and added ";
  appendFixed(line, std::ranges::count(flags, 1) - wet, 12);
  printLine(line, " buffered cells.");
  return flags;
}

// Reads from the levels and writes to a copy, so a cell filled here never feeds another one and
// the extent grows by one cell only.
GridCells remap_neighbourhood(const Grid& levels) {
  GridCells result = levels.values;
  forRows(levels, [&](std::int64_t row) {
    std::vector<Neighbour> near;
    for (std::int64_t column = 0; column < levels.columns; ++column) {
      if (hasValue(levels.at(row, column))) continue;
      near.clear();
      // For offsets of at most one cell, the sum of rows and columns equals the squared distance:
      // 1 at a side, 2 at a corner.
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
  const DataCounts data(grid);
  GridCells result = grid.values;
  forRows(grid, [&](std::int64_t row) {
    // One for each row, since a search keeps its centre and its finds in the object. The counts
    // are only read and can be shared.
    NearestCells nearest(grid, data, points);
    for (std::int64_t column = 0; column < grid.columns; ++column) {
      const auto cell = static_cast<std::size_t>(row * grid.columns + column);
      // Leaving out cells with data also keeps distances of 0 away from weightedMean.
      if (hasValue(grid.values[cell]) || !extent[cell]) continue;
      const std::span<const Neighbour> cells = nearest.around({row, column});
      if (!cells.empty()) result[cell] = static_cast<float>(weightedMean(cells));
    }
  });
  return result;
}

}  // namespace vortan::cellmorph
