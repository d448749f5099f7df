#include "grid/cell_values.h"

#include <cmath>

#include "common/geometry/angles.h"
#include "common/geometry/compare.h"
#include "host/threads.h"

namespace vortan {
namespace {

float directionOf(float x, float y, VectorDirection direction) {
  if (direction == VectorDirection::components) return y;
  if (direction == VectorDirection::radians) return std::atan2(y, x);
  const float degrees = atan2Degrees(y, x);
  if (direction == VectorDirection::degrees) return degrees;
  return degrees > 90.0F ? 450.0F - degrees : 90.0F - degrees;
}

}  // namespace

bool gridIsNoDataValue(float value, float noData) {
  return std::isnan(value) || compare_tol(value, noData) == 0;
}

GridVectors gridVectorMagnitudeDirection(const Grid& x, const Grid* y, VectorDirection direction) {
  const Grid empty(x, noValue);
  if (!y) return {x, empty};
  GridVectors vectors{empty, empty};
  forRanges(x.cellCount(), [&](std::int64_t from, std::int64_t to) {
    for (auto i = static_cast<std::size_t>(from); i < static_cast<std::size_t>(to); ++i) {
      const float dx = x.values[i];
      const float dy = y->values[i];
      if (!hasValue(dx) || !hasValue(dy)) continue;
      vectors.magnitude.values[i] =
          direction == VectorDirection::components ? dx : std::hypot(dx, dy);
      vectors.direction.values[i] = directionOf(dx, dy, direction);
    }
  });
  return vectors;
}

}  // namespace vortan
