// RORB .out files: behind the line "Hydrograph summary" stand tables of hydrographs, each with a
// header line of names and a row for each time: increment number, hours, values.
#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"
#include "tools/stormseries/row_table.h"

namespace vortan::stormseries {
namespace {

// Reads on to a line that holds one of the keys.
template <typename... Keys>
bool findLine(InputLines& lines, std::string_view& line, const Keys&... keys) {
  return lines.find(line,
                    [&](std::string_view text) { return (strContainsNoCase(text, keys) || ...); });
}

// Reads the rows of a table into new series. The line that ends it is left to be read again.
void readTable(HydrologyFile& file, const std::vector<std::string>& names, SERIES_STORE& store) {
  RowTable table(file.lines, 2, names.size());  // behind the increment number and the hours
  std::string_view line;
  while (file.lines.next(line)) {
    if (strIsBlank(line) || !strLooksNumeric(line)) {
      file.lines.stepBack();
      break;
    }
    table.addRow(line);
  }
  table.finish();
  Times times = table.numbersBefore(1);
  for (double& time : times) time *= 60;
  table.moveTo(store.series, names, std::move(times));
}

// Reads the table below a header line, unless no values stand there.
void readTableBelow(HydrologyFile& file, std::string_view headerLine, SERIES_STORE& store) {
  const std::string header(headerLine);
  std::string_view line;
  if (!file.lines.next(line)) return;
  file.lines.stepBack();
  const int count = strCountNumbers(line) - 2;
  if (count <= 0) return;
  checkLimit(store.series.size() + static_cast<std::size_t>(count), file.model.seriesLimit);
  std::vector<std::string> names;
  for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i)
    names.emplace_back(strTrim(columns(header, 13 + 10 * i, 10)));
  printLine("...Reading RORB Hydrographs ", names.front(), " to ", names.back());
  readTable(file, names, store);
}

// Hours are printed with two decimals, which makes 4.8 minutes of a first step of 5. The steps that
// are common are known by what becomes of them; others are taken over the whole series, where the
// rounding of the first and the last time hardly matters.
double timeStep(const Times& times) {
  constexpr struct {
    double printed, real;
  } steps[] = {{1.8, 2},   {2.4, 2.5}, {4.8, 5},   {10.2, 10}, {19.8, 20},
               {25.2, 25}, {34.8, 35}, {40.2, 40}, {49.8, 50}, {55.2, 55}};
  const double first = times[1] - times[0];
  for (const auto& step : steps)
    if (std::abs(first - step.printed) < 0.2) return step.real;
  const double intervals = static_cast<double>(times.size() - 1);
  const double mean = (times.back() - times.front()) / intervals;
  constexpr double printingError = 0.6;  // minutes: 0.005 hours at either end
  for (const double unit : {1.0, 0.5, 0.1, 0.01}) {
    const double rounded = std::round(mean / unit) * unit;
    if (rounded > 0 && std::abs(rounded - mean) <= printingError / intervals) return rounded;
  }
  return mean;
}

std::string minutes(double value) {
  std::string text;
  appendFixed(text, value, 6, 4);
  return text;
}

void setTimeStep(const HydrologyFile& file, SERIES_STORE& store) {
  store.timeStep = file.options.dtMinutes;
  if (store.timeStep > 0 || store.series.empty()) return;
  const Times& times = *store.series.front().times;
  if (times.size() < 2) return;
  store.timeStep = timeStep(times);
  const std::string printed = minutes(times[1] - times[0]);
  const std::string used = minutes(store.timeStep);
  if (printed == used) return;
  printLine("WARNING: Timestep in output calculated as ", printed,
            " minutes and has been changed to ", used,
            " minutes. If this is not correct please use -dt flag or contact ", supportAddress);
}

}  // namespace

void readRorb(HydrologyFile& file, SERIES_STORE& store) {
  std::string_view line;
  if (!findLine(file.lines, line, "Hydrograph summary")) return;
  for (bool found = findLine(file.lines, line, "Hyd001", "Hyd0001"); found;
       found = findLine(file.lines, line, "Hyd"))
    readTableBelow(file, line, store);
  printLine("...Finished Extracting Data");
  setTimeStep(file, store);
}

}  // namespace vortan::stormseries
