// KAVEL fixed-field files: records of a header line, a block of times in hours and a block of
// values, both in 10-column fields, 8 to a line.
#include <algorithm>
#include <utility>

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

// Shorter than it should be where the file ends within it.
template <typename Number>
std::vector<Number> readBlock(InputLines& lines, int count) {
  constexpr std::size_t width = 10;  // columns of a field
  std::vector<Number> block;
  std::size_t present = 0;
  std::string_view line;
  for (int i = 0; i < count; ++i) {
    if (i % 8 == 0 && !lines.next(line)) break;
    const std::string_view field =
        columns(line, 1 + width * static_cast<std::size_t>(i % 8), width);
    if (!readField(field, block.emplace_back())) lines.fail();
    if (field.size() == width || !strIsBlank(field)) present = block.size();
  }
  // What a line leaves out at its end is 0, but what the file leaves out is missing.
  if (present < block.size() && lines.atEnd()) block.resize(present);
  return block;
}

}  // namespace

void readKavel(HydrologyFile& file, SERIES_STORE& store) {
  InputLines& lines = file.lines;
  std::string_view line;
  while (lines.next(line)) {
    if (!isHeader(line)) continue;
    Series series;
    series.name = seriesName(line);
    int count = 0;
    if (!readField(columns(line, 11, 5), count)) lines.fail();
    printLine("Extracting KAVEL data for ", series.name, " [", strFromInt(count), " values]");
    if (count <= 0 && lines.next(line)) {
      // Without a count its points would be lost.
      const bool hasValues = !strIsBlank(line) && strLooksNumeric(line);
      lines.stepBack();
      if (hasValues) lines.fail();
      continue;
    }
    Times times = readBlock<double>(lines, count);
    series.values = readBlock<float>(lines, count);
    if (count <= 0 || std::cmp_less(series.values.size(), count))
      store.shortcoming = joined("ends within ", series.name);
    if (series.values.empty()) break;
    times.resize(series.values.size());
    for (double& time : times) time *= 60;
    // The records of a file mostly have the same times.
    const bool known = !store.series.empty() && *store.series.back().times == times;
    series.times = known ? store.series.back().times : std::make_shared<Times>(std::move(times));
    store.series.push_back(std::move(series));
    printLine("...Finished Extracting Data");
  }
}

}  // namespace vortan::stormseries
