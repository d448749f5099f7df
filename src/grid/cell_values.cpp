#include "grid/cell_values.h"

#include <cmath>

#include "common/geometry/compare.h"

namespace vortan {

bool gridIsNoDataValue(float value, float noData) {
  return std::isnan(value) || compare_tol(value, noData) == 0;
}

}  // namespace vortan
