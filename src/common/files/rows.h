// Text files of millions of rows, read and written by several threads.
//
//   writeRows(out, points.size(),
//             [&](std::string& row, std::size_t i) { appendFixed(row, points[i].x, 16, 4); });
//   if (readRows(in, points.size(), [&](std::size_t i, std::string_view row) {
//         return readFree(row, points[i].x, points[i].y);
//       }) < points.size()) ...
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"

namespace vortan {

// Appends row `i` to the text, without a line end.
using AppendRow = std::function<void(std::string& text, std::size_t i)>;
void writeRows(FileUnit& out, std::size_t count, const AppendRow& append);

// Reads row `i`; false when it holds something else. Rows are read in any order.
using ReadRow = std::function<bool(std::size_t i, std::string_view row)>;
// Reads the next lines of a file. The result is how many were good before the first that was bad or
// missing.
std::size_t readRows(FileUnit& in, std::size_t count, const ReadRow& read);

// The same for a table whose end shows in its lines only. Rows are read within add() and finish();
// between them the places that they are read into may grow.
class RowReader {
 public:
  explicit RowReader(ReadRow read) : read_(std::move(read)) {}

  void add(std::string_view row);
  std::size_t finish();                                  // rows before the first bad one
  const std::string& badRow() const { return badRow_; }  // the first one, once finished

 private:
  void readBatch();

  ReadRow read_;
  std::string text_;               // of the rows that wait
  std::vector<std::size_t> ends_;  // of each in the text
  std::size_t done_ = 0;           // rows read before
  std::size_t good_ = static_cast<std::size_t>(-1);
  std::string badRow_;
};

}  // namespace vortan
