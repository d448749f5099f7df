// Blocks of numbers without any times, each with or without a title line. The points are numbered
// in place of times.
#include <algorithm>
#include <numeric>
#include <span>

#include "common/files/paths.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"

namespace vortan::stormseries {
namespace {

// Makes a series of each block as the lines come in.
class BlockReader {
 public:
  BlockReader(std::string_view fileName, std::vector<Series>& series)
      : fileName_(fileName), series_(series) {}

  // Whether the values of a line with `count` numbers belong to the last series.
  bool takes(std::string_view line, int count) {
    if (inBlock_ && count > 0) return true;
    // Of the lines between two blocks, the one that ended the last block comes first.
    const bool isFirst = inBlock_ || atStart_;
    if (isFirst) title_.clear();
    atStart_ = false;
    inBlock_ = count > 0 && strLooksNumeric(line);
    // The title is the first line with any text. Numbers are one only when they come first.
    if (title_.empty() && (isFirst || !inBlock_)) title_ = strTrim(line.substr(0, 100));
    if (inBlock_) {
      printLine("Extracting row data for ", title_);
      series_.push_back({title_.empty() ? pathBaseName(fileName_) : title_, nullptr, {}, {}});
    }
    return inBlock_;
  }

 private:
  std::string_view fileName_;
  std::vector<Series>& series_;
  std::string title_;
  bool atStart_ = true;
  bool inBlock_ = false;
};

struct Numbers {
  int count = 0;
  bool readable = false;
  std::vector<float> values;
};

// `numbers` is kept from batch to batch for its memory alone.
void readBatch(LineBatch& batch, std::vector<Numbers>& numbers, BlockReader& blocks,
               std::vector<Series>& series) {
  numbers.resize(std::max(numbers.size(), batch.size()));
  batch.readAll([&](std::size_t i, std::string_view line) {
    Numbers& found = numbers[i];
    found.count = strCountNumbers(line);
    found.values.resize(static_cast<std::size_t>(std::max(found.count, 0)));
    found.readable = readRow(line, {}, found.values);
    return true;
  });
  for (std::size_t i = 0; i < batch.size(); ++i) {
    if (!blocks.takes(batch.text(i), numbers[i].count)) continue;
    if (!numbers[i].readable) InputLines::fail(batch.number(i));
    std::vector<float>& values = series.back().values;
    values.insert(values.end(), numbers[i].values.begin(), numbers[i].values.end());
  }
  batch.clear();
}

}  // namespace

void readRows(HydrologyFile& file, SERIES_STORE& store) {
  BlockReader blocks(file.name, store.series);
  LineBatch batch(file.lines);
  std::vector<Numbers> numbers;
  std::string_view line;
  while (file.lines.next(line)) {
    batch.add(line);
    if (batch.isFull()) readBatch(batch, numbers, blocks, store.series);
  }
  readBatch(batch, numbers, blocks, store.series);

  std::shared_ptr<Times> points;  // most blocks are of one length
  for (Series& one : store.series) {
    if (!points || points->size() != one.values.size()) {
      points = std::make_shared<Times>(one.values.size());
      std::iota(points->begin(), points->end(), 1.0);
    }
    one.times = points;
  }
}

}  // namespace vortan::stormseries
