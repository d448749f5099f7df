// The lines of an input file, counted for messages, and the numbers in them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "common/files/file_unit.h"
#include "common/text/free_format.h"

namespace vortan::stormseries {

class InputLines {
 public:
  explicit InputLines(FileUnit* file = nullptr) : file_(file) {}

  // False at the end of the file. The text stays valid until the next call.
  bool next(std::string_view& line);
  std::string_view require();  // ends the run where next() gives false
  void skip(std::int64_t lines);
  void stepBack();  // the next line is the last one once more
  void rewind();

  std::int64_t number() const { return number_; }  // of the last line read, from 1
  [[noreturn]] void fail() const;                  // the last line can't be read

 private:
  FileUnit* file_;
  std::int64_t number_ = 0;
};

// Up to `count` columns from column `first` on, counted from 1; less where the line ends before.
std::string_view columns(std::string_view line, std::size_t first,
                         std::size_t count = std::string_view::npos);

// A number anywhere in its field; a blank field is 0. False when something else stands there.
bool readField(std::string_view field, int& value);
bool readField(std::string_view field, float& value);
bool readField(std::string_view field, double& value);

// The next numbers of a row in free format; an empty value is 0. False when one is missing or
// unreadable.
bool readNumber(FreeFormatReader& reader, double& value);
bool readNumbers(FreeFormatReader& reader, std::span<float> values);

}  // namespace vortan::stormseries
