// Julian dates, year * 1000 + day of the year, taken apart. Years below 100 have two digits and no
// century: each fourth one is a leap year.
#pragma once

#include "common/text/calendar.h"

namespace vortan {

bool julianLeapYear(int year);
// Month and day stay as they are when the year has no such day.
void splitJulianDateTime(int date, double seconds, DateRecord& result);

}  // namespace vortan
