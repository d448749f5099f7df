#include "tools/stormseries/time_axis.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <optional>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stormseries {
namespace {

// Minutes.
constexpr double sameTime = 0.001;
constexpr double tableRounding = 0.01;
constexpr double second = 1.0 / 60;

[[noreturn]] void refuseRange() {
  failRun("ERROR - The times of the series are too far apart for a table.");
}

// Series of one table share their times.
std::vector<Times*> differentTimes(const std::vector<Series>& series) {
  std::vector<Times*> different;
  for (const Series& one : series)
    if (!one.times->empty() && (different.empty() || different.back() != one.times.get()))
      different.push_back(one.times.get());
  return different;
}

// The first time, and the greatest step that leads from it to each other; 0 when all are the same.
// Times are whole seconds here or, where one lies between two, the hundredths of a minute that
// tables show, so that no rounding adds up.
TimeAxis commonAxis(const std::vector<Times*>& all) {
  int partsOfMinute = 60;
  double start = INFINITY;
  for (const Times* times : all) {
    start = std::min(start, times->front());
    for (const double time : *times)
      if (std::abs(time * 60 - std::round(time * 60)) > 0.01) partsOfMinute = 100;
  }
  const auto whole = [&](double time) {
    if (!(std::abs(time) < 1e12)) refuseRange();
    return std::llround(time * partsOfMinute);
  };
  const std::int64_t first = whole(start);
  std::int64_t step = 0;
  for (const Times* times : all)
    for (const double time : *times)
      if (const std::int64_t behind = whole(time) - first; step == 0 || behind % step != 0)
        step = std::gcd(step, behind);
  return {.start = static_cast<double>(first) / partsOfMinute,
          .step = static_cast<double>(step) / partsOfMinute};
}

// A step like 7.5 seconds is neither whole seconds nor hundredths of a minute, so another one was
// found, with many more rows than there are points. The axis of the first series in its place, if
// the points of all fall on it but for the rounding to hundredths.
std::optional<TimeAxis> evenAxis(const std::vector<Times*>& all, double found) {
  const Times& first = *all.front();
  TimeAxis axis = {.start = first.front()};
  axis.step = (first.back() - first.front()) / static_cast<double>(first.size() - 1);
  if (!(axis.step > 1.5 * found)) return {};
  for (const Times* times : all) axis.start = std::min(axis.start, times->front());
  const double roundedTo = std::min(tableRounding + sameTime, axis.step / 4);
  const auto isOnRow = [&](double time) {
    return std::abs(time - axis.time(axis.place(time))) < roundedTo;
  };
  for (const Times* times : all)
    if (!std::ranges::all_of(*times, isOnRow)) return {};
  return axis;
}

double smallestGap(const std::vector<Times*>& all) {
  double smallest = INFINITY;
  for (const Times* times : all) {
    for (std::size_t i = 1; i < times->size(); ++i) {
      const double gap = (*times)[i] - (*times)[i - 1];
      if (gap > sameTime) smallest = std::min(smallest, gap);
    }
  }
  return smallest;
}

// Whether different times are different multiples of the step, but for their rounding.
bool areMultiples(const Times& times, double step, double roundedTo) {
  double last = -INFINITY;
  double lastMultiple = -INFINITY;
  for (const double time : times) {
    const double multiple = std::round(time / step);
    if (std::abs(time - step * multiple) > roundedTo / 2 + sameTime) return false;
    if (multiple == lastMultiple && time > last) return false;
    last = time;
    lastMultiple = multiple;
  }
  return true;
}

// Whether they were whole minutes, all as far apart.
bool areEvenMinutes(const Times& times, double roundedTo) {
  for (std::size_t i = 0; i < times.size(); ++i) {
    const double minute = std::round(times[i]);
    if (std::abs(times[i] - minute) > roundedTo / 2 + sameTime) return false;
    if (i > 1 && minute - std::round(times[i - 1]) != std::round(times[1]) - std::round(times[0]))
      return false;
  }
  return true;
}

// The step in seconds that the times had before they were rounded: the greatest usual one that
// fits, or a rounder number close to it. 0 when none fits.
int stepBeforeRounding(const std::vector<Times*>& all, double roundedTo) {
  const auto fits = [&](int seconds) {
    return std::ranges::all_of(
        all, [&](const Times* times) { return areMultiples(*times, seconds * second, roundedTo); });
  };
  if (std::ranges::all_of(all,
                          [&](const Times* times) { return areEvenMinutes(*times, roundedTo); }))
    return 60;
  // Smaller steps than the rounding fit any times.
  const int least = static_cast<int>(roundedTo / second) + 1;
  const int unit = least > 30 ? 30 : least > 3 ? 5 : 1;
  constexpr double day = 24 * 60;
  int greatest = static_cast<int>(std::min(smallestGap(all) + roundedTo, day) / second);
  greatest -= greatest % unit;
  while (greatest >= least && !fits(greatest)) greatest -= unit;
  if (greatest < least) return 0;
  int smallest = greatest;
  while (smallest > least && fits(smallest - 1)) --smallest;
  for (const int round : {3600, 1800, 900, 600, 300, 60, 30, 15, 10})
    if (greatest / round * round >= smallest) return greatest / round * round;
  return greatest;
}

// What the times were rounded to, as far as their common step shows it: hours with two or three
// decimals give steps like 4.8 minutes, others less than a table shows. 0 when it is a usual one.
double roundingOf(double step) {
  const auto isWhole = [&](double unit) {
    return std::abs(step - unit * std::round(step / unit)) < sameTime;
  };
  if (step <= tableRounding) return tableRounding;
  if (isWhole(0.5)) return 0;
  for (const double unit : {0.6, 0.06})
    if (isWhole(unit)) return unit;
  return 0;
}

void requireRisingTimes(const std::vector<Series>& series) {
  const Times* known = nullptr;
  for (const Series& one : series) {
    if (one.times.get() != known && !std::ranges::is_sorted(*one.times))
      failRun(joined("ERROR - The times of ", one.name, " go back."));
    known = one.times.get();
  }
}

// The least usual step that keeps a table within a million rows.
double coarserStep(double range) {
  for (const int seconds : {1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 21600})
    if (range < 1e6 * seconds * second) return seconds * second;
  return 24 * 60;
}

// Where the points of a series lie.
struct Places {
  RowRange rows;
  std::vector<std::int64_t> points;  // in parts of a step; empty when each row has its point
};

Places findPlaces(const Times& times, const TimeAxis& axis) {
  Places places;
  bool eachRow = true;
  for (const double time : times) {
    places.points.push_back(axis.place(time));
    eachRow &= places.points.back() == places.points.front() + std::ssize(places.points) - 1;
  }
  places.rows = {axis.rowNearest(places.points.front()), axis.rowNearest(places.points.back())};
  if (eachRow && axis.parts == 1) places.points.clear();
  return places;
}

// Between two points on a straight line. Of points with one time the highest counts.
std::vector<float> valuesAtRows(const std::vector<float>& values, const Places& places,
                                std::int64_t parts) {
  const std::vector<std::int64_t>& points = places.points;
  std::vector<float> result;
  std::size_t next = 0;  // the first point that isn't before the row
  for (std::int64_t i = places.rows.first; i <= places.rows.last; ++i) {
    const std::int64_t row = i * parts;
    while (next < points.size() && points[next] < row) ++next;
    if (next < points.size() && points[next] == row) {
      float highest = values[next];
      while (++next < points.size() && points[next] == row)
        highest = std::max(highest, values[next]);
      result.push_back(highest);
    } else if (next == 0 || next == points.size()) {
      result.push_back(values[next == 0 ? 0 : next - 1]);
    } else {
      const double before = values[next - 1];
      const double part = static_cast<double>(row - points[next - 1]) /
                          static_cast<double>(points[next] - points[next - 1]);
      result.push_back(static_cast<float>(before + part * (values[next] - before)));
    }
  }
  return result;
}

}  // namespace

