// URBS .q files: a header with the number of locations and of values, a line of names, perhaps one
// that labels them "Calc" or "Recd", then a row for each time.
#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>

#include "common/files/run.h"
#include "common/text/calendar.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"
#include "tools/stormseries/row_table.h"

namespace vortan::stormseries {
namespace {

constexpr std::size_t timeWidth = 19;  // of the columns before the first label
constexpr std::size_t dateWidth = 25;  // the same with -date
constexpr std::size_t nameWidth = 9;

int countOccurrences(std::string_view text, std::string_view pattern) {
  int count = 0;
  for (std::size_t at = text.find(pattern); at != text.npos;
       at = text.find(pattern, at + pattern.size()))
    ++count;
  return count;
}

// The number after "Locations =" or "Locations="; -1 when neither is there.
int readCount(std::string_view line, std::string_view keyword) {
  std::size_t begin = 0;
  for (const std::string_view sign : {" =", "="}) {
    const std::string key = joined(keyword, sign);
    const std::size_t at = line.find(key);
    if (at != line.npos) begin = std::max(begin, at + key.size());
  }
  int count = -1;
  if (begin == 0 || strReadInt(line.substr(begin), count)) return count;
  failRun("ERROR - Reading number of locations and/or values from URBS .q file.");
}

struct Counts {
  int locations;
  int values;
};

Counts readCounts(HydrologyFile& file) {
  constexpr std::string_view key = "DATA PARAMETERS :";
  std::string_view line;
  if (!file.lines.find(line, [&](std::string_view text) {
        return strEqualNoCase(text.substr(0, key.size()), key);
      }))
    failRun(joined("ERROR - Could not find \"", key, "\" line"));
  const Counts counts = {readCount(line, "Locations"), readCount(line, "Values")};
  if (counts.locations <= 0 || counts.values <= 0)
    failRun("ERROR - Could not read number of locations and/or values from URBS .q file.");
  printLine("\nNumber of Hydrographs: ", strFromInt(counts.locations));
  printLine("Number of Values:      ", strFromInt(counts.values));
  checkLimit(static_cast<std::size_t>(counts.locations), file.model.seriesLimit);
  return counts;
}

std::vector<std::string> cutNames(std::string_view line, int count) {
  std::vector<std::string> names;
  for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i)
    names.emplace_back(strTrim(columns(line, 1 + i * nameWidth, nameWidth)));
  return names;
}

std::vector<std::string> wordsOf(std::string_view line) {
  std::vector<std::string> words;
  for (std::size_t at = 0; (at = line.find_first_not_of(" \t", at)) != line.npos;) {
    const std::size_t end = std::min(line.find_first_of(" \t", at), line.size());
    words.emplace_back(line.substr(at, end - at));
    at = end;
  }
  return words;
}

// Texts without blanks may stand at either end of their columns.
std::vector<std::string> readTexts(std::string_view line, int count) {
  std::vector<std::string> words = wordsOf(line);
  const bool fit =
      std::ranges::all_of(words, [](const std::string& word) { return word.size() <= nameWidth; });
  return fit && std::cmp_equal(words.size(), count) ? words : cutNames(line, count);
}

// Marks recorded flows: all, or those of places that have several columns.
void addLabels(std::vector<std::string>& names, const std::vector<std::string>& labels, bool all) {
  std::map<std::string, int> columnsOf;
  for (const std::string& name : names) ++columnsOf[strKeyNoCase(name)];
  for (std::size_t i = 0; i < names.size(); ++i)
    if (!labels[i].empty() && !strEqualNoCase(labels[i].substr(0, 4), "Calc") &&
        (all || columnsOf[strKeyNoCase(names[i])] > 1))
      names[i] += " - " + labels[i];
}

// The lines above the rows.
struct Titles {
  Titles(std::string_view namesLine, std::string_view labelsLine)
      : names(namesLine),
        labels(labelsLine),
        calculated(countOccurrences(strUpper(labels), "CALC")),
        recorded(countOccurrences(strUpper(labels), "RECD")) {}

  std::string names;
  std::string labels;
  int calculated;  // labels
  int recorded;

