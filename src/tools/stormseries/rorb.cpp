// RORB .out files: behind the line "Hydrograph summary" stand tables of hydrographs, each with a
// header line of names and a row for each time: increment number, hours, values.
#include <algorithm>
#include <cmath>

#include "common/text/characters.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"
#include "tools/stormseries/row_table.h"
#include "tools/stormseries/time_axis.h"

namespace vortan::stormseries {
namespace {

// Reads on to a line that holds one of the keys.
template <typename... Keys>
bool findLine(InputLines& lines, std::string_view& line, const Keys&... keys) {
  return lines.find(line,
                    [&](std::string_view text) { return (strContainsNoCase(text, keys) || ...); });
}

// Reads the rows of a table into new series. The line that ends it is left to be read again. False
// when the file ends within a row.
bool readTable(HydrologyFile& file, const std::vector<std::string>& names, SERIES_STORE& store) {
  RowTable table(file.lines, 2, names.size());  // behind the increment number and the hours
  std::string_view line;
  while (file.lines.next(line)) {
    if (strIsBlank(line) || !strLooksNumeric(line)) {
      file.lines.stepBack();
      break;
    }
    table.addRow(line);
  }
  const bool isWhole = table.finish();
  Times times = table.takeNumbers(1);
  for (double& time : times) time *= 60;
  table.moveTo(store.series, names, std::move(times));
  return isWhole;
}

// The table below a header line has one column for each name, behind two others. False when the
// file ends within it.
bool readTableBelow(HydrologyFile& file, std::string_view headerLine, SERIES_STORE& store) {
  const std::string header(headerLine);
  std::string_view row;
  if (!file.lines.next(row)) return false;
  const int columnCount = strCountNumbers(row);
  if (columnCount < 3) {
    file.lines.failUnlessCutOff();
    return false;
  }
  const auto count = static_cast<std::size_t>(columnCount) - 2;
  file.lines.stepBack();
  checkLimit(store.series.size() + count, file.model.seriesLimit);
  std::vector<std::string> names;
  for (std::size_t i = 0; i < count; ++i)
    names.emplace_back(strTrim(columns(header, 13 + 10 * i, 10)));
  printLine("...Reading RORB Hydrographs ", names.front(), " to ", names.back());
  return readTable(file, names, store);
}

// "Hyd" and a number.
bool isHeader(std::string_view line) {
  const std::string text = strUpper(line);
  for (std::size_t at = text.find("HYD"); at != text.npos; at = text.find("HYD", at + 3))
    if (at + 3 < text.size() && isDigit(text[at + 3])) return true;
  return false;
}

std::string minutes(double value) {
  std::string text;
  appendFixed(text, value, 6, 4);
  return text;
}

// Hours are printed with two decimals, which makes 4.8 minutes of a first step of 5.
constexpr double printedTo = 0.6;  // minutes

// Puts the points in places of their own, whatever times are printed. False when these contradict
// the step by more than their rounding.
bool useStep(SERIES_STORE& store, double step) {
  const Times* last = nullptr;
  bool fits = true;
  store.timeStep = step;
  for (Series& one : store.series) {
    Times& times = *one.times;
    if (&times == last || times.empty()) continue;
    last = &times;
    const double first = std::round(times[0] / step) * step;
    if (std::abs(first - times[0]) < printedTo / 2 + 0.001) times[0] = first;
    for (std::size_t i = 1; i < times.size(); ++i) {
      const double time = times[0] + static_cast<double>(i) * step;
      fits &= std::abs(time - times[i]) <= printedTo + 0.001;
      times[i] = time;
    }
  }
  return fits;
}

// Steps below the rounding, which print several times alike, show by the length of the table. 0
// when no usual one does.
double shortStep(const Times& times) {
  const double steps = static_cast<double>(times.size() - 1);
  for (const int seconds : {30, 20, 15, 10, 6, 5})
    if (std::abs(times.back() - times.front() - steps * seconds / 60) <= printedTo)
      return seconds / 60.;
  return 0;
}

void restoreStep(SERIES_STORE& store) {
  if (store.series.empty() || store.series.front().times->size() < 2) return;
  const Times& times = *store.series.front().times;
  const std::string printed = minutes(times[1] - times[0]);
  if (!restoreRoundedTimes(store.series, printedTo) &&
      std::ranges::adjacent_find(times) != times.end())
    if (const double step = shortStep(times); step > 0) useStep(store, step);
  const std::string used = minutes(times[1] - times[0]);
  if (printed == used) return;
  printLine("WARNING: Timestep in output calculated as ", printed,
            " minutes and has been changed to ", used,
            " minutes. If this is not correct please use -dt flag or contact ", supportAddress);
}

// Whether all tables are longer than the last one: the file ends within it.
bool isCutOff(const std::vector<Series>& series) {
  if (series.empty()) return false;
  const auto& last = series.back().times;
  return series.front().times != last && std::ranges::all_of(series, [&](const Series& one) {
           return one.times == last || one.times->size() > last->size();
         });
}

}  // namespace

void readRorb(HydrologyFile& file, SERIES_STORE& store) {
  std::string_view line;
  if (!findLine(file.lines, line, "Hydrograph summary")) return;
  bool isWhole = true;
  for (bool found = findLine(file.lines, line, "Hyd001", "Hyd0001"); found;
       found = file.lines.find(line, isHeader))
    isWhole = readTableBelow(file, line, store);
  if (!isWhole || isCutOff(store.series)) store.shortcoming = "ends within its last table";
  printLine("...Finished Extracting Data");
  const double given = file.options.dtMinutes;
  if (given <= 0) return restoreStep(store);
  restoreRoundedTimes(store.series, printedTo);  // the first may lie between two steps
  if (!useStep(store, given))
    printLine("\nWARNING - The times in ", file.name, " don't fit the given step of ",
              minutes(given), " minutes. The step is used.");
}

}  // namespace vortan::stormseries
