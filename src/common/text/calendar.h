// Dates: leap years, and the hours and days between two of them.
//
//   double minutes = 60 * (hoursSince1900(last) - hoursSince1900(first));
#pragma once

namespace vortan {

struct DateRecord {
  int year = 1900;
  int month = 1;  // 1 to 12
  int day = 1;
  int hour = 0;
  int minute = 0;
  int second = 0;
};

bool isLeapYear(int year);
int daysInMonth(int month, int year);  // 0 for a month that doesn't exist
int daysInYear(int year);
double hoursSince1900(const DateRecord& date);

// Julian dates are year * 1000 + day of the year. Years below 100 have two digits and no century:
// each fourth one is a leap year.
bool julianLeapYear(int year);
int julianDayNumber(int date);
float julianSecondsBetween(int date1, float seconds1, int date2, float seconds2);
// Month and day stay as they are when the year has no such day.
void splitJulianDateTime(int date, double seconds, DateRecord& result);

}  // namespace vortan
