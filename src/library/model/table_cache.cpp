/*
 * Converts .csv and .ts1 tables to binary copies that load without parsing, and tells whether an
 * existing copy can stand in for its table. Both converters read the entire table into columns,
 * check it, and only then open the copy and write it front to back. The check recomputes the file
 * size from the copy's head, so the writers' layout and that formula must change together. Gaps in
 * the data are held as a marker value, which keeps all columns equally long.
 */
#include "library/model/table_cache.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <span>
#include <utility>
#include <vector>

#include "common/control/control_lines.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/files/run.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "library/files/retry.h"

namespace vortan {
namespace {

// Stands for a missing number in memory and in the copy; an input value of exactly -99999 is
// therefore counted as missing too.
constexpr float noValue = -99999.0f;
// Names take this many bytes in the copy, whatever their length, so that its size follows from the
// head.
constexpr int nameLength = 1000;

using Head = std::array<std::int32_t, 20>;
// Stored in the head and compared when a copy is checked; with other numbers, existing copies
// would be refused.
enum Source : std::int32_t { fromCsv = 1, fromTs1 = 2 };

// The kind is recorded in the head and doesn't alter the layout: values are 4-byte floats for
// both.
std::int32_t kindOf(std::string_view extension, std::string_view routine) {
  if (extension == ".xf4") return 4;
  if (extension == ".xf8") return 8;
  shouldNotBeHere(joined(routine, "[xf_r8]"));
}

// ---- Whether there is one

// A real number, as a damaged head may hold anything.
double sizeAsIn(const Head& head) {
  const double rows = head[2], columns = head[3];
  const bool hasTimes = head[4] == fromTs1;
  // The head takes 160 bytes: 20 integers and 20 floats. Each column adds its count, name and
  // values, and from .ts1 also a start and an end index; the times come once. Two columns of 10
  // rows make 160 + 2 * 1044 = 2248 bytes from .csv and 160 + 2 * 1052 + 40 = 2304 from .ts1.
  return 160 + columns * ((hasTimes ? 12 : 4) + nameLength + 4 * rows) + (hasTimes ? 4 * rows : 0);
}

bool isWhole(const std::string& cache, std::int32_t kind, Source source) {
  FileUnit file;
  Head head;
  if (!file.open(cache, FileUnit::Access::read) || !file.readAt(0, &head, sizeof head))
    return false;
  // Rows and columns must be positive before the size counts for anything. A copy still being
  // written is shorter than its head promises and fails on the size.
  return head[0] == 1 && head[1] == kind && head[2] > 0 && head[3] > 0 && head[4] == source &&
         static_cast<double>(file.size()) == sizeAsIn(head);
}

// ---- Reading tables

// The fields of a line with commas. They are valid until the next one.
class TableLine {
 public:
  const GisRecord& split(std::string_view line) {
    splitter_.split(line, ',', 0, fields_);
    return fields_;
  }

 private:
  RecordSplitter splitter_;
  GisRecord fields_;
};

struct Column {
  std::string name;
  std::vector<float> values;

  std::int32_t count() const {
    // Exact comparison works because gaps are stored as this very constant.
    return static_cast<std::int32_t>(values.size() - std::ranges::count(values, noValue));
  }
};

// A .ts1 table passes 1 as first, because its first title belongs to the times.
std::vector<Column> columnsNamed(const GisRecord& names, std::size_t first = 0) {
  std::vector<Column> columns;
  for (std::size_t i = first; i < names.size(); ++i)
    columns.push_back({std::string(strTrim(names[i].text())), {}});
  return columns;
}

// The rows from the first with a number to the last before one without. `line` counts those before.
void readCsvRows(FileUnit& in, std::int64_t line, std::vector<Column>& columns) {
  std::vector<float> row(columns.size());
  TableLine table;
  for (std::string_view text; in.readLine(text);) {
    ++line;
    const GisRecord& fields = table.split(text);
    bool hasValue = false;
    for (std::size_t i = 0; i < row.size(); ++i) {
      const auto value = wholeNumber<float>(fields[i].text());
      // In a row "5,x" the second column gets the marker. One number is enough to keep a row, and
      // each column then grows by one, so they stay the same length.
      row[i] = value.value_or(noValue);
      hasValue |= value.has_value();
    }
    if (hasValue) {
      // The row is buffered until it is known to hold a number; otherwise nothing of it may reach
      // the columns.
      for (std::size_t i = 0; i < row.size(); ++i) columns[i].values.push_back(row[i]);
    } else if (columns.front().values.empty()) {
      announce(joined("CHECK 0161 - Skipping line number ", strFromInt(line),
                      " at start of file which contains no valid data\nLine : ", text));
    } else {
      announce(joined("CHECK 0162 - No valid data on line number ", strFromInt(line),
                      " assuming end of .csv file\nFinal Line : ", text));
      return;
    }
  }
}

void report(std::span<const Column> columns) {
  announce(joined("Found ", strFromInt(std::ssize(columns.front().values)), " rows of data"));
  for (std::size_t i = 0; i < columns.size(); ++i) {
    const std::string number = strFromInt(static_cast<std::int64_t>(i) + 1);
    const std::int32_t count = columns[i].count();
    announce(joined("Column ", number, ": with name \"", columns[i].name, "\" has ",
                    strFromInt(count), " rows of data"));
    if (count == 0) announce("WARNING 0163 - No valid data for column number: " + number);
  }
}

// How many hours the unit has in which a column of times says that it counts.
float hoursIn(std::string_view title) {
  // The first unit found in the title wins, in this order. With "Time (min)" a time of 90 becomes
  // 1.5 hours.
  constexpr std::pair<std::string_view, float> units[] = {
      {"sec", 1 / 3600.0f}, {"min", 1 / 60.0f}, {"hour", 1.0f}, {"hr", 1.0f}, {"day", 24.0f}};
  for (const auto& [name, hours] : units)
    if (strContainsNoCase(title, name)) return hours;
  announce("CHECK 0173 - Unable to determine ts1 time units, assumining minutes.");
  return 1 / 60.0f;
}

class Ts1Reader {
 public:
  explicit Ts1Reader(const std::string& name) : name_(name), in_(name) {}

