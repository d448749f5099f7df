// The cells near a point. A cell stands for its north-east corner.
#pragma once

#include <optional>

#include "common/geometry/point.h"
#include "grid/grid.h"

namespace vortan::cellmorph {

struct NearCell {
  float value;
  float distance;
  Point corner;
};

// The nearest cell with data within the search polygon of a radius around the point. Of cells at
// the same distance the one in the lowest row wins, then the one furthest west.
std::optional<NearCell> closestCell(const Grid& grid, Point point, float radius);

// The first of those with the lowest value, and with the highest.
struct ExtremeCells {
  std::optional<NearCell> lowest, highest;
};
ExtremeCells extremeCells(const Grid& grid, Point point, float radius);

}  // namespace vortan::cellmorph
