// Dates of interface files: year * 1000 + day of the year, with the year in four or two digits.
#pragma once

namespace vortan::stormseries {

// Years below 100 have two digits and no century: each fourth one is a leap year.
bool julianLeapYear(int year);
int julianDayNumber(int date);
float julianSecondsBetween(int date1, float seconds1, int date2, float seconds2);

struct DateAndTime {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};
// Month and day stay as they are when the year has no such day.
void splitJulianDateTime(int date, double seconds, DateAndTime& result);

}  // namespace vortan::stormseries
