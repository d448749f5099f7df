/*
 * Replaces cells of a grid, either by their value within a window or from a turned source grid.
 * For the latter the centre of each masked cell is turned back into rows and columns of the
 * source, Between finds the centres around it in both directions, and bilinear mixes the four
 * cells.
 */
#include "library/grid/cell_values.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/angles.h"
#include "host/threads.h"

namespace vortan {
namespace {

// A position along rows or columns, between the centres of two cells.
struct Between {
  std::int64_t low, high;
  float weight;  // of the high one

  // `position` counts cells from the grid's edge.
  Between(double position, std::int64_t count) {
    constexpr double leastWeight = 0.001;
    // Centres lie at half positions: 2.75 becomes 2.25, so low is 2, high is 3 and the weight
    // 0.25. The clamp keeps high inside the grid and needs a count of at least 1.
    const double centre = std::clamp(position - 0.5, 0.0, static_cast<double>(count - 1));
    const double nearest = std::round(centre);
    // This close to a centre low and high are the same cell, so that an empty neighbour can't
    // spoil the value.
    const bool isAtCentre = std::abs(centre - nearest) < leastWeight;
    low = static_cast<std::int64_t>(isAtCentre ? nearest : centre);
    high = isAtCentre ? low : low + 1;
    weight = isAtCentre ? 0.0F : static_cast<float>(centre - static_cast<double>(low));
  }
  std::int64_t nearest() const { return weight < 0.5F ? low : high; }
};

// Both positions count cells from the lower-left corner.
float bilinear(const Grid& grid, double rowPosition, double columnPosition) {
  const Between row(rowPosition, grid.rows);
  const Between column(columnPosition, grid.columns);
  const float southWest = grid.at(row.low, column.low);
  const float southEast = grid.at(row.low, column.high);
  const float northWest = grid.at(row.high, column.low);
  const float northEast = grid.at(row.high, column.high);
  const float value = std::lerp(std::lerp(southWest, southEast, column.weight),
                                std::lerp(northWest, northEast, column.weight), row.weight);
  // A single NaN among the four corners makes the whole mix NaN.
  return hasValue(value) ? value : grid.at(row.nearest(), column.nearest());
}

}  // namespace

void gridReplaceValue(Grid& grid, const GridWindow& window, float value, float replacement) {
  constexpr float tolerance = 0.0001F;
  for (std::int64_t row = window.firstRow; row <= window.lastRow; ++row) {
    for (std::int64_t column = window.firstColumn; column <= window.lastColumn; ++column) {
      float& cell = grid.at(row, column);
      // A comparison with NaN is false, so empty cells need a test of their own when the value
      // looked for is empty too.
      const bool isEmpty = !hasValue(cell) && !hasValue(value);
      if (isEmpty || std::abs(cell - value) < tolerance) cell = replacement;
    }
  }
}

void gridSampleRotated(Grid& target, std::span<const std::uint8_t> mask, const Grid& source,
                       double angle) {
  const double cosine = std::cos(angle / degreesPerRadian);
  const double sine = std::sin(angle / degreesPerRadian);
  // Ranges may run at the same time: each writes just its own cells and reads the source, which
  // must therefore be another grid than the target.
  forRanges(target.cellCount(), [&](std::int64_t from, std::int64_t to) {
    for (std::int64_t i = from; i < to; ++i) {
      const auto cell = static_cast<std::size_t>(i);
      if (mask[cell] != 1) continue;
      const double x =
          target.xll - source.xll + (static_cast<double>(i % target.columns) + 0.5) * target.dx;
      const double y =
          target.yll - source.yll + (static_cast<double>(i / target.columns) + 0.5) * target.dx;
      // Turns by minus the angle: at 90 degrees with a dx of 10, the point (0, 30) gives column 3
      // and row 0.
      const double column = (x * cosine + y * sine) / source.dx;
      const double row = (y * cosine - x * sine) / source.dx;
      const bool isInside = row >= 0 && row <= static_cast<double>(source.rows) && column >= 0 &&
                            column <= static_cast<double>(source.columns);
      target.values[cell] = isInside ? bilinear(source, row, column) : noValue;
    }
  });
}

}  // namespace vortan
