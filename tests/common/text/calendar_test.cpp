/*
 * Checks calendar arithmetic on two kinds of dates: records with year, month and day, and integers
 * made of the year times 1000 plus the day of the year. Differences across month ends and year
 * ends show whether leap years are counted, with 1900 as the century year that has no leap day and
 * 2000 as the one that has.
 */
#include "common/text/calendar.h"

#include <gtest/gtest.h>

#include <vector>

namespace vortan::test {
namespace {

TEST(Calendar, CountsHoursOverMonthsAndLeapYears) {
  const DateRecord before = {1999, 12, 31, 23, 30, 0};
  EXPECT_EQ(hoursSince1900({2000, 1, 1, 0, 0, 0}) - hoursSince1900(before), 0.5);
  EXPECT_EQ(hoursSince1900({2000, 3, 1}) - hoursSince1900({2000, 2, 28}), 48);
  EXPECT_EQ(hoursSince1900({1900, 3, 1}) - hoursSince1900({1900, 2, 28}), 24);
  EXPECT_EQ(daysInMonth(2, 2024), 29);
  EXPECT_EQ(daysInMonth(13, 2024), 0);
}

TEST(JulianDate, CountsDaysOverLeapYears) {
  for (const int year : {1996, 2000, 96, 0}) EXPECT_TRUE(julianLeapYear(year)) << year;
  for (const int year : {1900, 1995, 95}) EXPECT_FALSE(julianLeapYear(year)) << year;
  // The last three digits are the day and aren't held to the length of the year: 1999 is day 999
  // of year 1. 2001 is day 1 of year 2, thus 365 + 1.
  EXPECT_EQ(julianDayNumber(1365), 365);
  EXPECT_EQ(julianDayNumber(1999), 999);
  EXPECT_EQ(julianDayNumber(2001), 366);
  EXPECT_EQ(julianDayNumber(2000001) - julianDayNumber(1999365), 1);
  EXPECT_EQ(julianDayNumber(1901001) - julianDayNumber(1900001), 365);
  EXPECT_EQ(julianDayNumber(97001) - julianDayNumber(96366), 1);
  // 400 seconds remain of the old day and 400 have passed of the new one.
  EXPECT_EQ(julianSecondsBetween(1999365, 86000, 2000001, 400), 800);
  EXPECT_EQ(julianSecondsBetween(2000001, 400, 1999365, 86000), -800);
}

TEST(JulianDate, SplitsIntoCalendarFields) {
  const struct {
    int date;
    double seconds;
    std::vector<int> fields;
  } cases[] = {{2000060, 3725, {2000, 2, 29, 1, 2, 5}},
               {1900060, 0, {1900, 3, 1, 0, 0, 0}},
               {96366, 0, {1996, 12, 31, 0, 0, 0}},
               {95366, 0, {1995, -1, -1, 0, 0, 0}}};
  for (const auto& split : cases) {
    DateRecord result;
    // The preset -1 shows what is left alone: 95366 asks for day 366 of a year with 365 days, so
    // month and day stay unset while the year is still filled in.
    result.month = result.day = -1;
    splitJulianDateTime(split.date, split.seconds, result);
    EXPECT_EQ((std::vector<int>{result.year, result.month, result.day, result.hour, result.minute,
                                result.second}),
              split.fields);
  }
}

}  // namespace
}  // namespace vortan::test