bool restoreRoundedTimes(const std::vector<Series>& series, double roundedTo) {
  const std::vector<Times*> all = differentTimes(series);
  if (all.empty()) return false;
  if (roundedTo == 0) roundedTo = roundingOf(commonAxis(all).step);
  if (roundedTo == 0) return false;
  const double step = stepBeforeRounding(all, roundedTo) * second;
  if (step == 0 || (roundedTo == tableRounding && evenAxis(all, step))) return false;
  for (Times* times : all)
    for (double& time : *times) time = std::round(time / step) * step;
  return true;
}

TimeAxis findTimeAxis(const std::vector<Series>& series, double knownStep) {
  const std::vector<Times*> all = differentTimes(series);
  if (all.empty()) return {};
  requireRisingTimes(series);
  TimeAxis axis = {.start = INFINITY, .step = knownStep};
  double end = -INFINITY;
  std::size_t mostPoints = 0;
  for (const Times* times : all) {
    axis.start = std::min(axis.start, times->front());
    end = std::max(end, times->back());
    mostPoints = std::max(mostPoints, times->size());
  }
  if (knownStep <= 0) {
    axis = commonAxis(all);
    if (axis.step > 0) axis = evenAxis(all, axis.step).value_or(axis);
  }
  if (axis.step <= 0)
    failRun(
        "ERROR - Cannot determine time increment as first time series has less than two values");
  const double range = end - axis.start;
  const double mostSteps = std::max(1e6, static_cast<double>(mostPoints));
  if (range / axis.step > mostSteps) {
    axis = {.start = axis.start, .step = coarserStep(range)};
    axis.parts = std::llround(axis.step / second) * 100;
  }
  if (!(std::round(range / axis.step) <= mostSteps)) refuseRange();
  axis.rows = axis.rowNearest(axis.place(end)) + 1;
  const auto isWhole = [](double parts) { return std::abs(parts - std::round(parts)) < 0.01; };
  axis.decimals = isWhole(axis.step * 60) || isWhole(axis.step * 100) ? 2 : 3;
  if (const double gap = smallestGap(all) / axis.step;
      gap > 1 && gap < static_cast<double>(axis.rows))
    axis.gap = static_cast<std::int64_t>(std::round(gap));
  return axis;
}

