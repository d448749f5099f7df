// Tests and conversions of single cell values.
#pragma once

namespace vortan {

// NaN, or the no-data value within the rounding of single precision.
bool gridIsNoDataValue(float value, float noData);

}  // namespace vortan
