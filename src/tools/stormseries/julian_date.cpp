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

bool julianLeapYear(int year) {
  return year % 4 == 0 && (year < 100 || year % 100 != 0 || year % 400 == 0);
}

int julianDayNumber(int date) { return date < 2000 ? date % 1000 : daysFromYearZero(date) - 366; }

float julianSecondsBetween(int date1, float seconds1, int date2, float seconds2) {
  const int days = daysFromYearZero(date2) - daysFromYearZero(date1);
  return static_cast<float>(days) * 86400.0f + (seconds2 - seconds1);
}

void splitJulianDateTime(int date, double seconds, DateAndTime& result) {
  const int year = date / 1000;
  const int days[] = {31, julianLeapYear(year) ? 29 : 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  result.year = year < 100 ? year + 1900 : year;
  int day = date % 1000;
  for (int month = 1; month <= 12; day -= days[month - 1], ++month) {
    if (day > days[month - 1]) continue;
    result.month = month;
    result.day = day;
    break;
  }
  result.hour = static_cast<int>(seconds / 3600 + 0.0001f);
  const int rest = static_cast<int>(seconds - 3600.0f * static_cast<float>(result.hour) + 0.01f);
  result.minute = rest / 60;
  result.second = rest % 60;
}

}  // namespace vortan::stormseries
