#include "tools/stormseries/input_lines.h"

#include <charconv>
#include <string>

#include "common/gis/exits.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stormseries {

bool InputLines::next(std::string_view& line) {
  if (!file_->readLine(line)) return false;
  ++number_;
  return true;
}

std::string_view InputLines::require() {
  std::string_view line;
  if (!next(line)) fail();
  return line;
}

void InputLines::skip(std::int64_t lines) {
  std::string_view line;
  while (lines > 0 && next(line)) --lines;
}

void InputLines::stepBack() {
  file_->stepBack();
  --number_;
}

void InputLines::rewind() {
  file_->rewind();
  number_ = 0;
}

void InputLines::fail() const {
  std::string message = "ERROR - Reading input file at line";
  appendFixed(message, number_, 12);
  printLine(message);
  gisExits();
}

std::string_view columns(std::string_view line, std::size_t first, std::size_t count) {
  return first > line.size() ? std::string_view() : line.substr(first - 1, count);
}

namespace {

template <typename Number>
bool readWhole(std::string_view field, Number& value) {
  field = strTrim(field);
  value = 0;
  if (field.empty()) return true;
  const char* end = field.data() + field.size();
  if constexpr (std::is_integral_v<Number>)
    return std::from_chars(field.data() + (field[0] == '+'), end, value).ptr == end;
  else
    return parseNumber(field.data(), end, value) == end;
}

}  // namespace

bool readField(std::string_view field, int& value) { return readWhole(field, value); }
bool readField(std::string_view field, float& value) { return readWhole(field, value); }
bool readField(std::string_view field, double& value) { return readWhole(field, value); }

namespace {

template <typename Number>
bool readNext(FreeFormatReader& reader, Number& value) {
  value = 0;
  const FreeValue result = reader.next(value);
  return result == FreeValue::read || result == FreeValue::empty;
}

}  // namespace

bool readNumber(FreeFormatReader& reader, double& value) { return readNext(reader, value); }

bool readNumbers(FreeFormatReader& reader, std::span<float> values) {
  for (float& value : values)
    if (!readNext(reader, value)) return false;
  return true;
}

}  // namespace vortan::stormseries
