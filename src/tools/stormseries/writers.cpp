#include "tools/stormseries/writers.h"

#include <omp.h>

#include <algorithm>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/time_axis.h"

namespace vortan::stormseries {
namespace {

constexpr std::string_view blankField = "            ";

// A name in a header without quotes: a comma would begin another column.
std::string columnName(std::string_view name) {
  std::string column(strTrim(name));
  std::ranges::replace(column, ',', ' ');
  return column;
}

struct Table {
  const HydrologyFile& file;
  const std::vector<Series>& series;
  const std::vector<RowRange>& ranges;  // of each series
  const TimeAxis& axis;

  bool hasTimes() const { return file.options.inputModel != InputModel::rows; }
  double hours(double time) const { return hasTimes() ? time / 60 : time; }
};

using Flow = std::vector<float> Series::*;

// Formats blocks of rows side by side and writes them in order.
template <typename AppendRow>
void writeRows(FileUnit& out, std::int64_t rows, std::size_t columns, const AppendRow& appendRow) {
  constexpr std::size_t blockSize = 256 * 1024;
  const std::size_t rowSize = 13 * (columns + 1);
  const auto blockRows = static_cast<std::int64_t>(blockSize / rowSize + 1);
  std::vector<std::string> blocks(static_cast<std::size_t>(omp_get_max_threads()));
  for (std::string& block : blocks) block.reserve(2 * blockSize + rowSize);
  const auto count = static_cast<std::int64_t>(blocks.size());
  for (std::int64_t begin = 0; begin < rows; begin += count * blockRows) {
#pragma omp parallel for schedule(static, 1)
    for (std::int64_t i = 0; i < count; ++i) {
      std::string& block = blocks[static_cast<std::size_t>(i)];
      block.clear();
      const std::int64_t first = begin + i * blockRows;
      const std::int64_t last = std::min(first + blockRows, rows);
      for (std::int64_t row = first; row < last; ++row) {
        appendRow(block, row);
        block += '\n';
      }
    }
    for (const std::string& block : blocks) out.write(block);
  }
}

void appendFlow(std::string& line, const std::vector<float>& values, RowRange range,
                std::int64_t row) {
  line += ',';
  if (row < range.first || row > range.last)
    line += blankField;
  else
    appendFixed(line, static_cast<double>(values[static_cast<std::size_t>(row - range.first)]), 12,
                3);
}

void writeTs1Header(FileUnit& out, const Table& table, bool isLocal) {
  const SERIES_OPTIONS& options = table.file.options;
  const std::string source = joined("! File created from: ", table.file.name);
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
    appendFixed(first += ',', range.first + 1, 12);
    appendFixed(last += ',', range.last + 1, 12);
  }
  for (const Series& one : table.series) names += ',' + columnName(one.name);
  for (const std::string& text : {line, first, last, names}) out.writeLine(text);
}

void writeTs1(FileUnit& out, const Table& table, Flow flow) {
  printLine("\nWriting to .ts1 file...");
  writeTs1Header(out, table, flow == &Series::localValues);
  writeRows(out, table.axis.rows, table.series.size(), [&](std::string& line, std::int64_t row) {
    appendFixed(line, table.axis.time(row), 12, 2);
    for (std::size_t i = 0; i < table.series.size(); ++i)
      appendFlow(line, table.series[i].*flow, table.ranges[i], row);
  });
}

void writeCsv(FileUnit& out, const Table& table, Flow flow) {
  const std::size_t count = table.series.size();
  const int given = table.file.options.maxColumns;
  const std::size_t width =
      given > 0 ? static_cast<std::size_t>(given) : std::max<std::size_t>(count, 1);
  std::size_t begin = 0;
  do {
    const std::size_t end = std::min(begin + width, count);
    if (begin > 0) out.writeLine("");
    printLine("\nWriting to .csv file...");
    std::string names = "Time (hr)   ";
    for (std::size_t i = begin; i < end; ++i) names += ',' + columnName(table.series[i].name);
    out.writeLine(names);
    writeRows(out, table.axis.rows, end - begin, [&](std::string& line, std::int64_t row) {
      appendFixed(line, table.hours(table.axis.time(row)), 12, 4);
      for (std::size_t i = begin; i < end; ++i)
        appendFlow(line, table.series[i].*flow, table.ranges[i], row);
    });
    begin = end;
  } while (begin < count);
}

// Each series with its own times.
void writeTs2(FileUnit& out, const Table& table) {
  printLine("\nWriting to .ts2 file...");
  std::string names;
  std::size_t rows = 0;
  for (const Series& one : table.series) {
    names += joined(names.empty() ? "" : ",", "\"Time_", one.name, "\",\"", one.name, "\"");
    rows = std::max(rows, one.values.size());
  }
  out.writeLine(names);
  writeRows(out, static_cast<std::int64_t>(rows), 2 * table.series.size(),
            [&](std::string& line, std::int64_t row) {
              const auto point = static_cast<std::size_t>(row);
              for (const Series& one : table.series) {
                if (&one != &table.series.front()) line += ',';
                if (point >= one.values.size()) {
                  line += joined(blankField, ",", blankField);
                  continue;
                }
                appendFixed(line, table.hours((*one.times)[point]), 12, 4);
                line += ',';
                appendFixed(line, static_cast<double>(one.values[point]), 12, 3);
              }
            });
}

void writeTable(const std::string& name, const Table& table, Flow flow) {
  int unit = 0;
  ENTEX_OPEN_FREE_UNIT(unit, "O ", name);
  FileUnit& out = fileUnit(unit);
  switch (table.file.options.output) {
    case OutputFormat::ts1:
      writeTs1(out, table, flow);
      break;
    case OutputFormat::ts2:
      writeTs2(out, table);
      break;
    case OutputFormat::csv:
      writeCsv(out, table, flow);
      break;
  }
  ENTEX_CLOSE_UNIT(unit);
}

// A line for each record: its name and something of its peak in each storm.
template <typename AppendPeak>
void writePeakFile(const HydrologyFile& file, const PeakTable& peaks, std::string_view suffix,
                   std::string_view header, const AppendPeak& appendPeak) {
  int unit = 0;
  ENTEX_OPEN_FREE_UNIT(unit, "O ",
                       claimOutputName(joined(pathStripExtension(file.name), suffix,
                                              pathExtension(file.name), ".csv")));
  FileUnit& out = fileUnit(unit);
  out.writeLine(header);
  for (const PeakTable::Record* record : peaks.records()) {
    std::string line = joined("\"", record->name, "\"");
    for (const PeakTable::Peak& peak : record->storms) appendPeak(line += ',', peak);
    out.writeLine(line);
  }
  ENTEX_CLOSE_UNIT(unit);
}

}  // namespace

