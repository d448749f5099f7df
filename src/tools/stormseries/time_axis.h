// The rows of a table in time, and the places of the series on them.
//
// The step is the greatest on which the points of all series fall, so each series keeps its peaks,
// unless that takes more than a million rows.
// Between its points a series has interpolated values.
#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

#include "tools/stormseries/series.h"

namespace vortan::stormseries {

// Hours with two decimals show a step of 5 minutes as 0.08, 0.17, 0.25. Gives such times back what
// they were before; false when they stay as they are. They show by themselves whether they were
// rounded, but for a few of them the unit (minutes) must be known.
bool restoreRoundedTimes(const std::vector<Series>& series, double roundedTo = 0);

struct TimeAxis {
  double start = 0;  // minutes
  double step = 0;
  std::int64_t rows = 0;
  std::int64_t gap = 1;  // rows between the two nearest points of a series
  // Into so many parts a step is divided where points lie between the rows.
  std::int64_t parts = 1;

  int decimals = 2;  // that show the minutes

  double time(std::int64_t row) const { return start + step * static_cast<double>(row); }
  std::int64_t place(double time) const {  // in parts of a step
    return std::llround((time - start) / step * static_cast<double>(parts));
  }
  std::int64_t rowNearest(std::int64_t place) const { return (place + parts / 2) / parts; }
};

// The axis that all series fit on. A step that is known needn't be searched.
TimeAxis findTimeAxis(const std::vector<Series>& series, double knownStep);

// Adds a point of no flow a gap before the first or after the last point of each series.
void addZeros(std::vector<Series>& series, TimeAxis& axis, bool atStart, bool atEnd);

// The rows on which a series has data, counted from 0.
struct RowRange {
  std::int64_t first = 0;
  std::int64_t last = -1;
};
// Gives each series a value for each of its rows, and tells where a peak falls between two.
std::vector<RowRange> placeOnRows(std::vector<Series>& series, const TimeAxis& axis);

}  // namespace vortan::stormseries
