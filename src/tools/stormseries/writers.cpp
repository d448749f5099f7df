/*
 * Lays out the series of a storm as text tables, and the peaks of a file as another. writeStorm
 * settles the time axis, changes the series in the store to suit it, and hands a Table of
 * references to writeTable, which picks the layout by output format. The .ts1 and .csv layouts
 * share writeSeries, which needs the series placed on the rows of the axis first. The .ts2 layout
 * prints each series beside its own times and uses neither axis nor ranges.
 */
#include "tools/stormseries/writers.h"

#include <algorithm>

#include "common/files/open_file.h"
#include "common/files/rows.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/time_axis.h"

namespace vortan::stormseries {
namespace {

// A name in a header without quotes: a comma would begin another column.
std::string columnName(std::string_view name, std::string_view unfit = ",") {
  // Trimmed before the replacement, so an unfit character at either end leaves a blank there:
  // ",A,B" becomes " A B".
  std::string column(strTrim(name));
  for (char& c : column)
    if (unfit.find(c) != unfit.npos) c = ' ';
  return column;
}

std::string quoted(std::string_view name) { return joined("\"", strDoubleQuotes(name), "\""); }

// Holds references only. The store, the ranges and the axis must outlive it and be in their final
// state before a writer gets it.
struct Table {
  const HydrologyFile& file;
  const std::vector<Series>& series;
  // First and last row, from 0 and both included. It has the same index as `series`, and is empty
  // for .ts2.
  const std::vector<RowRange>& ranges;  // of each series
  const TimeAxis& axis;
};

using Flow = std::vector<float> Series::*;

// Cells without a value are filled with as many blanks, which keeps the columns aligned.
constexpr int fieldWidth = 12;

// A column of times, then one for each series from `begin` to `end`.
void writeSeries(FileUnit& out, const Table& table, Flow flow, std::size_t begin, std::size_t end,
                 double timeUnit, int timeDecimals) {
  const auto appendRow = [&](std::string& text, std::size_t row) {
    const auto number = static_cast<std::int64_t>(row);
    // Times on the axis are in minutes. A `timeUnit` of 60 prints hours, so 90 becomes 1.5000 with
    // four decimals.
    appendFixed(text, table.axis.time(number) / timeUnit, fieldWidth, timeDecimals);
    for (std::size_t i = begin; i < end; ++i) {
      text += ',';
      // The values of a series begin at its first row, not at row 0. With a range of 2 to 5, row 4
      // takes value 2, and rows 0, 1 and 6 stay blank.
      const RowRange range = table.ranges[i];
      if (number < range.first || number > range.last)
        text.append(fieldWidth, ' ');
      else
        appendFixed(text, (table.series[i].*flow)[row - static_cast<std::size_t>(range.first)],
                    fieldWidth, 3);
    }
  };
  writeRows(out, static_cast<std::size_t>(table.axis.rows), appendRow);
}

void writeTs1Header(FileUnit& out, const Table& table, bool isLocal) {
  const SERIES_OPTIONS& options = table.file.options;
  const std::string source = joined("! File created from: ", table.file.name);
  // The source line comes before the notes on zeros in the table of total flows, and after them in
  // that of local flows, where it doesn't name the program.
  if (!isLocal) out.writeLine(joined(source, " using ", programPath(), " ", versionText));
  if (options.zeroAtStart) out.writeLine("! Zero flow added at beginning of hydrographs");
  if (options.zeroAtEnd) out.writeLine("! Zero flow added at end of hydrographs");
  if (isLocal) out.writeLine(source);
  std::string line;
  appendFixed(line, static_cast<std::int64_t>(table.series.size()), 10);
  line += ',';
  appendFixed(line, table.axis.rows, 10);
  std::string first = "Start_Index ";
  std::string last = "End_Index   ";
  std::string names = "Time (min)  ";
  for (const RowRange& range : table.ranges) {
    // Rows count from 0 here and from 1 in the file: a range of 0 to 9 is written as 1 and 10. The
    // comma is added first, as `+=` gives back the string that the number is then appended to.
    appendFixed(first += ',', range.first + 1, 12);
    appendFixed(last += ',', range.last + 1, 12);
  }
  // The model takes what follows "!" or "#" for a comment.
  for (const Series& one : table.series) names += ',' + columnName(one.name, ",!#");
  for (const std::string& text : {line, first, last, names}) out.writeLine(text);
}

void writeTs1(FileUnit& out, const Table& table, Flow flow) {
  printLine("\nWriting to .ts1 file...");
  // The member pointer itself tells which table this is; there is no separate flag for local
  // flows.
  writeTs1Header(out, table, flow == &Series::localValues);
  writeSeries(out, table, flow, 0, table.series.size(), 1, table.axis.decimals);
}

void writeCsv(FileUnit& out, const Table& table, Flow flow) {
  const std::size_t count = table.series.size();
  // A limit of 0 or less means none: all series then stand side by side in one block.
  const int given = table.file.options.maxColumns;
  const std::size_t width =
      given > 0 ? static_cast<std::size_t>(given) : std::max<std::size_t>(count, 1);
  std::size_t begin = 0;
  // Five series with a width of 2 give blocks of series 0 to 1, 2 to 3, and 4, each with its own
  // heading and time column. The test comes last, so a storm without series still gets a heading
  // and its times.
  do {
    const std::size_t end = std::min(begin + width, count);
    if (begin > 0) out.writeLine("");
    printLine("\nWriting to .csv file...");
    std::string names = "Time (hr)   ";
    for (std::size_t i = begin; i < end; ++i) names += ',' + columnName(table.series[i].name);
    out.writeLine(names);
    writeSeries(out, table, flow, begin, end, 60, 4);
    begin = end;
  } while (begin < count);
}

// Each series with its own times, in hours. Plain rows of numbers have point numbers in their
// place.
void writeTs2(FileUnit& out, const Table& table) {
  printLine("\nWriting to .ts2 file...");
  // Point numbers are no minutes, so they are printed undivided.
  const double timeUnit = table.file.options.inputModel == InputModel::rows ? 1 : 60;
  std::string names;
  std::size_t rows = 0;
  for (const Series& one : table.series) {
    names += joined(names.empty() ? "" : ",", quoted("Time_" + one.name), ",", quoted(one.name));
    // The longest series sets the number of rows. Shorter ones are filled with two blank cells a
    // row, so that the series after them stay in their columns.
    rows = std::max(rows, one.values.size());
  }
  out.writeLine(names);
  writeRows(out, rows, [&](std::string& text, std::size_t point) {
    for (const Series& one : table.series) {
      if (&one != &table.series.front()) text += ',';
      if (point < one.values.size()) {
        appendFixed(text, (*one.times)[point] / timeUnit, fieldWidth, 4);
        text += ',';
        appendFixed(text, one.values[point], fieldWidth, 3);
      } else {
        text.append(fieldWidth, ' ').append(",").append(fieldWidth, ' ');
      }
    }
  });
}

void writeTable(const std::string& name, const Table& table, Flow flow) {
  OpenFile out("O ", name);
  switch (table.file.options.output) {
    case OutputFormat::ts1:
      writeTs1(*out, table, flow);
      break;
    case OutputFormat::ts2:
      writeTs2(*out, table);
      break;
    case OutputFormat::csv:
      writeCsv(*out, table, flow);
      break;
  }
  out.close();
}

// `label` is taken by value because the number is appended to it before it is printed.
template <typename Number, typename... Format>
void printFigure(std::string label, Number value, Format... format) {
  appendFixed(label, value, format...);
  printLine(label);
}

void printAxis(const TimeAxis& axis) {
  printFigure("\nMinimum time:", axis.start, 12, 2);
  // Rows count from 0, so the last time is that of `rows - 1`. This needs at least one row, which
  // writeStorm checks before the call.
  printFigure("Maximum time:", axis.time(axis.rows - 1), 12, 2);
  printFigure("Time increment:", axis.step, 10, 4);
  printFigure("Max increments:", axis.rows, 6);
}

}  // namespace

void writeStorm(const HydrologyFile& file, const StormOutputs& outputs, SERIES_STORE& store) {
  const SERIES_OPTIONS& options = file.options;
  const bool hasRows = options.output != OutputFormat::ts2;
  // Without a given time step the axis has to come from the times themselves, so they are restored
  // before findTimeAxis reads them.
  if (hasRows && store.timeStep <= 0) restoreRoundedTimes(store.series);
  TimeAxis axis = findTimeAxis(store.series, store.timeStep);
  if (axis.rows > 0) printAxis(axis);
  // Comes after printAxis, so the console shows the axis as it was found, and before placeOnRows,
  // so the ranges are taken from series that already have their zeros.
  addZeros(store.series, axis, options.zeroAtStart, options.zeroAtEnd);
  std::vector<RowRange> ranges;
  if (hasRows) ranges = placeOnRows(store.series, axis);
  const Table table = {file, store.series, ranges, axis};
  writeTable(outputs.total, table, &Series::values);
  if (!outputs.local.empty()) writeTable(outputs.local, table, &Series::localValues);
}

// Writes a line for each record: its name in quotes, then a peak for each of its storms. The
// heading has a column for each event when there are several, and is fixed otherwise.
void writePeaks(const HydrologyFile& file, const PeakTable& peaks) {
  OutputText out(peakTableName(file.name), whyTableStays);
  std::string header = "\"ID\",\"Q Peak\"";
  if (file.options.multiEvent()) {
    header = file.options.output == OutputFormat::csv ? "Time (hr)   " : "Time (min)  ";
    for (const std::string& event : file.eventNames) header += ',' + columnName(event);
  }
  out->writeLine(header);
  for (const PeakTable::Record* record : peaks.records()) {
    std::string line = quoted(record->name);
    for (const float peak : record->storms) appendFixed(line += ',', peak, 16, 3);
    out->writeLine(line);
  }
  out.close();
}

}  // namespace vortan::stormseries
