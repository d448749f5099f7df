// The dates of URBS files, "Thu Jan 01 1998 12:30", as hours.
#pragma once

#include <string_view>

namespace vortan::stormseries {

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

// Hours since 1900. A text that is no such date ends the run.
double readUrbsDate(std::string_view text);

}  // namespace vortan::stormseries
