/*
 * Checks the conversion of date texts to seconds since 1970 and of hours to clock texts. The first
 * depends on the time zone of the process, so the test switches TZ for each case and restores it
 * at the end.
 */
#include "common/text/clock.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

namespace vortan {
namespace {

TEST(Clock, DatesAreTheMachinesStandardTime) {
  const char* zone = std::getenv("TZ");
  // The text is copied because setenv may invalidate what getenv returned.
  const std::string before = zone ? zone : "";
  const struct {
    const char* zone;
    std::string_view text;
    std::int64_t expected;
  } cases[] = {
      {"UTC0", "1970-01-01T00:00:00", 0},
      {"UTC0", "2024-03-01T12:30:00Z", 1709296200},
      {"UTC0", "2024-03-01T12:30:00.123Z", 1709296200},
      {"UTC0", "2024-13-01T00:00:00", -7},
      {"UTC0", "2024-03-01", -7},
      {"UTC0", "2024-03-01 12:30:00", -7},
      {"UTC0", "", -7},
      {"CET-1CEST,M3.5.0,M10.5.0/3", "2024-07-01T12:00:00", 1719831600},  // no daylight saving
  };
  for (const auto& c : cases) {
    setenv("TZ", c.zone, 1);
    tzset();
    // A refused text must leave the number alone, hence a start value that no good case expects.
    // In the summer case 12:00 is 11:00 UTC, as the zone's standard offset of one hour applies in
    // July too.
    std::int64_t seconds = -7;
    EXPECT_EQ(UTC2Seconds(c.text, seconds), c.expected != -7) << c.text;
    EXPECT_EQ(seconds, c.expected) << c.text;
  }
  zone ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
  tzset();
}

TEST(Clock, ClockTexts) {
  // Padding zeros go before the minus sign. Minutes are rounded before they are split off, so
  // 1.999999 hours gives 2:00 and not 1:60.
  const struct {
    float hours;
    std::string_view form, expected;
  } cases[] = {
      {0.5f, "DECIMAL", "0000.50"},
      {-0.25f, "DECIMAL", "00-0.25"},
      {5.25f, "DECIMAL", "0005.25"},
      {-5.25f, "DECIMAL", "00-5.25"},
      {123.456f, "DECIMAL", "0123.46"},
      {-123.4f, "DECIMAL", "-123.40"},
      {-2000, "DECIMAL", "0000.00"},
      {12345.6f, "DECIMAL", "12345.6"},
      {123456, "DECIMAL", "123456."},
      {1234567, "DECIMAL", "  1234567."},
      {12.5f, "HHHH:MM:SS", "000012:30:00"},
      {12.5f, "HHHH:MM", "000012:30"},
      {12.5f, "HHHH", "000012"},
      {1.999999f, "HHHH:MM", "000002:00"},
      {-2.25f, "HHHH:MM:SS", "0000-2:15:00"},
      {-0.25f, "HHHH:MM", "0000-0:15"},
  };
  for (const auto& c : cases) EXPECT_EQ(strFromHours(c.hours, c.form, ':'), c.expected) << c.hours;
}

}  // namespace
}  // namespace vortan
