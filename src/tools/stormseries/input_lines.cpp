#include "tools/stormseries/input_lines.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "common/files/run.h"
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

bool InputLines::nextText(std::string_view& line) {
  return find(line, [](std::string_view text) { return !strIsBlank(text); });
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

void InputLines::fail(std::int64_t number) {
  std::string message = "ERROR - Reading input file at line";
  appendFixed(message, number, 12);
  failRun(message);
}

std::string_view columns(std::string_view line, std::size_t first, std::size_t count) {
  return first > line.size() ? std::string_view() : line.substr(first - 1, count);
}

std::vector<std::string> wordsOf(std::string_view line) {
  std::vector<std::string> words;
  FreeFormatReader reader(line);
  for (std::string word; reader.next(word) == FreeValue::read;) words.push_back(word);
  return words;
}

namespace {

// The character after the number that begins at `at`, or `at` when there is none.
const char* parse(const char* at, const char* end, int& value) {
  const auto result = std::from_chars(at + (*at == '+'), end, value);
  return result.ec == std::errc() ? result.ptr : at;
}
template <typename Real>
const char* parse(const char* at, const char* end, Real& value) {
  return parseNumber(at, end, value);
}

template <typename Number>
bool readWhole(std::string_view field, Number& value) {
  const char* at = field.data();
  const char* const end = at + field.size();
  while (at != end && *at == ' ') ++at;
  value = 0;
  if (at == end) return true;
  const char* const begin = at;
  at = parse(at, end, value);
  return at != begin && std::isfinite(value) &&
         std::all_of(at, end, [](char c) { return c == ' '; });
}

}  // namespace

bool readField(std::string_view field, int& value) { return readWhole(field, value); }
bool readField(std::string_view field, float& value) { return readWhole(field, value); }
bool readField(std::string_view field, double& value) { return readWhole(field, value); }

}  // namespace vortan::stormseries
