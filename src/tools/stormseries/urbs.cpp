// URBS .q files: a header with the number of locations and of values, a line of names, perhaps one
// that labels them "Calc" or "Recd", then a row for each time.
#include <algorithm>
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

constexpr std::size_t dateWidth = 25;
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

std::vector<std::string> cutNames(std::string_view line, std::size_t firstColumn, int count) {
  std::vector<std::string> names;
  for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i)
    names.emplace_back(strTrim(columns(line, firstColumn + i * nameWidth, nameWidth)));
  return names;
}

// Texts without blanks may stand at either end of their columns.
std::vector<std::string> readTexts(std::string_view line, int count) {
  std::vector<std::string> words = wordsOf(line);
  return std::cmp_equal(words.size(), count) ? words : cutNames(line, 1, count);
}

// Tells recorded flows from calculated ones of the same place.
void addLabels(std::vector<std::string>& names, const std::vector<std::string>& labels) {
  for (std::size_t i = 0; i < names.size(); ++i)
    if (!strEqualNoCase(labels[i].substr(0, 4), "Calc")) names[i] += " - " + labels[i];
}

std::vector<std::string> readNames(HydrologyFile& file, int count) {
  std::string_view line;
  if (!file.lines.find(
          line, [](std::string_view text) { return strContainsNoCase(text, "------------"); }))
    failRun("ERROR - Could not find \"---------------\" line above hydrograph locations");
  const bool dates = file.options.dateTimes;
  const std::string nameLine(file.lines.require());
  std::vector<std::string> names =
      readTexts(dates ? columns(nameLine, dateWidth + 1) : strTrim(nameLine), count);
  const std::string_view labelLine = file.lines.require();
  const int calculated = countOccurrences(strUpper(labelLine), "CALC");
  const int recorded = countOccurrences(strUpper(labelLine), "RECD");
  if (calculated + recorded == 0) {
    file.lines.stepBack();  // it may be the first row
    return names;
  }
  if (calculated + recorded == count) {
    if (calculated > 0 && recorded > 0) addLabels(names, readTexts(strTrim(labelLine), count));
    return names;
  }

  printLine("\nWARNING - Number of timeseries not equal to not find \"Locations\", trying again.");
  printLine("\nnCalc hydrographs = ", strFromInt(calculated));
  printLine("\nnRecd hydrographs = ", strFromInt(recorded));
  const std::size_t first = (dates ? dateWidth : 19) + 1;
  names = cutNames(nameLine, first, calculated + recorded);
  addLabels(names, cutNames(labelLine, first, calculated + recorded));
  return names;
}

// Passes what stands between the names and the first row.
void findFirstRow(HydrologyFile& file) {
  const bool dates = file.options.dateTimes;
  std::string_view line;
  if (!file.lines.find(line, [&](std::string_view text) {
        if (strIsBlank(text) || strContainsNoCase(text, "--")) return false;
        if (!dates) return strLooksNumeric(text);
        return strLooksNumeric(columns(text, dateWidth)) && !strContainsNoCase(text, "Catchment") &&
               !strContainsNoCase(text, "Dav") && !strContainsNoCase(text, "Urbanised");
      }))
    failRun("ERROR - Failed to find any hydrograph data in URBS .q file");
  file.lines.stepBack();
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
  const std::vector<std::string> names = readNames(file, counts.locations);
  findFirstRow(file);
  printLine("\nReading URBS hydrographs...");
  printLine("\nRnVal = ", strFromInt(counts.values));

  const bool dates = file.options.dateTimes;
  RowTable table(file.lines, dates ? 0 : 1, names.size());
  Times times;
  double firstHours = 0;
  for (int j = 1; j <= counts.values; ++j) {
    std::string_view line;
    if (!file.lines.next(line)) {
      table.finish();
      file.lines.fail();
    }
    if (dates) times.push_back(readRowDate(line, j, firstHours));
    table.addRow(dates ? columns(line, dateWidth + 1) : line);
  }
  table.finish();
  if (!dates) {
    times = table.takeNumbers(0);
    for (double& time : times) time *= 60;
  }
  table.moveTo(store.series, names, std::move(times));
  printLine("...Finished Extracting Data");
}

}  // namespace vortan::stormseries
