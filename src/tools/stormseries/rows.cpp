// Blocks of numbers without any times, each with or without a title line. The points are numbered
// in place of times.
#include <numeric>
#include <span>

#include "common/files/paths.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"

namespace vortan::stormseries {
namespace {

// Finds the first line of the next block. Its title is the first line that isn't blank; numbers
// are one only in a line that follows the block before, or begins the file, directly.
bool findBlock(InputLines& lines, std::string& title) {
  title.clear();
  std::string_view line;
  for (bool first = true; lines.next(line); first = false) {
    const bool isData = !strIsBlank(line) && strLooksNumeric(line) && strCountNumbers(line) > 0;
    if (title.empty() && (first || !isData)) title = strTrim(line.substr(0, 100));
    if (isData) {
      lines.stepBack();
      return true;
    }
  }
  return false;
}

// The values up to a line without numbers, which is left to be read again.
std::vector<float> readBlock(InputLines& lines) {
  std::vector<float> values;
  std::string_view line;
  while (lines.next(line)) {
    const int count = strCountNumbers(line);
    if (count <= 0) {
      lines.stepBack();
      break;
    }
    const std::size_t size = values.size();
    values.resize(size + static_cast<std::size_t>(count));
    FreeFormatReader reader(line);
    if (!readNumbers(reader, std::span(values).subspan(size))) lines.fail();
  }
  return values;
}

}  // namespace

void readRows(HydrologyFile& file, SERIES_STORE& store) {
  std::string title;
  while (findBlock(file.lines, title)) {
    printLine("Extracting row data for ", title);
    Series series;
    series.name = title.empty() ? pathBaseName(file.name) : title;
    series.values = readBlock(file.lines);
    Times points(series.values.size());
    std::iota(points.begin(), points.end(), 1.0);
    series.times = std::make_shared<Times>(std::move(points));
    store.series.push_back(std::move(series));
  }
}

}  // namespace vortan::stormseries
