#include "tools/stormseries/time_axis.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stormseries {
namespace {

constexpr double sameTime = 0.001;  // minutes; tables show 0.01
constexpr double second = 1.0 / 60;

// How far a time is from the nearest multiple of a step.
double distance(double time, double step) {
  return std::abs(time - step * std::round(time / step));
}

// Series of one table share their times.
std::vector<Times*> differentTimes(const std::vector<Series>& series) {
  std::vector<Times*> different;
  for (const Series& one : series)
    if (!one.times->empty() && (different.empty() || different.back() != one.times.get()))
      different.push_back(one.times.get());
  return different;
}

// The greatest step that leads from one time to each other, as Euclid finds it. 0 when all are the
// same.
double commonStep(const std::vector<Times*>& all) {
  const double start = all.front()->front();
  double step = 0;
  for (const Times* times : all) {
    for (const double time : *times) {
      double rest = step > 0 ? distance(time - start, step) : std::abs(time - start);
      while (rest > sameTime) {
        const double last = step;
        step = rest;
        rest = last > 0 ? distance(last, step) : 0;
      }
    }
  }
  return step;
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

// The step in seconds that the times had before they were rounded: the greatest usual one that
// fits, or a rounder number close to it. 0 when none fits.
int stepBeforeRounding(const std::vector<Times*>& all, double roundedTo) {
  const auto fits = [&](int seconds) {
    return std::ranges::all_of(
        all, [&](const Times* times) { return areMultiples(*times, seconds * second, roundedTo); });
  };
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
// decimals, or less than a table shows. 0 for others.
double roundingOf(double step) {
  for (const double unit : {0.6, 0.06})
    if (std::abs(step - unit) < sameTime) return unit;
  return step < 0.01 + sameTime ? 0.01 : 0;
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

// Where the points of a series lie between the rows.
struct Places {
  RowRange rows;
  std::vector<double> points;  // in rows; empty when each row has its point
};

Places findPlaces(const Times& times, const TimeAxis& axis) {
  Places places;
  const double step = axis.step > 0 ? axis.step : 1;
  bool eachRow = true;
  for (const double time : times) {
    double row = (time - axis.start) / step;
    if (std::abs(row - std::round(row)) * step < 2 * sameTime) row = std::round(row);
    if (places.points.empty()) places.rows.first = static_cast<std::int64_t>(std::round(row));
    eachRow &= row == static_cast<double>(places.rows.first + std::ssize(places.points));
    places.points.push_back(row);
  }
  places.rows.last = static_cast<std::int64_t>(std::round(places.points.back()));
  if (eachRow) places.points.clear();
  return places;
}

// Between two points on a straight line. Of points with one time the highest counts.
std::vector<float> valuesAtRows(const std::vector<float>& values, const Places& places) {
  const std::vector<double>& points = places.points;
  std::vector<float> result;
  std::size_t next = 0;  // the first point that isn't before the row
  for (std::int64_t i = places.rows.first; i <= places.rows.last; ++i) {
    const auto row = static_cast<double>(i);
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
      const double part = (row - points[next - 1]) / (points[next] - points[next - 1]);
      result.push_back(static_cast<float>(before + part * (values[next] - before)));
    }
  }
  return result;
}

}  // namespace

double restoreRoundedTimes(const std::vector<Series>& series, double roundedTo) {
  const std::vector<Times*> all = differentTimes(series);
  if (all.empty()) return 0;
  if (roundedTo == 0) roundedTo = roundingOf(commonStep(all));
  if (roundedTo == 0) return 0;
  const double step = stepBeforeRounding(all, roundedTo) * second;
  if (step == 0) return 0;
  for (Times* times : all)
    for (double& time : *times) time = std::round(time / step) * step;
  return step;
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
  if (knownStep <= 0) axis.step = commonStep(all);
  if (axis.step <= 0)
    failRun(
        "ERROR - Cannot determine time increment as first time series has less than two values");
  double steps = std::round((end - axis.start) / axis.step);
  if (steps > static_cast<double>(mostPoints) && (steps > 1e6 || axis.step < second)) {
    axis.step = coarserStep(end - axis.start);
    steps = std::round((end - axis.start) / axis.step);
  }
  if (!(steps < 1e8)) failRun("ERROR - The times of the series are too far apart for a table.");
  axis.rows = static_cast<std::int64_t>(steps) + 1;
  if (const double gap = smallestGap(all) / axis.step; gap > 1 && gap < steps + 1)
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
    one.values = valuesAtRows(one.values, places);
    if (!one.localValues.empty()) one.localValues = valuesAtRows(one.localValues, places);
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
