// Blocks of numbers without any times, each with or without a title line. The points are numbered
// in place of times.
#include <cmath>
#include <memory>
#include <numeric>

#include "common/files/paths.h"
#include "common/messages/messages.h"
#include "common/text/free_format.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"

namespace vortan::stormseries {
namespace {

struct Line {
  enum class Kind { text, numbers, unreadable };
  Kind kind = Kind::text;
  std::vector<float> values;
  std::string title;  // what the line would be as a title
};

// A title may begin with a number, but not with two: then a value is unreadable.
Line::Kind readValues(std::string_view text, std::vector<float>& values) {
  values.clear();
  const std::string_view list = text.substr(0, text.find_first_of("!#"));
  const std::size_t most = list.size() + 1'000'000;  // "3*1.5" is three values
  FreeFormatReader reader(list);
  bool isFinite = true;
  for (float value = 0; values.size() <= most; value = 0) {
    const FreeValue result = reader.next(value);
    if (result == FreeValue::end && values.empty()) return Line::Kind::text;
    if (result == FreeValue::end) return isFinite ? Line::Kind::numbers : Line::Kind::unreadable;
    if (result == FreeValue::error) break;
    // "/" ends the list.
    if (result == FreeValue::empty && list.substr(reader.position()).starts_with('/'))
      return values.size() < 2 ? Line::Kind::text : Line::Kind::numbers;
    isFinite &= std::isfinite(value);
    values.push_back(value);
  }
  return values.size() < 2 ? Line::Kind::text : Line::Kind::unreadable;
}

// Makes a series of each block as the lines come in.
class BlockReader {
 public:
  BlockReader(std::string_view fileName, std::vector<Series>& series)
      : fileName_(fileName), series_(series) {}

  void add(const Line& line) {
    const bool isData = line.kind == Line::Kind::numbers;
    if (followsSingleValue_ && !isData && !line.title.empty())
      msgWrite(1, joined("WARNING - A title follows a value without a blank line between: ",
                         line.title));
    followsSingleValue_ = isData && line.values.size() == 1;
    if (!inBlock_ || !isData) findTitle(line, isData);
    if (isData && !inBlock_) {
      printLine("Extracting row data for ", title_);
      series_.push_back({title_.empty() ? pathBaseName(fileName_) : title_, nullptr, {}, {}});
    }
    inBlock_ = isData;
    if (isData)
      series_.back().values.insert(series_.back().values.end(), line.values.begin(),
                                   line.values.end());
  }

 private:
  // The title is the first line with any text between two blocks; numbers are one only when they
  // come first.
  void findTitle(const Line& line, bool isData) {
    const bool isFirst = inBlock_ || atStart_;
    atStart_ = false;
    if (isFirst) title_.clear();
    if (title_.empty() && (isFirst || !isData)) title_ = line.title;
  }

  std::string_view fileName_;
  std::vector<Series>& series_;
  std::string title_;
  bool atStart_ = true;
  bool inBlock_ = false;
  bool followsSingleValue_ = false;  // then a damaged value looks like a title
};

// Numbers the points of each series.
void setTimes(std::vector<Series>& series) {
  std::shared_ptr<Times> points;  // most blocks are of one length
  for (Series& one : series) {
    if (!points || points->size() != one.values.size()) {
      points = std::make_shared<Times>(one.values.size());
      std::iota(points->begin(), points->end(), 1.0);
    }
    one.times = points;
  }
}

}  // namespace

void readRows(HydrologyFile& file, SERIES_STORE& store) {
  BlockReader blocks(file.name, store.series);
  std::vector<Line> batch(20'000);
  const auto read = [&](std::size_t i, std::string_view text) {
    batch[i].kind = readValues(text, batch[i].values);
    batch[i].title = strTrim(text.substr(0, 100));
    return batch[i].kind != Line::Kind::unreadable;
  };
  bool more = true;
  while (more) {
    const std::int64_t before = file.lines.number();
    RowReader rows(read);
    std::string_view text;
    std::size_t count = 0;
    for (; count < batch.size() && (more = file.lines.next(text)); ++count) rows.add(text);
    const std::size_t good = rows.finish();
    if (good < count) file.lines.fail(before + static_cast<std::int64_t>(good) + 1);
    for (std::size_t i = 0; i < count; ++i) blocks.add(batch[i]);
  }
  setTimes(store.series);
  store.timeStep = 1;
}

}  // namespace vortan::stormseries
