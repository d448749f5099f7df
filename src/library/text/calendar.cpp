#include "library/text/calendar.h"

namespace vortan {
namespace {

// A year with two digits as one of a century in which each fourth year is a leap year.
int withCentury(int year) { return year < 100 ? year + 2000 : year; }

}  // namespace

bool julianLeapYear(int year) { return isLeapYear(withCentury(year)); }

void splitJulianDateTime(int date, double seconds, DateRecord& result) {
  const int year = date / 1000;
  result.year = year < 100 ? year + 1900 : year;
  int day = date % 1000;
  int month = 1;
  while (month <= 12 && day > daysInMonth(month, withCentury(year)))
    day -= daysInMonth(month++, withCentury(year));
  if (month <= 12) {
    result.month = month;
    result.day = day;
  }
  result.hour = static_cast<int>(seconds / 3600 + 0.0001f);
  const int rest = static_cast<int>(seconds - 3600.0f * static_cast<float>(result.hour) + 0.01f);
  result.minute = rest / 60;
  result.second = rest % 60;
}

}  // namespace vortan
