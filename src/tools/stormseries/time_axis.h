// The rows of a table in time, and the places of the series on them.
#pragma once

#include <cstdint>
#include <vector>

#include "tools/stormseries/series.h"

namespace vortan::stormseries {

struct TimeAxis {
  double start = 0;  // minutes
  double step = 0;
  std::int64_t rows = 0;

  double time(std::int64_t row) const { return start + step * static_cast<double>(row); }
};

// The axis that all series fit on. The first one sets the step, unless one is given. With more
// than one row, the step is above 0. Prints what it found.
TimeAxis findTimeAxis(const std::vector<Series>& series, double givenStep);

// Adds a point of no flow before the first or after the last point of each series.
void addZeros(std::vector<Series>& series, TimeAxis& axis, bool atStart, bool atEnd);

// The rows on which a series has data, counted from 0.
struct RowRange {
  std::int64_t first = 0;
  std::int64_t last = -1;
};
// A series whose points lie further from their rows than the tolerance (minutes) is replaced by its
// values at the rows' times.
RowRange placeOnRows(Series& series, const TimeAxis& axis, double tolerance);

}  // namespace vortan::stormseries