void writeStorm(const HydrologyFile& file, const StormOutputs& outputs, SERIES_STORE& store) {
  const SERIES_OPTIONS& options = file.options;
  TimeAxis axis = findTimeAxis(store.series, store.timeStep);
  if (!store.series.empty()) addZeros(store.series, axis, options.zeroAtStart, options.zeroAtEnd);
  std::vector<RowRange> ranges;
  if (options.output != OutputFormat::ts2)
    for (Series& one : store.series)
      ranges.push_back(placeOnRows(one, axis, file.model.timeTolerance));
  const Table table = {file, store.series, ranges, axis};
  writeTable(outputs.total, table, &Series::values);
  if (!outputs.local.empty()) writeTable(outputs.local, table, &Series::localValues);
}

void writePeaks(const HydrologyFile& file, const PeakTable& peaks) {
  std::string header = "\"ID\",\"Q Peak\"";
  if (file.options.multiEvent()) {
    header = file.options.output == OutputFormat::csv ? "Time (hr)   " : "Time (min)  ";
    for (const std::string& event : file.eventNames) header += ',' + columnName(event);
  }
  writePeakFile(file, peaks, "_peak_Q", header, [](std::string& line, const auto& peak) {
    appendFixed(line, static_cast<double>(peak.value), 16, 3);
  });
}

void writePeakSources(const HydrologyFile& file, const PeakTable& peaks) {
  writePeakFile(file, peaks, "_peak_F", "\"ID\",\"File\"",
                [](std::string& line, const auto& peak) { line += joined("\"", peak.file, "\""); });
}

}  // namespace vortan::stormseries
