// Where a line crosses other lines or the sides of polygons.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "common/geometry/polygon.h"

namespace vortan {

// The lines in `others` needn't be closed. A line that begins or ends on another doesn't cross it
// there; one that passes through a vertex does so once.
std::size_t count_line_crossings(std::span<const Point> line, const Polygon& others);

struct CrossedLine {
  std::vector<Point> points;     // of the line, with a vertex at every crossing
  std::vector<Point> crossings;  // in the order of the line
  bool startsInside = false;     // not on the boundary
};
CrossedLine insert_line_crossings(std::span<const Point> line, const Polygon& polygon);

}  // namespace vortan
