#include "tools/stormseries/writers.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/stormseries/field_block.h"
#include "tools/stormseries/time_axis.h"

namespace vortan::stormseries {
namespace {

// A name in a header without quotes: a comma would begin another column.
std::string columnName(std::string_view name) {
  std::string column(strTrim(name));
  std::ranges::replace(column, ',', ' ');
  return column;
}

std::string quoted(std::string_view name) { return joined("\"", strDoubleQuotes(name), "\""); }

struct Table {
  const HydrologyFile& file;
  const std::vector<Series>& series;
  const std::vector<RowRange>& ranges;  // of each series
  const TimeAxis& axis;

  bool hasTimes() const { return file.options.inputModel != InputModel::rows; }
  double hours(double time) const { return hasTimes() ? time / 60 : time; }
};

using Flow = std::vector<float> Series::*;

// Threads make pieces of the text, which are written in their order. fill(block, first, end) puts
// the rows from the first one on into the block.
template <typename Fill>
void writeRows(FileUnit& out, std::int64_t rows, std::size_t fields, const Fill& fill) {
  if (rows == 0) return;
  // A block stays in the processor's cache, but has rows enough to use what it fetched of a series.
  const auto rowSize = static_cast<std::int64_t>(fields * (FieldBlock::width + 1));
  const std::int64_t blockRows = 64 * 1024 / rowSize + 16;
  const std::int64_t pieceRows = (1024 * 1024 / rowSize / blockRows + 1) * blockRows;
  const std::int64_t pieces = (rows + pieceRows - 1) / pieceRows;
  std::atomic<std::int64_t> next = 0;
  Turns turns;
  inThreads(std::min<std::int64_t>(pieces, threadCount()), [&] {
    FieldBlock block(fields);
    std::string text;
    for (std::int64_t piece = next++; piece < pieces; piece = next++) {
      const std::int64_t pieceEnd = std::min(rows, (piece + 1) * pieceRows);
      text.clear();
      for (std::int64_t first = piece * pieceRows; first < pieceEnd; first += blockRows) {
        const std::int64_t end = std::min(pieceEnd, first + blockRows);
        block.start(static_cast<std::size_t>(end - first));
        fill(block, first, end);
        text += block.finish();
      }
      turns.wait(piece);
      out.write(text);
      turns.pass();
    }
  });
}

// A column of times, then one for each series from `begin` to `end`.
template <typename TimeText>
void writeRows(FileUnit& out, const Table& table, Flow flow, std::size_t begin, std::size_t end,
               const TimeText& putTime) {
  writeRows(out, table.axis.rows, 1 + end - begin,
            [&](FieldBlock& block, std::int64_t firstRow, std::int64_t endRow) {
              for (std::int64_t row = firstRow; row < endRow; ++row)
                putTime(block, static_cast<std::size_t>(row - firstRow), table.axis.time(row));
              for (std::size_t i = begin; i < end; ++i) {
                const RowRange range = table.ranges[i];
                const float* const values = (table.series[i].*flow).data();
                const std::int64_t last = std::min(endRow - 1, range.last);
                for (std::int64_t row = std::max(firstRow, range.first); row <= last; ++row)
                  block.put(static_cast<std::size_t>(row - firstRow), 1 + i - begin,
                            values[row - range.first]);
              }
            });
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
  writeRows(out, table, flow, 0, table.series.size(),
            [](FieldBlock& block, std::size_t row, double time) { block.put(row, 0, time, 2); });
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
    writeRows(out, table, flow, begin, end, [&](FieldBlock& block, std::size_t row, double time) {
      block.put(row, 0, table.hours(time), 4);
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
    names += joined(names.empty() ? "" : ",", quoted("Time_" + one.name), ",", quoted(one.name));
    rows = std::max(rows, one.values.size());
  }
  out.writeLine(names);
  writeRows(out, static_cast<std::int64_t>(rows), 2 * table.series.size(),
            [&](FieldBlock& block, std::int64_t first, std::int64_t end) {
              std::size_t field = 0;
              for (const Series& one : table.series) {
                const std::int64_t last = std::min(end, std::ssize(one.values));
                for (auto point = static_cast<std::size_t>(first); std::cmp_less(point, last);
                     ++point) {
                  const std::size_t row = point - static_cast<std::size_t>(first);
                  block.put(row, field, table.hours((*one.times)[point]), 4);
                  block.put(row, field + 1, one.values[point]);
                }
                field += 2;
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
    std::string line = quoted(record->name);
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
                [](std::string& line, const auto& peak) { line += quoted(peak.file); });
}

}  // namespace vortan::stormseries
