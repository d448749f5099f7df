/*
 * Splits rows of numbers into columns, and keeps the highest value of each name and storm with the
 * base name of its file. startFile sets the name and storm count that raise uses.
 */
#include "tools/stormseries/series.h"

#include <algorithm>

#include "common/text/text.h"

namespace vortan::stormseries {

void TableColumns::reserve(std::size_t rows) {
  for (std::vector<float>& column : columns_) column.reserve(rows);
}

void TableColumns::addRows(std::span<const float> rows) {
  const std::size_t width = columns_.size();
  if (width == 0) return;
  // A few rows at a time, which stay in the processor's cache while the columns are filled.
  constexpr std::size_t few = 32;
  // With 3 columns a pass takes 96 numbers, or what is left; column 1 gets numbers 1, 4, 7 and so
  // on.
  for (; !rows.empty(); rows = rows.subspan(std::min(few * width, rows.size())))
    for (std::size_t column = 0; column < width; ++column)
      for (std::size_t i = column; i < std::min(few * width, rows.size()); i += width)
        columns_[column].push_back(rows[i]);
}

void PeakTable::clear() {
  all_.clear();
  listed_.clear();
}

void PeakTable::startFile(std::string_view baseName, std::size_t storms) {
  listed_.clear();
  baseName_ = baseName;
  storms_ = storms;
  ++fileNumber_;
}

void PeakTable::raise(std::string_view name, std::size_t storm, float value) {
  // Quotes, tabs and letter case don't separate names.
  Record& record = all_[strUpper(strTrim(strRemoveTabs(strRemoveQuotes(name))))];
  if (record.file != fileNumber_) {
    record.name = strTrim(name);
    record.storms.resize(storms_);
    record.file = fileNumber_;
    listed_.push_back(&record);
  }
  Peak& peak = record.storms[storm];
  // Of equal peaks the earlier file's stays.
  if (value > peak.value) peak = {value, baseName_};
}

}  // namespace vortan::stormseries
