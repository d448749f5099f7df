/*
 * Turns the fixed columns of an URBS date into hours since the start of 1900. readUrbsDate() picks
 * out the numbers and the month's name, then hoursSince1900() adds up whole years, whole months
 * and the rest; weekday and seconds aren't read.
 */
#include "tools/stormseries/calendar.h"

#include "common/files/run.h"
#include "common/gis/exits.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/input_lines.h"

namespace vortan::stormseries {

// 2000 is a leap year, 1900 is not.
bool isLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int daysInMonth(int month, int year) {
  constexpr int days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (month < 1 || month > 12) return 0;
  return month == 2 && isLeapYear(year) ? 29 : days[month - 1];
}

int daysInYear(int year) { return isLeapYear(year) ? 366 : 365; }

double hoursSince1900(const DateRecord& date) {
  // The first day of a month counts as 0 days gone by: 2 January 1900 at 06:30 gives 1 * 24 + 6 +
  // 0.5 = 30.5.
  int days = date.day - 1;
  for (int year = 1900; year < date.year; ++year) days += daysInYear(year);
  for (int month = 1; month < date.month; ++month) days += daysInMonth(month, date.year);
  return days * 24.0 + date.hour + date.minute / 60.0 + date.second / 3600.0;
}

double readUrbsDate(std::string_view text) {
  DateRecord date;
  const struct {
    std::size_t column, width;
    int& value;
  } fields[] = {{12, 4, date.year}, {9, 2, date.day}, {17, 2, date.hour}, {20, 2, date.minute}};
  for (const auto& field : fields) {
    const std::string_view digits = columns(text, field.column, field.width);
    // The test for blanks is needed because readField() takes a blank field as 0.
    if (!strIsBlank(digits) && readField(digits, field.value)) continue;
    printLine("ERROR - Reading argument value: ", text);
    gisExits();
  }
  if (date.year < 1900) {
    printLine("ERROR - Date outside expected range, earlier than 1900. Contact ", supportAddress);
    gisExits();
  }
  constexpr std::string_view months = "JanFebMarAprMayJunJulAugSepOctNovDec";
  const std::string_view month = columns(text, 5, 3);
  // Counts in the record itself, so the month is already set when a name fits. "Mar" is found at
  // offset 3 * 2 = 6.
  for (date.month = 1; date.month <= 12; ++date.month) {
    if (strEqualNoCase(month, months.substr(3 * static_cast<std::size_t>(date.month - 1), 3)))
      return hoursSince1900(date);
  }
  printLine("ERROR - Unable to extract month from URBS date:", text);
  gisExits();
}

}  // namespace vortan::stormseries
