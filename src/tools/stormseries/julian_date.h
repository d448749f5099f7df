// Dates of interface files: year * 1000 + day of the year, with the year in four or two digits.
#pragma once

namespace vortan::stormseries {

// Years below 100 have two digits and no century: each fourth one is a leap year.
int julianDayNumber(int date);
float julianSecondsBetween(int date1, float seconds1, int date2, float seconds2);

}  // namespace vortan::stormseries