  // The fields of the next line that is no comment; one blank one at the end.
  const GisRecord& next() {
    for (std::string_view text; in_->readLine(text);) {
      // Kept as a copy because the error messages quote it after the reader's view has moved on.
      line_ = text;
      if (!ctlPreprocessLine(line_, false)) return fields_.split(line_);
    }
    line_.clear();
    return fields_.split(line_);
  }
  // The numbers behind the keyword.
  std::vector<std::int32_t> indices(std::string_view keyword, std::string_view error) {
    const GisRecord& fields = next();
    // "Start_Index,1,4" gives {1, 4}. A wrong keyword, an empty list or anything that is no
    // integer fails the run, so callers get at least one number.
    std::vector<std::int32_t> numbers(fields.size() - 1);
    bool isGood = strEqualNoCase(fields[0].text(), keyword) && !numbers.empty();
    for (std::size_t i = 0; isGood && i < numbers.size(); ++i)
      isGood = strReadInt(fields[i + 1].text(), numbers[i]);
    if (!isGood)
      failRun(joined(error, " - Expecting ", keyword, " when reading ts1 file: \"", line_, "\""));
    return numbers;
  }
  void readRow(std::int32_t number, std::vector<float>& times, std::vector<Column>& columns) {
    const GisRecord& fields = next();
    const auto time = wholeNumber<float>(fields[0].text());
    // The time comes before the values, so 3 columns need at least 4 fields; further ones are
    // ignored.
    bool isGood = fields.size() > columns.size() && time;
    times.push_back(time.value_or(0));
    for (std::size_t i = 0; isGood && i < columns.size(); ++i) {
      const auto value = wholeNumber<float>(fields[i + 1].text());
      // An empty field is a gap and gets the marker, whereas text that is no number fails the run.
      isGood = fields[i + 1].isNone() || value;
      columns[i].values.push_back(value.value_or(noValue));
    }
    if (!isGood)
      failRun(joined("ERROR 0122 - Reading .ts1 data on row number ", strFromInt(number),
                     " in file \"", name_, "\". Line: ", line_));
  }
  void close() { in_.close(); }

 private:
  std::string name_, line_;
  TableLine fields_;
  InputText in_;
};

// ---- Writing copies

class CacheWriter {
 public:
  explicit CacheWriter(const std::string& cache) {
    announce("Writing xf data...");
    file_ = OpenFile("BO", cache);
  }

  void writeHead(std::int32_t kind, std::span<const Column> columns, Source source) {
    // The row count is taken from the first column, so all columns must be equally long and there
    // must be at least one. Unused places of the head hold -1.
    Head head{1, kind, static_cast<std::int32_t>(columns.front().values.size()),
              static_cast<std::int32_t>(columns.size()), source};
    std::fill(head.begin() + 5, head.end(), -1);
    write(std::span<const std::int32_t>(head));
    write(std::span<const float>(std::vector(head.size(), -1.0f)));
  }
  template <typename Number>
  void write(std::span<const Number> numbers) {
    // The numbers go out as they lie in memory, with no separators; a reader finds its way by the
    // counts in the head.
    file_->write({reinterpret_cast<const char*>(numbers.data()), numbers.size_bytes()});
  }
  void writeCounts(std::span<const Column> columns) {
    for (const Column& column : columns) write(std::span<const std::int32_t>({column.count()}));
  }
  void writeNames(std::span<const Column> columns) {
    for (const Column& column : columns) {
      std::string name = column.name;
      // Pads short names with blanks and cuts longer ones.
      name.resize(nameLength, ' ');
      file_->write(name);
    }
  }
  void writeValues(std::span<const Column> columns) {
    // One column after the other, not row by row.
    for (const Column& column : columns) write(std::span<const float>(column.values));
  }
  void close() {
    file_.close();
    announce("Finished writing xf file.");
  }

