// Records as lines of .mid and .csv files: values with commas between them, texts in double quotes,
// a double quote inside a text doubled. Nothing between two commas is no value.
#pragma once

#include <cstddef>
#include <deque>
#include <string>
#include <string_view>

#include "common/gis/value.h"

namespace vortan {

void appendQuoted(std::string& line, std::string_view text);
// The text as it is, or in quotes where a comma, a quote or a line end in it would break its line.
std::string asField(std::string_view text);

// The line of a table: every text in quotes, numbers as wide as they want to be.
std::string recordLine(const GisRecord& record);

// Texts of a record that don't stand in its file as they are wanted. They stay in their place until
// clear(), which keeps the memory.
class KeptTexts {
 public:
  void clear() { used_ = 0; }
  std::string& add(std::string_view text);
  GisRecord add(const GisRecord& record);  // with its texts
  // The text itself when it is UTF-8 already; any other is taken for the Windows code page.
  std::string_view asUtf8(std::string_view text);

 private:
  std::deque<std::string> texts_;
  std::size_t used_ = 0;
};

// Takes lines apart. Keep one for a whole layer: its memory is reused.
class RecordSplitter {
 public:
  // Adds `count` values, or as many as there are when it is 0. Where the line lacks the delimiter,
  // a comma separates; where it has neither, it is read in the free format. The values are valid as
  // long as the line, until the next call.
  void split(std::string_view line, char delimiter, std::size_t count, GisRecord& record);

 private:
  std::size_t splitAt(std::string_view line, char delimiter, std::size_t count, GisRecord& record);
  GisValue valueOf(std::string_view text);
  void splitFreely(std::string_view line, std::size_t count, GisRecord& record);

  KeptTexts kept_;
};

}  // namespace vortan
