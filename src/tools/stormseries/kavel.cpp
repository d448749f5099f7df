// KAVEL fixed-field files: records of a header line, a block of times in hours and a block of
// values, both in 10-column fields, 8 to a line.
#include <algorithm>

#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"

namespace vortan::stormseries {
namespace {

// Columns 1-2 the type, 3-5 flags, 6-10 the name, 11-15 the number of values. A record with
// the flag R is passed over.
bool isHeader(std::string_view line) {
  const std::string type = strUpper(columns(line, 1, 2));
  const std::string_view types[] = {"QT", "HT", "HQ", "QH", "RF"};
  return std::ranges::find(types, type) != std::end(types) &&
         !strContainsNoCase(columns(line, 3, 3), "R");
}

std::string seriesName(std::string_view header) {
  const std::string_view name = strTrim(columns(header, 6, 5));
  int number = 0;
  const bool isNumber = name.empty() || (strIsDigits(name) && strReadInt(name, number));
  return joined(strUpper(columns(header, 1, 2)), isNumber ? strFromIntPadded(number, 5) : name);
}

template <typename Number>
std::vector<Number> readBlock(InputLines& lines, int count) {
  std::vector<Number> block;
  block.reserve(static_cast<std::size_t>(count));
  std::string_view line;
  for (int i = 0; i < count; ++i) {
    if (i % 8 == 0) line = lines.require();
    Number value;
    if (!readField(columns(line, 1 + 10 * static_cast<std::size_t>(i % 8), 10), value))
      lines.fail();
    block.push_back(value);
  }
  return block;
}

}  // namespace

void readKavel(HydrologyFile& file, SERIES_STORE& store) {
  std::string_view line;
  while (file.lines.next(line)) {
    if (!isHeader(line)) continue;
    Series series;
    series.name = seriesName(line);
    int count = 0;
    const bool isCounted = readField(columns(line, 11, 5), count);
    if (file.lines.atEnd()) {
      printLine("WARNING - The file ends at the header of ", series.name, ", which has no values.");
      break;
    }
    if (!isCounted) file.lines.fail();
    printLine("Extracting KAVEL data for ", series.name, " [", strFromInt(count), " values]");
    if (count <= 0) continue;
    Times times = readBlock<double>(file.lines, count);
    for (double& time : times) time *= 60;
    // The records of a file mostly have the same times.
    const bool known = !store.series.empty() && *store.series.back().times == times;
    series.times = known ? store.series.back().times : std::make_shared<Times>(std::move(times));
    series.values = readBlock<float>(file.lines, count);
    store.series.push_back(std::move(series));
    printLine("...Finished Extracting Data");
  }
}

}  // namespace vortan::stormseries