 private:
  OpenFile file_;
};

}  // namespace

// On return, cache holds the copy's full name even when the answer is false, so the caller can
// write a new one there. An input that is itself an .xf file is its own copy and is accepted
// without checks.
bool xf_cache_is_current(const std::string& input, std::string& cache, std::string_view extension,
                         std::string_view suffix) {
  if (pathExtension(input).starts_with(".xf")) {
    cache = input;
    return true;
  }
  if (strIsBlank(cache)) cache = input;
  const std::int32_t kind = kindOf(extension, "xf_cache_is_current");
  // Must come before cache is renamed, as the new name ends in the copy's extension and no longer
  // shows the kind of table.
  const Source source = pathExtension(cache) == ".ts1" ? fromTs1 : fromCsv;
  cache = joined(pathFolder(cache), "xf/", pathFileName(cache), suffix, extension);
  if (findExactFile(cache).empty()) return false;
  if (!isWhole(cache, kind, source)) {
    wait_for_xf_file(cache);  // somebody may be writing it
    // Looks again after the wait, since the writer may have finished by now.
    if (!isWhole(cache, kind, source)) {
      announce("CHECK 0175 xf file appears to be incomplete, skipping: " + cache);
      return false;
    }
  }
  announce(joined("Checking if ", cache, " file is newer..."));
  std::error_code error;  // what isn't there is older than anything else
  const auto tableTime = std::filesystem::last_write_time(findInputFile(input), error);
  // Equal times don't count as newer, so the table is then converted again.
  const bool isNewer = std::filesystem::last_write_time(cache, error) > tableTime;
  announce(isNewer ? "it is" : "it isn't");
  return isNewer;
}

void csv_to_binary(const std::string& csv, std::int64_t linesBeforeNames,
                   const std::string& cache) {
  const std::int32_t kind = kindOf(pathExtension(cache), "csv_to_binary");
  announce("Converting .csv file to xf: " + csv);
  InputText in(csv);
  std::string_view line;
  std::int64_t number = 0;
  while (number <= linesBeforeNames && in->readLine(line)) ++number;
  // With linesBeforeNames = 2 the loop reads three lines and the third holds the names. If the
  // file ends sooner, number stays at 2 or less and an empty line is split instead. The names are
  // copied before the next read replaces the line.
  std::vector<Column> columns =
      columnsNamed(TableLine().split(number > linesBeforeNames ? line : ""));
  announce(joined("Found ", strFromInt(std::ssize(columns)), " columns based on header line."));

  readCsvRows(*in, number, columns);
  in.close();
  if (columns.front().values.empty()) failRun("ERROR 0164 - No valid data found in file " + csv);
  report(columns);

  // Opened only now, so a table that fails above leaves an existing copy as it was.
  CacheWriter out(cache);
  out.writeHead(kind, columns, fromCsv);
  out.writeCounts(columns);
  out.writeNames(columns);
  out.writeValues(columns);
  out.close();
}

void ts1_to_binary(const std::string& ts1, const std::string& cache) {
  const std::int32_t kind = kindOf(pathExtension(cache), "ts1_to_binary");
  announce("Converting .ts1 file to xf: " + ts1);
  Ts1Reader in(ts1);
  std::array<std::int32_t, 2> counts{};  // of series and rows
  // This record is overwritten by the next read, so both counts are taken out before the index
  // lines are read.
  const GisRecord& first = in.next();
  for (std::size_t i = 0; i < counts.size(); ++i) strReadInt(first[i].text(), counts[i]);
  const std::vector<std::int32_t> starts = in.indices("Start_Index", "ERROR 0170");
  const std::vector<std::int32_t> ends = in.indices("End_Index", "ERROR 0171");
  const GisRecord& titles = in.next();
  const float hours = hoursIn(titles[0].text());
  std::vector<Column> columns = columnsNamed(titles, 1);
  // There must be one start, one end and one title for each series that the first line announces.
  if (starts.size() != ends.size() || starts.size() != columns.size() ||
      std::cmp_not_equal(starts.size(), counts[0]))
    failRun(
        joined("ERROR 0628 Potential corruption of TS1 file. Header information is incorrect - "
               "number of inflows exceeds ",
               strFromInt(counts[0])));

  // The list can't be empty here, as indices() refuses that. The largest end index decides how
  // many rows are read; the header's count serves only for the warning.
  const std::int32_t rows = *std::ranges::max_element(ends);
  if (rows != counts[1])
    announce(joined("WARNING 0172 - Maximum number of output times in header of ", ts1,
                    " does not match maximum \"End_Index\" of ", strFromInt(rows),
                    "\nSetting maximum number of output times to ", strFromInt(rows)));
  std::vector<float> times;
  for (std::int32_t row = 1; row <= rows; ++row) in.readRow(row, times, columns);
  // Times are stored in hours, whatever unit the table uses.
  for (float& time : times) time *= hours;
  in.close();

  CacheWriter out(cache);
  // The order differs from the .csv copy: both index lists come first, the names go before the
  // counts, and the times stand ahead of the values.
  out.writeHead(kind, columns, fromTs1);
  out.write(std::span(starts));
  out.write(std::span(ends));
  out.writeNames(columns);
  out.writeCounts(columns);
  out.write(std::span<const float>(times));
  out.writeValues(columns);
  out.close();
}

}  // namespace vortan
