// Water levels at the centres of the ground's cells.
#include <algorithm>
#include <cmath>

#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/remap/remap.h"

namespace vortan::cellmorph {
namespace {

std::vector<Between> placesAlong(std::int64_t count, double start, double step, double modelStep) {
  std::vector<Between> places(static_cast<std::size_t>(count));
  double number = 0.5;
  for (Between& place : places) {
    const double centre = start + number++ * step;
    const double low = std::floor(centre / modelStep - 0.5 + Between::rounding);
    place = {cellNumber(low), (centre - (low + 0.5) * modelStep) / modelStep};
  }
  return places;
}

// Calls visit(cell, y, x) for all cells of the ground.
template <typename Visit>
void forGround(const GridHeader& model, const GridHeader& ground, Visit visit) {
  const std::vector<Between> rows =
      placesAlong(ground.rows, ground.yll - model.yll, ground.dx, model.dx);
  const std::vector<Between> columns =
      placesAlong(ground.columns, ground.xll - model.xll, ground.dx, model.dx);
  forRows(ground, [&](std::int64_t row) {
    auto cell = static_cast<std::size_t>(row * ground.columns);
    const Between& y = rows[static_cast<std::size_t>(row)];
    for (const Between& x : columns) visit(cell++, y, x);
  });
}

// The outermost centres belong to them.
bool isAmongCentres(const GridHeader& model, const Between& y, const Between& x) {
  const auto isWithin = [](const Between& place, std::int64_t count) {
    return place.low >= 0 &&
           (place.low + 1 < count || (place.low + 1 == count && place.share <= Between::rounding));
  };
  return isWithin(y, model.rows) && isWithin(x, model.columns);
}

// The square between four centres is cut along its diagonals. On each triangle between a side and
// the middle, levels are linear. Triangles may overlap by a share of the square's width.
float remap_tin_cell(const Grid& levels, const Between& y, const Between& x, double overlap) {
  const std::int64_t south = std::max<std::int64_t>(y.low, 0);
  const std::int64_t north = std::min(y.low + 1, levels.rows - 1);
  const std::int64_t west = std::max<std::int64_t>(x.low, 0);
  const std::int64_t east = std::min(x.low + 1, levels.columns - 1);
  // Counter-clockwise, as the sides: south, east, north, west.
  const float corners[] = {levels.at(south, west), levels.at(south, east), levels.at(north, east),
                           levels.at(north, west)};
  const double right = x.share - 0.5, up = y.share - 0.5;  // from the middle
  const double offsets[] = {right, up, -right, -up};
  const bool isRight = x.share + y.share > 1;
  const unsigned side = y.share > x.share ? (isRight ? 2 : 3) : (isRight ? 1 : 0);
  const double along = offsets[side], toward = offsets[(side + 3) % 4];

  float first = corners[side], second = corners[(side + 1) % 4];
  if (!hasValue(first)) first = second;
  if (!hasValue(second)) second = first;
  const float third = corners[(side + 2) % 4], fourth = corners[(side + 3) % 4];
  const double onSide = (double{first} + second) / 2;
  double middle = onSide;
  if (hasValue(third) && hasValue(fourth))
    middle = (onSide + (double{third} + fourth) / 2) / 2;
  else if (hasValue(third))
    middle = (double{first} + third) / 2;
  else if (hasValue(fourth))
    middle = (double{second} + fourth) / 2;
  return static_cast<float>(middle + (onSide - middle) * (toward + overlap / 2) / (0.5 + overlap) +
                            (double{second} - first) * along / (1 + 2 * overlap));
}

}  // namespace

GridCells levelsByTriangles(const Grid& levels, const Grid& extended, const Grid& ground) {
  GridCells result(ground.values.size());
  forGround(levels, ground, [&](std::size_t cell, const Between& y, const Between& x) {
    result[cell] = noValue;
    if (!isAmongCentres(levels, y, x) || !hasValue(levels.at(y.nearest(), x.nearest()))) return;
    const float level = remap_tin_cell(extended, y, x, 0);
    if (level >= ground.values[cell]) result[cell] = level;
  });
  return result;
}

WetGround levelsByDistance(const Grid& levels, const Grid& extended, const Grid& ground) {
  constexpr double overlap = 1e-4;  // shows in the last digits where levels are steep
  WetGround result{GridCells(ground.values.size()),
                   UnsetVector<std::uint8_t>(ground.values.size())};
  forGround(levels, ground, [&](std::size_t cell, const Between& y, const Between& x) {
    result.levels[cell] = noValue;
    result.isWet[cell] = false;
    const Cell holding{y.holding(), x.holding()};
    if (!holdsCell(levels, holding)) return;
    result.isWet[cell] = hasValue(levels.at(holding.row, holding.column));
    if (!hasValue(extended.at(holding.row, holding.column))) return;
    const float level = remap_tin_cell(extended, y, x, overlap);
    if (level >= ground.values[cell]) result.levels[cell] = level;
  });
  return result;
}

GridCells nearestValues(const Grid& values, const Grid& depths) {
  GridCells result(depths.values.size());
  forGround(values, depths, [&](std::size_t cell, const Between& y, const Between& x) {
    const bool isWet = hasValue(depths.values[cell]) && isAmongCentres(values, y, x);
    result[cell] = isWet ? values.at(y.nearest(), x.nearest()) : noValue;
  });
  return result;
}

}  // namespace vortan::cellmorph
