#include "tools/stormseries/input_lines.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cmath>
#include <mutex>

#include "common/files/run.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"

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
  printLine(message);
  failRun();
}

void LineBatch::add(std::string_view text) {
  entries_.push_back({text_.size(), text.size(), lines_.number()});
  text_ += text;
}

void LineBatch::readAll(const std::function<bool(std::size_t, std::string_view)>& read) const {
  const std::size_t count = entries_.size();
  const std::size_t threads =
      std::min(text_.size() / (64 * 1024) + 1, static_cast<std::size_t>(threadCount()));
  const std::size_t share = count / (8 * threads) + 1;
  std::atomic<std::size_t> next = 0;
  std::mutex mutex;
  std::size_t unreadable = count;
  inThreads(static_cast<std::int64_t>(threads), [&] {
    for (std::size_t first = next.fetch_add(share); first < count; first = next.fetch_add(share)) {
      for (std::size_t i = first; i < std::min(first + share, count); ++i) {
        if (read(i, text(i))) continue;
        const std::scoped_lock lock(mutex);
        unreadable = std::min(unreadable, i);
        break;
      }
    }
  });
  if (unreadable < count) InputLines::fail(number(unreadable));
}

void LineBatch::clear() {
  text_.clear();
  entries_.clear();
}

std::string_view columns(std::string_view line, std::size_t first, std::size_t count) {
  return first > line.size() ? std::string_view() : line.substr(first - 1, count);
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
  return at != begin && std::all_of(at, end, [](char c) { return c == ' '; });
}

}  // namespace

bool readField(std::string_view field, int& value) { return readWhole(field, value); }
bool readField(std::string_view field, float& value) { return readWhole(field, value); }
bool readField(std::string_view field, double& value) { return readWhole(field, value); }

namespace {

// Rows hold little but numbers and blanks. Moves on behind the next number; false when something
// else stands there.
template <typename Number>
bool readPlain(const char*& at, const char* end, std::span<Number> values) {
  for (Number& value : values) {
    while (at != end && *at == ' ') ++at;
    const char* const stop = parseNumber(at, end, value);
    if (stop == at || (stop != end && *stop != ' ') || !std::isfinite(value)) return false;
    at = stop;
  }
  return true;
}

template <typename Number>
bool readFree(FreeFormatReader& reader, std::span<Number> values) {
  for (Number& value : values) {
    value = 0;
    const FreeValue result = reader.next(value);
    if (result != FreeValue::read && result != FreeValue::empty) return false;
  }
  return true;
}

}  // namespace

bool readRow(std::string_view text, std::span<double> before, std::span<float> values) {
  const char* at = text.data();
  const char* const end = at + text.size();
  if (readPlain(at, end, before) && readPlain(at, end, values)) return true;
  FreeFormatReader reader(text);
  return readFree(reader, before) && readFree(reader, values);
}

}  // namespace vortan::stormseries
