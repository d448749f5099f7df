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
  RowTable(const InputLines& lines, std::size_t before, std::size_t series)
      : batch_(lines), before_(before), seriesCount_(series), columns_(series) {}

  void reserve(std::size_t rows) { columns_.reserve(rows); }
  void addRow(std::string_view text);  // all or part of the last line read
  void finish();                       // after the last row

  // Number `i` of those before the values, from all rows.
  std::vector<double> numbersBefore(std::size_t i) const;
  void moveTo(std::vector<Series>& series, const std::vector<std::string>& names, Times times);

 private:
  LineBatch batch_;
  std::size_t before_;
  std::size_t seriesCount_;
  std::vector<double> numbersBefore_;  // row by row
  std::vector<float> values_;          // of the batch
  TableColumns columns_;
};

}  // namespace vortan::stormseries