void addZeros(std::vector<Series>& series, TimeAxis& axis, bool atStart, bool atEnd) {
  if (!atStart && !atEnd) return;
  const double gap = axis.step * static_cast<double>(axis.gap);
  std::shared_ptr<Times> shared, extended;  // of the last series: most share their times
  for (Series& one : series) {
    if (one.values.empty()) continue;
    if (one.times != shared) {
      Times times = *one.times;
      if (atStart) times.insert(times.begin(), times.front() - gap);
      if (atEnd) times.push_back(times.back() + gap);
      shared = one.times;
      extended = std::make_shared<Times>(std::move(times));
    }
    one.times = extended;
    for (std::vector<float>* values : {&one.values, &one.localValues}) {
      if (values->empty()) continue;
      if (atStart) values->insert(values->begin(), 0.0f);
      if (atEnd) values->push_back(0.0f);
    }
  }
  if (atStart) axis.start -= gap;
  axis.rows += axis.gap * (atStart + atEnd);
}

std::vector<RowRange> placeOnRows(std::vector<Series>& series, const TimeAxis& axis) {
  std::vector<RowRange> ranges;
  std::vector<std::string> lostPeaks;
  const Times* known = nullptr;
  Places places;
  for (Series& one : series) {
    if (one.values.empty()) {
      ranges.push_back({});
      continue;
    }
    if (one.times.get() != known) places = findPlaces(*one.times, axis);
    known = one.times.get();
    ranges.push_back(places.rows);
    if (places.points.empty()) continue;
    const float peak = std::ranges::max(one.values);
    one.values = valuesAtRows(one.values, places, axis.parts);
    if (!one.localValues.empty())
      one.localValues = valuesAtRows(one.localValues, places, axis.parts);
    const float highest = std::ranges::max(one.values);
    if (peak - highest < 0.0005f) continue;
    std::string line = joined("  ", one.name, ":");
    appendFixed(line, static_cast<double>(peak), 12, 3);
    line += ", in the table";
    appendFixed(line, static_cast<double>(highest), 12, 3);
    lostPeaks.push_back(std::move(line));
  }
  if (!lostPeaks.empty())
    printLine(
        "\nWARNING - The times of the series are too close for a table of a million rows. It "
        "doesn't reach these peaks:");
  for (const std::string& line : lostPeaks) printLine(line);
  return ranges;
}

}  // namespace vortan::stormseries
