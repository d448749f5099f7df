#include "common/text/calendar.h"

#include <algorithm>

namespace vortan {
namespace {

// Leap years from year 0 up to, but without, the given one.
int leapYearsBefore(int year) {
  const int centuries = std::max(year - 1, 0) / 100;
  return (year + 3) / 4 - centuries + centuries / 4;
}

// Days from the start of year 0 to a Julian date.
int daysFromYearZero(int date) {
  return date / 1000 * 365 + leapYearsBefore(date / 1000) + date % 1000;
}

// A year with two digits as one of a century in which each fourth year is a leap year.
int withCentury(int year) { return year < 100 ? year + 2000 : year; }

}  // namespace

bool isLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int daysInMonth(int month, int year) {
  constexpr int days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (month < 1 || month > 12) return 0;
  return month == 2 && isLeapYear(year) ? 29 : days[month - 1];
}

int daysInYear(int year) { return isLeapYear(year) ? 366 : 365; }

double hoursSince1900(const DateRecord& date) {
  int days = date.day - 1;
  for (int year = 1900; year < date.year; ++year) days += daysInYear(year);
  for (int month = 1; month < date.month; ++month) days += daysInMonth(month, date.year);
  return days * 24.0 + date.hour + date.minute / 60.0 + date.second / 3600.0;
}

bool julianLeapYear(int year) { return isLeapYear(withCentury(year)); }

int julianDayNumber(int date) { return date < 2000 ? date % 1000 : daysFromYearZero(date) - 366; }

float julianSecondsBetween(int date1, float seconds1, int date2, float seconds2) {
  const int days = daysFromYearZero(date2) - daysFromYearZero(date1);
  return static_cast<float>(days) * 86400.0f + (seconds2 - seconds1);
}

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
