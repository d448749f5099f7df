// A table in a text file: rows of numbers that don't belong to a series, such as the time, followed
// by one value for each series.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/stormseries/input_lines.h"
#include "tools/stormseries/series.h"

namespace vortan::stormseries {

class RowTable {
 public:
  // The values of each row follow `before` other numbers.
  RowTable(const InputLines& lines, std::size_t before, std::size_t series);

  void addRow(std::string_view text);  // all or part of the last line read
  // After the last row. False when the file ends within it: then it is left out.
  bool finish();

  // Number `i` of those before the values, from all rows.
  std::vector<double> takeNumbers(std::size_t i) { return std::move(numbers_[i]); }
  void moveTo(std::vector<Series>& series, const std::vector<std::string>& names, Times times);

 private:
  void resize(std::size_t rows);

  std::vector<std::vector<double>> numbers_;  // before the values
  std::vector<std::vector<float>> values_;    // of each series
  std::size_t rows_ = 0;
  std::size_t room_ = 0;  // rows
  NumberLines<std::size_t> lines_;
};

}  // namespace vortan::stormseries
