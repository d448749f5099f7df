// The attribute record of a GIS object as one line: values with commas between them, texts in
// double quotes, a double quote inside a text doubled. Nothing between two commas is "no value".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/gis/value.h"

namespace vortan {

void appendQuoted(std::string& line, std::string_view text);

// The line of a table: every text in quotes, numbers as wide as they want to be.
std::string recordLine(const GisRecord& record);

// Where the value that begins at `begin` ends: at its delimiter, or with the line. Quotes inside an
// unquoted text are ordinary characters.
std::size_t recordValueEnd(std::string_view line, std::size_t begin, char delimiter = ',');

std::size_t recordValueCount(std::string_view line);

// Splits lines into their values. Keep one for a whole layer: its memory is reused.
class RecordSplitter {
 public:
  struct Value {
    std::string_view text;  // without quotes and outer blanks
    bool quoted;            // an empty text in quotes is a value, without them it is none
  };

  // Always gives `count` values; those that the line doesn't hold are empty. A line whose values
  // are separated by blanks, or that uses repeat counts, is read in the free format. The values
  // stay valid as long as the line, until the next call.
  const std::vector<Value>& split(std::string_view line, std::size_t count);

 private:
  Value unquoted(std::string_view text);
  void splitFreely(std::string_view line, std::size_t count);

  std::vector<Value> values_;
  std::vector<std::string> freeValues_;
  std::string unescaped_;  // the texts that held doubled quotes
};

}  // namespace vortan
