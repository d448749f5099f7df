#include "library/text/calendar.h"

#include <gtest/gtest.h>

#include <vector>

namespace vortan {

TEST(JulianDate, KnowsLeapYearsWithoutTheirCentury) {
  for (const int year : {1996, 2000, 96, 0}) EXPECT_TRUE(julianLeapYear(year)) << year;
  for (const int year : {1900, 1995, 95}) EXPECT_FALSE(julianLeapYear(year)) << year;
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
    result.month = result.day = -1;
    splitJulianDateTime(split.date, split.seconds, result);
    EXPECT_EQ((std::vector<int>{result.year, result.month, result.day, result.hour, result.minute,
                                result.second}),
              split.fields);
  }
}

}  // namespace vortan
