// Where along a line a place lies.
#pragma once

#include <span>

#include "common/geometry/point.h"

namespace vortan {

// The chainage of the place on the line which is nearest to a point; the first of several. When it
// isn't clamped, a point before the line has a negative one and a point beyond it more than the
// length.
float nearest_chainage(std::span<const Point> line, Point point, bool isClamped = true);

}  // namespace vortan
