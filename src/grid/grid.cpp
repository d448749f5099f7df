#include "grid/grid.h"

#include <cmath>

#include "grid/cell_values.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr double largestUsualNoData = 1e30;
constexpr double defaultNoData = -999.0;

}  // namespace

double usualNoData(const GridHeader& grid) {
  const bool usual = std::isfinite(grid.noDataValue()) && grid.noData <= largestUsualNoData;
  return usual ? grid.noData : defaultNoData;
}

void settleNoData(Grid& grid, double noData) {
  const float old = grid.noDataValue();
  const float settled = static_cast<float>(noData);
  grid.noData = noData;
  // Hardly any cell lies near the no-data value without being it, so the full test is rare.
  const float near = std::isfinite(old) ? std::abs(old) * 1e-5F + 1e-5F : 0.0F;
  forRanges(std::ssize(grid.values), [&](std::int64_t from, std::int64_t to) {
    for (float* cell = &grid.values[0] + from; cell != &grid.values[0] + to; ++cell) {
      if (*cell == old || (!(std::abs(*cell - old) > near) && gridIsNoDataValue(*cell, old)))
        *cell = settled;
    }
  });
}

void clearNoData(std::span<float> cells, double noData) {
  const auto none = static_cast<float>(noData);
  // Hardly any cell lies near the no-data value without being it, so the full test is rare.
  const float near = std::isfinite(none) ? std::abs(none) * 1e-5F + 1e-5F : 0.0F;
  for (float& cell : cells) {
    if (cell == none || (std::abs(cell - none) <= near && gridIsNoDataValue(cell, none)))
      cell = noValue;
  }
}

Cell cellAround(const GridHeader& grid, double x, double y) {
  return {static_cast<std::int64_t>(std::floor((y - grid.yll) / grid.dx)),
          static_cast<std::int64_t>(std::floor((x - grid.xll) / grid.dx))};
}

Cell cellWithNearestCorner(const GridHeader& grid, double x, double y) {
  return {std::llround((y - grid.yll) / grid.dx) - 1, std::llround((x - grid.xll) / grid.dx) - 1};
}

Cell cellWithNearestCornerBelow(const GridHeader& grid, double x, double y) {
  const auto index = [&](double offset) {
    return static_cast<std::int64_t>(std::ceil(offset / grid.dx - 0.5)) - 1;
  };
  return {index(y - grid.yll), index(x - grid.xll)};
}

bool holdsCell(const GridHeader& grid, Cell cell) {
  return cell.row >= 0 && cell.row < grid.rows && cell.column >= 0 && cell.column < grid.columns;
}

}  // namespace vortan
