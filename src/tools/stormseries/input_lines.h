// The lines of an input file, counted for messages, and the numbers in them.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"

namespace vortan::stormseries {

class InputLines {
 public:
  explicit InputLines(FileUnit* file = nullptr) : file_(file) {}

  // False at the end of the file. The text stays valid until the next call.
  bool next(std::string_view& line);
  std::string_view require();             // ends the run where next() gives false
  bool nextText(std::string_view& line);  // passes blank lines
  // Reads on to the first line that passes the test.
  template <typename Test>
  bool find(std::string_view& line, const Test& test) {
    while (next(line))
      if (test(line)) return true;
    return false;
  }
  void skip(std::int64_t lines);
  bool atEnd() { return file_->atEnd(); }  // no line follows; the last one is no longer valid
  void stepBack();                         // the next line is the last one once more
  void rewind();

  std::int64_t size() const { return file_->size(); }  // bytes
  std::int64_t number() const { return number_; }      // of the last line read, from 1
  [[noreturn]] void fail() const { fail(number_); }    // the last line can't be read
  [[noreturn]] static void fail(std::int64_t number);

 private:
  FileUnit* file_;
  std::int64_t number_ = 0;
};

// Lines that are kept until there are enough of them to be read by several threads.
class LineBatch {
 public:
  explicit LineBatch(const InputLines& lines) : lines_(lines) {}

  void add(std::string_view text);  // all or part of the last line read
  bool isFull() const { return text_.size() >= 4 * 1024 * 1024; }
  std::size_t size() const { return entries_.size(); }

  std::string_view text(std::size_t i) const {
    return std::string_view(text_).substr(entries_[i].begin, entries_[i].size);
  }
  std::int64_t number(std::size_t i) const { return entries_[i].number; }

  // Calls read(i, text) for each line, counted from 0. The run ends at the first line for which it
  // gives false.
  void readAll(const std::function<bool(std::size_t, std::string_view)>& read) const;
  void clear();

 private:
  struct Entry {
    std::size_t begin;
    std::size_t size;
    std::int64_t number;
  };

  const InputLines& lines_;
  std::string text_;
  std::vector<Entry> entries_;
};

// Up to `count` columns from column `first` on, counted from 1; less where the line ends before.
std::string_view columns(std::string_view line, std::size_t first,
                         std::size_t count = std::string_view::npos);

// A number anywhere in its field; a blank field is 0. False when something else stands there.
bool readField(std::string_view field, int& value);
bool readField(std::string_view field, float& value);
bool readField(std::string_view field, double& value);

// Reads the numbers of a row in free format, an empty one as 0: first those of `before`, then the
// values. False when one is missing or unreadable.
bool readRow(std::string_view text, std::span<double> before, std::span<float> values);

}  // namespace vortan::stormseries