  int labelCount() const { return calculated + recorded; }
};

Titles readTitles(InputLines& lines, int locations, bool dates) {
  std::string_view line;
  if (!lines.find(line,
                  [](std::string_view text) { return strContainsNoCase(text, "------------"); }))
    failRun("ERROR - Could not find \"---------------\" line above hydrograph locations");
  const std::string names(lines.require());
  const std::string labels(lines.require());
  // What stands above the times is no label. Some files lack these columns.
  const std::size_t first = (dates ? dateWidth : timeWidth) + 1;
  const Titles behindTimes(columns(names, first), columns(labels, first));
  const Titles whole(dates ? behindTimes.names : strTrim(names), strTrim(labels));
  if (whole.labelCount() == 0) lines.stepBack();  // it may be the first row
  const int count = behindTimes.labelCount();
  return count > 0 && (count == whole.labelCount() || count == locations) ? behindTimes : whole;
}

std::vector<std::string> nameColumns(const Titles& titles, int locations, int count) {
  if (titles.labelCount() == 0 || titles.labelCount() == locations) {
    std::vector<std::string> names = readTexts(titles.names, count);
    if (titles.calculated > 0 && titles.recorded > 0)
      addLabels(names, readTexts(titles.labels, count), false);
    return names;
  }
  printLine("\nWARNING - Number of timeseries not equal to not find \"Locations\", trying again.");
  printLine("\nnCalc hydrographs = ", strFromInt(titles.calculated));
  printLine("\nnRecd hydrographs = ", strFromInt(titles.recorded));
  std::vector<std::string> names = cutNames(titles.names, count);
  addLabels(names, cutNames(titles.labels, count), true);
  return names;
}

// Between the titles and the rows stand other lines.
bool isRow(std::string_view line, bool dates) {
  if (strIsBlank(line) || strContainsNoCase(line, "--")) return false;
  if (!dates) return strLooksNumeric(line);
  return strLooksNumeric(columns(line, dateWidth)) && !strContainsNoCase(line, "Catchment") &&
         !strContainsNoCase(line, "Dav") && !strContainsNoCase(line, "Urbanised");
}

// How many hydrographs the next row holds. Where something else than numbers follows, at least
// those that are expected.
int countColumns(HydrologyFile& file, int expected) {
  const bool dates = file.options.dateTimes;
  std::string_view line;
  if (!file.lines.find(line, [&](std::string_view text) { return isRow(text, dates); }))
    failRun("ERROR - Failed to find any hydrograph data in URBS .q file");
  const int numbers = strCountNumbers(dates ? columns(line, dateWidth + 1) : line);
  file.lines.stepBack();
  const int count = std::abs(numbers) - !dates;
  return numbers > 0 ? count : std::max(count, expected);
}

// Hours since 1900 of a date like "Thu Jan 01 1998 12:30".
double readUrbsDate(std::string_view text) {
  DateRecord date;
  const struct {
    std::size_t column, width;
    int& value;
  } fields[] = {{12, 4, date.year}, {9, 2, date.day}, {17, 2, date.hour}, {20, 2, date.minute}};
  for (const auto& field : fields) {
    const std::string_view digits = columns(text, field.column, field.width);
    if (!strIsBlank(digits) && readField(digits, field.value)) continue;
    failRun(joined("ERROR - Reading argument value: ", text));
  }
  if (date.year < 1900)
    failRun(
        joined("ERROR - Date outside expected range, earlier than 1900. Contact ", supportAddress));
  constexpr std::string_view months = "JanFebMarAprMayJunJulAugSepOctNovDec";
  const std::string_view month = columns(text, 5, 3);
  for (date.month = 1; date.month <= 12; ++date.month) {
    if (strEqualNoCase(month, months.substr(3 * static_cast<std::size_t>(date.month - 1), 3)))
      return hoursSince1900(date);
  }
  failRun(joined("ERROR - Unable to extract month from URBS date:", text));
}

// The date in the first columns of a row, in minutes after the first row's.
double readRowDate(std::string_view line, int row, double& firstHours) {
  const std::string_view date = strTrim(line.substr(0, dateWidth));
  const double hours = readUrbsDate(date);
  if (row == 1) firstHours = hours;
  printLine("j = ", strFromInt(row), " datestr = ", date);
  return (hours - firstHours) * 60;
}

}  // namespace

void readUrbs(HydrologyFile& file, SERIES_STORE& store) {
  const Counts counts = readCounts(file);
  const bool dates = file.options.dateTimes;
  const Titles titles = readTitles(file.lines, counts.locations, dates);
  const int expected = titles.labelCount() > 0 ? titles.labelCount() : counts.locations;
  const int count = countColumns(file, expected);
  checkLimit(static_cast<std::size_t>(count), file.model.seriesLimit);
  const std::vector<std::string> names = nameColumns(titles, counts.locations, count);
  printLine("\nReading URBS hydrographs...");
  printLine("\nRnVal = ", strFromInt(counts.values));

  RowTable table(file.lines, dates ? 0 : 1, names.size());
  Times times;
  double firstHours = 0;
  int rows = 0;
  for (std::string_view line; file.lines.next(line) && !strIsBlank(line); ++rows) {
    if (rows >= counts.values && !isRow(line, dates)) break;
    if (dates && line.size() <= dateWidth) {
      file.lines.failUnlessCutOff();
      break;
    }
    if (dates) times.push_back(readRowDate(line, rows + 1, firstHours));
    table.addRow(dates ? columns(line, dateWidth + 1) : line);
  }
  if (!table.finish()) --rows;
  if (dates) {
    times.resize(static_cast<std::size_t>(rows));
  } else {
    times = table.takeNumbers(0);
    for (double& time : times) time *= 60;
  }
  table.moveTo(store.series, names, std::move(times));
  if (rows != counts.values || count != expected)
    store.shortcoming = joined("holds ", strFromInt(rows), " times and ", strFromInt(count),
                               " locations, but its header counts ", strFromInt(counts.values),
                               " and ", strFromInt(expected));
  printLine("...Finished Extracting Data");
}

}  // namespace vortan::stormseries
