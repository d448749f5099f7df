#include "tools/stormseries/row_table.h"

#include <span>
#include <utility>

namespace vortan::stormseries {

void RowTable::addRow(std::string_view text) {
  batch_.add(text);
  if (batch_.isFull()) finish();
}

void RowTable::finish() {
  const std::size_t done = numbersBefore_.size();
  numbersBefore_.resize(done + batch_.size() * before_);
  values_.resize(batch_.size() * seriesCount_);
  batch_.readAll([&](std::size_t row, std::string_view text) {
    return readRow(text, std::span(numbersBefore_).subspan(done + row * before_, before_),
                   std::span(values_).subspan(row * seriesCount_, seriesCount_));
  });
  columns_.addRows(values_);
  batch_.clear();
}

std::vector<double> RowTable::numbersBefore(std::size_t i) const {
  std::vector<double> numbers;
  for (; i < numbersBefore_.size(); i += before_) numbers.push_back(numbersBefore_[i]);
  return numbers;
}

void RowTable::moveTo(std::vector<Series>& series, const std::vector<std::string>& names,
                      Times times) {
  const auto shared = std::make_shared<Times>(std::move(times));
  for (std::size_t i = 0; i < names.size(); ++i)
    series.push_back({names[i], shared, columns_.take(i), {}});
}

}  // namespace vortan::stormseries
