/*
 * Turns lines of text into columns, one for each leading number and one for each series. addRow
 * passes a line with its row number to lines_, whose callback stores the numbers in that row.
 * finish must come before takeNumbers and moveTo, which give the columns away.
 */
#include "tools/stormseries/row_table.h"

#include <memory>
#include <utility>

namespace vortan::stormseries {

RowTable::RowTable(const InputLines& lines, std::size_t before, std::size_t series)
    : numbers_(before),
      values_(series),
      lines_(lines, [this](std::string_view text, std::size_t row) {
        std::vector<double> numbers(numbers_.size());
        std::vector<float> values(values_.size());
        if (!readNumbers(text, numbers, values)) return false;
        for (std::size_t i = 0; i < numbers.size(); ++i) numbers_[i][row] = numbers[i];
        for (std::size_t i = 0; i < values.size(); ++i) values_[i][row] = values[i];
        return true;
      }) {}

void RowTable::addRow(std::string_view text) {
  // Grows ahead of the rows, since the callback writes by index; finish cuts off the surplus.
  if (rows_ == room_) resize(rows_ + 10000);
  lines_.add(text, rows_++);
}

bool RowTable::finish() {
  const bool isWhole = lines_.finish();
  // The incomplete row is the last one, so one less leaves it out.
  if (!isWhole) --rows_;
  resize(rows_);
  return isWhole;
}

void RowTable::resize(std::size_t rows) {
  room_ = rows;
  for (auto& column : numbers_) column.resize(rows);
  for (auto& column : values_) column.resize(rows);
}

void RowTable::moveTo(std::vector<Series>& series, const std::vector<std::string>& names,
                      Times times) {
  const auto shared = std::make_shared<Times>(std::move(times));
  for (std::size_t i = 0; i < names.size(); ++i)
    series.push_back({names[i], shared, std::move(values_[i]), {}});
}

}  // namespace vortan::stormseries
