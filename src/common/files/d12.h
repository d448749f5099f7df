// Text files of 12d Model (.12da, .4da): lines of a keyword and its value, and blocks in braces.
// What stands in quotes is a text: braces and "//" mean nothing there, and \" is a quote within it.
// Some programs write "" for that.
//
//   D12Reader reader(file);
//   while (reader.next())
//     if (reader.opens("points")) reader.forRows([&](std::string_view row) { ... });
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"

namespace vortan {

class D12Reader {
 public:
  explicit D12Reader(FileUnit& file) : file_(file) {}

  bool next();  // to the next line that says something; false at the end
  // The rows of a block that the line has opened, and that holds nothing else.
  void forRows(const std::function<void(std::string_view row)>& work);

  std::string_view line;                 // "string super {", without comments and blanks around it
  std::string_view keyword() const;      // "string"
  std::string_view value() const;        // "super"
  bool is(std::string_view word) const;  // the keyword, in any letter case
  bool opens(std::string_view word) const { return opensBlock && is(word); }
  bool opensBlock = false;
  int depth = 0;  // of the blocks in which the line stands; at the end, of those that lack a brace

 private:
  void findBlocks();

  FileUnit& file_;
  int opened_ = 0;         // blocks that the line opens, less those that it closes
  std::size_t brace_ = 0;  // the first one that opens a block
};

// As readFree; numbers may be hexadecimal, and `null` stands for the word "null".
bool d12ReadNumbers(std::string_view row, double null, std::span<double> values);

// The heights of what has none, beside the word "null".
class D12NullHeights {
 public:
  // The value of a line "null" in the file's header. False when it is no number.
  bool read(std::string_view value);
  bool hold(double height) const;
  double usual() const { return heights_.front(); }

 private:
  std::vector<double> heights_ = {-99999, -999};  // without such a line
};

// The first text of a value, without its quotes. One without quotes ends at a blank or comma.
std::string d12Text(std::string_view value);
void d12AppendText(std::string& line, std::string_view text);  // in quotes

}  // namespace vortan
