#include "common/text/free_format.h"

#include <algorithm>
#include <cmath>

#include "common/text/characters.h"
#include "common/text/numbers.h"

namespace vortan {
namespace {

constexpr bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

// A number too large for its type is an error, not infinity, unless infinity is what stands there.
template <typename Number>
const char* parse(const char* begin, const char* end, Number& value) {
  const char* stop = parseNumber(begin, end, value);
  if (!std::isinf(value)) [[likely]]
    return stop;
  return isDigit(stop[-1]) || stop[-1] == '.' ? begin : stop;
}

}  // namespace

bool FreeFormatReader::isValueEnd(std::size_t at, bool slashSeparates) const {
  if (at == text_.size()) return true;
  const char c = text_[at];
  return isBlank(c) || c == ',' || (slashSeparates && c == '/');
}

bool FreeFormatReader::readRepeats() {
  if (position_ == repeated_) return false;  // "2*3*x" is "3*x" twice
  std::size_t at = position_;
  std::int64_t count = 0;
  for (; at < text_.size() && isDigit(text_[at]) && at - position_ < 18; ++at)
    count = count * 10 + (text_[at] - '0');
  if (count == 0 || at == text_.size() || text_[at] != '*') return false;
  repeats_ = count;
  repeated_ = at + 1;
  return true;
}

FreeValue FreeFormatReader::findValue(bool fileName) {
  if (ended_) return FreeValue::empty;
  if (repeats_ > 0) return nextRepeated();
  for (;; ++position_) {
    while (position_ < text_.size() && isBlank(text_[position_])) ++position_;
    if (position_ == text_.size()) return FreeValue::end;
    if (text_[position_] != ',') break;
    if (afterComma_) {
      ++position_;
      return FreeValue::empty;
    }
    afterComma_ = true;
  }
  afterComma_ = false;
  if (text_[position_] != '/' || fileName) return FreeValue::read;
  ended_ = true;
  return FreeValue::empty;
}

FreeValue FreeFormatReader::nextRepeated() {
  --repeats_;
  position_ = repeated_;
  return isValueEnd(position_, true) ? FreeValue::empty : FreeValue::read;
}

template <typename Number>
bool FreeFormatReader::readNumber(Number& value) {
  const char* const text = text_.data();
  Number number{};
  const char* const stop = parse(text + position_, text + text_.size(), number);
  const auto end = static_cast<std::size_t>(stop - text);
  if (end == position_ || !isValueEnd(end, true)) return false;
  position_ = end;
  value = number;
  return true;
}

template <typename Number>
FreeValue FreeFormatReader::nextNumber(Number& value) {
  FreeValue found = findValue(false);
  if (found != FreeValue::read || readNumber(value)) return found;
  // What looks like no number may be one with a repeat count.
  if (!readRepeats()) return FreeValue::error;
  found = nextRepeated();
  return found != FreeValue::read || readNumber(value) ? found : FreeValue::error;
}

template <typename Number>
bool FreeFormatReader::nextNumbers(std::span<Number> values) {
  const char* const end = text_.data() + text_.size();
  for (Number& value : values) {
    // Rows hold little but plain numbers and blanks.
    const char* at = text_.data() + position_;
    while (at != end && *at == ' ') ++at;
    Number number{};
    const char* const stop = parse(at, end, number);
    if (stop != at && (stop == end || *stop == ' ') && repeats_ == 0 && !ended_) {
      position_ = static_cast<std::size_t>(stop - text_.data());
      afterComma_ = false;
      value = number;
      continue;
    }
    const FreeValue result = next(value);
    if (result != FreeValue::read && result != FreeValue::empty) return false;
  }
  return true;
}

FreeValue FreeFormatReader::nextText(bool fileName, std::string& value) {
  FreeValue found = findValue(fileName);
  if (found == FreeValue::read && !fileName && readRepeats()) found = nextRepeated();
  if (found != FreeValue::read) return found;
  const char quote = text_[position_];
  if (!isQuote(quote)) {
    const std::size_t begin = position_;
    while (!isValueEnd(position_, !fileName)) ++position_;
    value.assign(text_.substr(begin, position_ - begin));
    return FreeValue::read;
  }
  std::string text;
  for (;;) {
    const std::size_t begin = position_ + 1;
    const std::size_t end = text_.find(quote, begin);
    if (end == std::string_view::npos) return FreeValue::error;
    text += text_.substr(begin, end - begin);
    position_ = end + 1;
    if (position_ == text_.size() || text_[position_] != quote) break;
    text += quote;
  }
  value = std::move(text);
  return FreeValue::read;
}

FreeValue FreeFormatReader::next(int& value) { return nextNumber(value); }
FreeValue FreeFormatReader::next(std::int64_t& value) { return nextNumber(value); }
FreeValue FreeFormatReader::next(float& value) { return nextNumber(value); }
FreeValue FreeFormatReader::next(double& value) { return nextNumber(value); }
bool FreeFormatReader::nextAll(std::span<int> values) { return nextNumbers(values); }
bool FreeFormatReader::nextAll(std::span<float> values) { return nextNumbers(values); }
bool FreeFormatReader::nextAll(std::span<double> values) { return nextNumbers(values); }
FreeValue FreeFormatReader::next(std::string& value) { return nextText(false, value); }
std::string_view FreeFormatReader::nextWord() {
  const std::size_t begin = position_;
  while (!isValueEnd(position_, true)) ++position_;
  return text_.substr(begin, position_ - begin);
}
FreeValue FreeFormatReader::nextFileName(std::string& value) { return nextText(true, value); }

std::string withDecimalPoints(std::string_view line, std::int64_t values) {
  const auto holds = [line](char c) { return line.find(c) != line.npos; };
  if (!holds(',') || (values > 1 && !holds(' ') && !holds('\t'))) return "";
  const auto isBlankAt = [line](std::size_t i) { return i >= line.size() || isBlank(line[i]); };
  std::int64_t words = 0;
  bool isInner = false;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (isBlankAt(i)) continue;
    const bool begins = isBlankAt(i - 1);
    words += begins ? 1 : 0;
    isInner |= line[i] == ',' && !begins && !isBlankAt(i + 1);
  }
  if (!isInner || words < values) return "";
  std::string withPoints(line);
  std::ranges::replace(withPoints, ',', '.');
  return withPoints;
}

}  // namespace vortan
