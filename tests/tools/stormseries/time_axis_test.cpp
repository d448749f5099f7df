#include "tools/stormseries/time_axis.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vortan::test {
namespace {

using namespace stormseries;

std::vector<Series> seriesAt(Times times) {
  std::vector<float> values(times.size());
  return {{"A", std::make_shared<Times>(std::move(times)), values, {}}};
}

// Hours with two decimals, from time 0 and from the first step on.
TEST(TimeAxis, FindsTheStepThatWasPrintedRoughly) {
  for (const double step : {1., 1.5, 2., 2.5, 3., 4., 5., 6., 7.5, 10., 12., 15., 20., 25., 60.}) {
    for (const int first : {0, 1}) {
      for (const int rows : {5, 41, 500}) {
        Times times, printed;
        for (int i = first; i < first + rows; ++i) {
          times.push_back(step * i);
          printed.push_back(60 * std::round(100 * step * i / 60) / 100);
        }
        std::vector<Series> series = seriesAt(printed);
        restoreRoundedTimes(series, 0.6);
        const TimeAxis axis = findTimeAxis(series, 0);
        EXPECT_NEAR(axis.step, step, 1e-9) << first << " " << rows;
        EXPECT_NEAR(axis.start, first * step, 1e-9) << step << " " << rows;
        EXPECT_EQ(axis.rows, rows) << step << " " << first;
      }
    }
  }
}

// Hydrographs may begin between two steps.
TEST(TimeAxis, FindsTheMinuteOfTheFirstTime) {
  for (const double step : {2., 5., 10., 12., 15., 60.}) {
    for (int first = 0; first < 60; ++first) {
      for (const int rows : {3, 10, 100}) {
        Times printed;
        for (int i = 0; i < rows; ++i)
          printed.push_back(60 * std::round(100 * (first + step * i) / 60) / 100);
        const std::vector<Series> series = seriesAt(printed);
        restoreRoundedTimes(series, 0.6);
        const TimeAxis axis = findTimeAxis(series, 0);
        EXPECT_NEAR(axis.step, step, 1e-9) << first << " " << rows;
        EXPECT_NEAR(axis.start, first, 1e-9) << step << " " << rows;
      }
    }
  }
}

// Two or three times tell their step as well.
TEST(TimeAxis, FindsOutHowFewTimesWereRounded) {
  const struct {
    Times hours;
    double step;  // minutes
  } cases[] = {{{0, 0.08}, 5},      {{0, 0.04, 0.08}, 2.5}, {{0, 0.033}, 2},       {{0, 0.5}, 30},
               {{0, 0.05, 0.1}, 3}, {{0, 0.02778}, 5 / 3.}, {{0, 1 / 36.}, 5 / 3.}};
  for (const auto& few : cases) {
    Times minutes = few.hours;
    for (double& time : minutes) time *= 60;
    const std::vector<Series> series = seriesAt(minutes);
    restoreRoundedTimes(series);
    const TimeAxis axis = findTimeAxis(series, 0);
    EXPECT_NEAR(axis.step, few.step, 1e-9);
    EXPECT_EQ(axis.rows, std::ssize(few.hours));
  }
}

// As they are and in hundredths of a minute.
TEST(TimeAxis, KeepsStepsThatAreNoWholeSeconds) {
  for (const double step : {0.125, 1 / 7., 0.3125}) {
    for (const double roundedTo : {1e-6, 0.01}) {
      Times times;
      for (int i = 2; i < 502; ++i) times.push_back(roundedTo * std::round(step * i / roundedTo));
      std::vector<Series> series = seriesAt(times);
      series.push_back(seriesAt(Times(times.begin() + 7, times.end()))[0]);
      restoreRoundedTimes(series);
      const TimeAxis axis = findTimeAxis(series, 0);
      EXPECT_NEAR(axis.step, step, 1e-4) << roundedTo;
      EXPECT_EQ(axis.rows, 500) << step << " " << roundedTo;
      EXPECT_EQ(axis.decimals, 3);
      EXPECT_EQ(placeOnRows(series, axis)[1].first, 7);
    }
  }
}

// Where the table can't have a row for each point, the last one may lie between two.
TEST(TimeAxis, EndsWithTheLastPoint) {
  for (const double end : {24000.4, 24000.51666, 24000.517, 59999.5}) {
    std::vector<Series> series = seriesAt({0, 1 / 60., end});
    const TimeAxis axis = findTimeAxis(series, 0);
    EXPECT_EQ(placeOnRows(series, axis)[0].last, axis.rows - 1) << end;
  }
}

}  // namespace
}  // namespace vortan::test
