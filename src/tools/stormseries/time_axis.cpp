#include "tools/stormseries/time_axis.h"

#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan::stormseries {
namespace {

template <typename Number, typename... Format>
void printFigure(std::string label, Number value, Format... format) {
  appendFixed(label, value, format...);
  printLine(label);
}

// The mean step of the first series that takes any time at all.
double stepOf(const std::vector<Series>& series) {
  if (series.front().values.size() < 2) {
    printLine(
        "ERROR - Cannot determine time increment as first time series has less than two values");
    failRun();
  }
  for (const Series& one : series) {
    if (one.values.size() < 2) continue;
    const double range = one.times->back() - one.times->front();
    if (range > 0) return range / static_cast<double>(one.values.size() - 1);
  }
  return 0;
}

std::int64_t rowsBetween(double start, double end, double step) {
  constexpr double mostRows = 1e8;
  const double steps = step > 0 ? std::round((end - start) / step) : 0;
  if (!(steps < mostRows))
    failRun("ERROR - The times of the series are too far apart for a table.");
  return static_cast<std::int64_t>(steps) + 1;
}

std::size_t mostPoints(const std::vector<Series>& series) {
  std::size_t most = 0;
  for (const Series& one : series) most = std::max(most, one.values.size());
  return most;
}

// Between two points on a straight line; before the first and after the last one their own value.
std::vector<float> valuesAtRows(const Series& series, const TimeAxis& axis, RowRange rows) {
  const Times& times = *series.times;
  std::vector<float> values;
  std::size_t next = 0;  // the first point after the row
  for (std::int64_t row = rows.first; row <= rows.last; ++row) {
    const double time = axis.time(row);
    while (next < times.size() && times[next] <= time) ++next;
    if (next == 0 || next == times.size()) {
      values.push_back(series.values[next == 0 ? 0 : next - 1]);
      continue;
    }
    const double before = series.values[next - 1];
    const double part = (time - times[next - 1]) / (times[next] - times[next - 1]);
    values.push_back(static_cast<float>(before + part * (series.values[next] - before)));
  }
  return values;
}

}  // namespace

TimeAxis findTimeAxis(const std::vector<Series>& series, double givenStep) {
  if (series.empty()) return {};
  TimeAxis axis;
  axis.step = givenStep > 0 ? givenStep : stepOf(series);
  axis.start = INFINITY;
  double end = -INFINITY;
  for (const Series& one : series) {
    if (one.values.empty()) continue;
    axis.start = std::min(axis.start, one.times->front());
    end = std::max(end, one.times->back());
  }
  axis.rows = givenStep > 0 ? static_cast<std::int64_t>(mostPoints(series))
                            : rowsBetween(axis.start, end, axis.step);
  printFigure("\nMinimum time:", axis.start, 12, 2);
  printFigure("Maximum time:", end, 12, 2);
  printFigure("Time increment:", axis.step, 10, 4);
  printFigure("Max increments:", axis.rows, 6);
  return axis;
}

void addZeros(std::vector<Series>& series, TimeAxis& axis, bool atStart, bool atEnd) {
  std::shared_ptr<Times> shared, extended;  // of the last series: most share their times
  for (Series& one : series) {
    if (one.values.empty()) continue;
    if (one.times != shared) {
      Times times = *one.times;
      if (atStart) times.insert(times.begin(), times.front() - axis.step);
      if (atEnd) times.push_back(times.back() + axis.step);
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
  if (atStart) axis.start -= axis.step;
  axis.rows += atStart + atEnd;
}

RowRange placeOnRows(Series& series, const TimeAxis& axis, double tolerance) {
  if (series.values.empty()) return {};
  const Times& times = *series.times;
  // Rows no more than half a step before the first and after the last point.
  const auto row = [&](double rounded) {
    return static_cast<std::int64_t>(std::clamp(rounded, 0.0, static_cast<double>(axis.rows - 1)));
  };
  const double step = axis.step > 0 ? axis.step : 1;
  RowRange rows;
  rows.first = row(std::floor((times.front() - axis.start) / step + 0.5));
  rows.last = std::min(rows.first + static_cast<std::int64_t>(times.size()), axis.rows) - 1;
  bool onRows = true;
  for (std::size_t i = 0; i < times.size() && onRows && !std::isinf(tolerance); ++i)
    onRows = std::abs(times[i] - axis.time(rows.first + static_cast<std::int64_t>(i))) <= tolerance;
  if (onRows) return rows;
  rows.last = std::max(rows.first, row(std::ceil((times.back() - axis.start) / step - 0.5)));
  series.values = valuesAtRows(series, axis, rows);
  return rows;
}

}  // namespace vortan::stormseries
