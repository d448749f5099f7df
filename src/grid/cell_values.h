// Tests and conversions of cell values.
#pragma once

#include <cstdint>

#include "grid/grid.h"

namespace vortan {

// Of a cell as its file holds it: NaN, or the no-data value within the rounding of single
// precision.
bool gridIsNoDataValue(float value, float noData);

enum class VectorDirection {
  degrees = 1,  // from the x axis, counter-clockwise, -180 to 180
  bearing,      // in degrees from north, clockwise, 0 to 360
  radians,      // as degrees
  components    // none: magnitude and direction are x and y
};
struct GridVectors {
  Grid magnitude, direction;
};
// A cell has both values where x and y hold data. Without y, the magnitude is x and no cell has a
// direction.
GridVectors gridVectorMagnitudeDirection(const Grid& x, const Grid* y,
                                         VectorDirection direction = VectorDirection::degrees);

}  // namespace vortan
