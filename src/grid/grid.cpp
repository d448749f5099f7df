#include "grid/grid.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "grid/cell_values.h"
#include "host/threads.h"

namespace vortan {
namespace {

// Hardly any cell lies so near to the no-data value without being it.
float doubtfulDistance(float noData) {
  return std::isfinite(noData) ? std::abs(noData) * 1e-5F + 1e-5F : 0.0F;
}

}  // namespace

bool hasSquareCells(const GridHeader& grid) {
  // The first is nothing in metres, but may be a whole cell in degrees.
  return std::abs(grid.dx - grid.dy) <= std::min(0.0001, grid.dx / 1000);
}

void clearNoData(std::span<float> cells, double noData) {
  // Rounded in different ways, the largest number stands for no data in many files, also in those
  // whose header has lost its value.
  constexpr float aboutLargest = 3.4e38F;
  const auto none = static_cast<float>(noData);
  const float near = doubtfulDistance(none);
  int doubtful = 0;
  for (float& cell : cells) {
    cell = cell == none || std::abs(cell) >= aboutLargest ? noValue : cell;
    doubtful += std::abs(cell - none) <= near ? 1 : 0;
  }
  if (doubtful == 0) return;
  for (float& cell : cells)
    if (gridIsNoDataValue(cell, none)) cell = noValue;
}

bool isUsualNoData(double noData) { return std::abs(noData) < 1e10; }

bool isTaken(std::span<const float> cells, double noData, double step) {
  const auto none = static_cast<float>(noData);
  const float near = std::max(doubtfulDistance(none), static_cast<float>(step / 2));
  std::atomic<bool> taken = false;
  forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
    const auto part =
        cells.subspan(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
    int count = 0;
    for (const float cell : part) count += std::abs(cell - none) <= near ? 1 : 0;
    if (count > 0) taken = true;
  });
  return taken;
}

double freeNoData(std::span<const float> cells, double wanted, double step) {
  double noData = isUsualNoData(wanted) ? wanted : -999.0;
  double next = -999.0;
  while (isTaken(cells, noData, step)) {
    noData = next;
    next = next * 10.0 - 9.0;
  }
  return noData;
}

// Coordinates are rounded: in degrees, few edges and centres of cells are exact numbers.
constexpr double rounding = 1e-6;  // in cells

std::int64_t cellNumber(double number) {
  return static_cast<std::int64_t>(std::max(-1e15, std::min(1e15, number)));
}

Cell cellAround(const GridHeader& grid, double x, double y) {
  const auto index = [&](double offset) {
    return cellNumber(std::floor(offset / grid.dx + rounding));
  };
  return {index(y - grid.yll), index(x - grid.xll)};
}

Cell cellWithNearestCorner(const GridHeader& grid, double x, double y) {
  return cellAround(grid, x - grid.dx / 2, y - grid.dx / 2);
}

Cell cellWithNearestCornerBelow(const GridHeader& grid, double x, double y) {
  constexpr double halfWay = 0.5 + rounding;
  const auto index = [&](double offset) {
    return cellNumber(std::ceil(offset / grid.dx - halfWay)) - 1;
  };
  return {index(y - grid.yll), index(x - grid.xll)};
}

bool holdsCell(const GridHeader& grid, Cell cell) {
  return cell.row >= 0 && cell.row < grid.rows && cell.column >= 0 && cell.column < grid.columns;
}

}  // namespace vortan
