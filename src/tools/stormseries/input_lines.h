// The lines of an input file, counted for messages, and the numbers in them.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/files/file_unit.h"
#include "common/files/rows.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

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
  bool atEnd() const { return file_->atEnd(); }  // no line follows; the last one is no longer valid
  void stepBack();                               // the next line is the last one once more
  void rewind();

  std::int64_t size() const { return file_->size(); }  // bytes
  std::int64_t number() const { return number_; }      // of the last line read, from 1
  [[noreturn]] void fail() const { fail(number_); }    // the last line can't be read
  [[noreturn]] static void fail(std::int64_t number);
  // The same, but where the file ends it was cut off within that line.
  void failUnlessCutOff() const {
    if (!atEnd()) fail();
  }

 private:
  FileUnit* file_;
  std::int64_t number_ = 0;
};

// Lines of numbers, each with a place for what it holds. Several threads read them within add() and
// finish(), which end the run at the first line that can't be read, unless the file ends there.
template <typename Place>
class NumberLines {
 public:
  using Read = std::function<bool(std::string_view text, const Place& place)>;

  NumberLines(const InputLines& lines, Read read)
      : lines_(lines),
        read_(std::move(read)),
        reader_([this](std::size_t i, std::string_view text) {
          return read_(text, entries_[i].place);
        }) {}
  NumberLines(const NumberLines&) = delete;
  NumberLines& operator=(const NumberLines&) = delete;

  // All or part of the last line read.
  void add(std::string_view text, Place place) {
    entries_.push_back({lines_.number(), place});
    reader_.add(text);
  }
  // False when the last line can't be read: the file was cut off within it.
  bool finish() {
    const std::size_t good = reader_.finish();
    if (good == entries_.size()) return true;
    const std::int64_t line = entries_[good].line;
    if (line != lines_.number() || !lines_.atEnd()) InputLines::fail(line);
    return false;
  }

 private:
  struct Entry {
    std::int64_t line;  // number in the file
    Place place;
  };

  const InputLines& lines_;
  Read read_;
  std::vector<Entry> entries_;
  RowReader reader_;
};

// Up to `count` columns from column `first` on, counted from 1; less where the line ends before.
std::string_view columns(std::string_view line, std::size_t first,
                         std::size_t count = std::string_view::npos);

// A finite number anywhere in its field; a blank field is 0. False when something else stands
// there.
template <typename Number>
bool readField(std::string_view field, Number& value) {
  const std::optional<Number> number = wholeNumber<Number>(field);
  value = number.value_or(Number{});
  return number || strIsBlank(field);
}

// What readFree does, for numbers alone. False also when one is infinite or NaN.
template <typename... Numbers>
bool readNumbers(std::string_view text, Numbers&&... numbers) {
  const auto isFinite = [](const auto& number) {
    if constexpr (requires { std::isfinite(number); })
      return std::isfinite(number);
    else
      return std::ranges::all_of(number, [](auto one) { return std::isfinite(one); });
  };
  return readFree(text, numbers...) && (isFinite(numbers) && ...);
}

}  // namespace vortan::stormseries
