#include "tools/stormseries/julian_date.h"

#include <algorithm>

namespace vortan::stormseries {
namespace {

// Leap years from year 0 up to, but without, the given one.
int leapYearsBefore(int year) {
  const int centuries = std::max(year - 1, 0) / 100;
  return (year + 3) / 4 - centuries + centuries / 4;
}

// Days from the start of year 0.
int daysFromYearZero(int date) {
  return date / 1000 * 365 + leapYearsBefore(date / 1000) + date % 1000;
}

}  // namespace

int julianDayNumber(int date) { return date < 2000 ? date % 1000 : daysFromYearZero(date) - 366; }

float julianSecondsBetween(int date1, float seconds1, int date2, float seconds2) {
  const int days = daysFromYearZero(date2) - daysFromYearZero(date1);
  return static_cast<float>(days) * 86400.0f + (seconds2 - seconds1);
}

}  // namespace vortan::stormseries
