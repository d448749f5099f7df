#include "common/text/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <span>

#include "common/text/characters.h"
#include "common/text/free_format.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr int usualWidth = 20;  // characters that a number takes without need for a shorter form

template <typename Real>
std::string shortest(Real value) {
  char text[64];
  if (std::isnan(value)) return "nan";
  const Real magnitude = std::abs(value);
  const bool plain = magnitude == 0 || (magnitude >= Real(1e-4) && magnitude < Real(1e16));
  const auto format = plain ? std::chars_format::fixed : std::chars_format::scientific;
  return std::string(text, std::to_chars(text, std::end(text), value, format).ptr);
}

template <typename Real>
std::string fixedText(Real value, int decimals) {
  char text[350];
  char* end = writeDecimals(text, static_cast<double>(value), decimals);
  if (decimals <= 0 && std::isfinite(value)) *end++ = '.';
  return end - text > usualWidth ? shortest(value) : std::string(text, end);
}

struct DecimalsRow {
  double below;  // magnitude
  int decimals;
};

// No decimals for a magnitude behind the table's end.
template <typename Real>
std::string textByMagnitude(Real value, std::span<const DecimalsRow> rows) {
  int decimals = 0;
  for (const DecimalsRow& row : rows) {
    if (!(std::abs(value) < static_cast<Real>(row.below))) continue;
    decimals = row.decimals;
    break;
  }
  std::string text = fixedText(value, decimals);
  if (text.find('.') != std::string::npos && text.find('e') == std::string::npos)
    text.resize(text.find_last_not_of('0') + 1);
  return text;
}

template <typename Value>
bool readOne(std::string_view text, Value& value) {
  Value found{};
  if (FreeFormatReader(text).next(found) != FreeValue::read) return false;
  value = found;
  return true;
}

template <typename Value>
bool csvField(std::string_view text, int number, Value& value) {
  value = 0;
  for (; number > 1; --number) {
    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos) return false;
    text.remove_prefix(comma + 1);
  }
  const std::optional<Value> found = wholeNumber<Value>(text.substr(0, text.find(',')));
  value = found.value_or(Value{});
  return found.has_value();
}

}  // namespace

std::string strFromInt(std::int64_t value) {
  char text[24];
  return std::string(text, std::to_chars(text, std::end(text), value).ptr);
}

std::string strFromIntPadded(std::int64_t value, int width) {
  return value < 0 ? strFromInt(value)
                   : strPadLeft(strFromInt(value), std::min(width, usualWidth), '0');
}

std::string strFromReal(float value) {
  static constexpr DecimalsRow rows[] = {{0.01, 6}, {0.1, 5}, {1, 4}, {10, 3}, {100, 2}, {1000, 1}};
  return textByMagnitude(value, rows);
}

constexpr DecimalsRow fineRows[] = {{1, 10},  {10, 9},  {100, 8}, {1e3, 7}, {1e4, 6},
                                    {1e5, 5}, {1e6, 4}, {1e7, 3}, {1e8, 2}, {1e9, 1}};
std::string strFromRealFine(float value) { return textByMagnitude(value, fineRows); }
std::string strFromDouble(double value) { return textByMagnitude(value, fineRows); }

std::string strFromRealDp(float value, int decimals) { return fixedText(value, decimals); }
std::string strFromDoubleDp(double value, int decimals) { return fixedText(value, decimals); }

// The zeros of a negative value stand before its sign: "0-1.50".
std::string strFromRealPadded(float value, int decimals, int width) {
  return strPadLeft(fixedText(value, decimals), std::min(width, usualWidth), '0');
}

int decimalsFor(double length, int usual) {
  constexpr double least = 0.01F, shown = 1e-3;
  constexpr int most = 15;
  if (!(length > 0 && length < least)) return usual;
  return std::clamp(static_cast<int>(std::ceil(-std::log10(length * shown))), usual, most);
}

int decimalsForSteps(double average, int usual) {
  constexpr double least = 0.0499;  // coordinates are rounded
  return average < least ? decimalsFor(average / 10, usual) : usual;
}

std::string shortestText(float value) { return shortest(value); }
std::string shortestText(double value) { return shortest(value); }

bool strReadInt(std::string_view text, int& value) { return readOne(text, value); }
bool strReadInt8(std::string_view text, std::int64_t& value) { return readOne(text, value); }
bool strReadReal(std::string_view text, float& value) { return readOne(text, value); }
bool strReadDouble(std::string_view text, double& value) { return readOne(text, value); }

template <typename Number>
std::optional<Number> wholeNumber(std::string_view text) {
  text = strTrim(text);
  const char* const end = text.data() + text.size();
  Number value{};
  if (text.empty() || parseNumber(text.data(), end, value) != end || !std::isfinite(value))
    return std::nullopt;
  return value;
}
template std::optional<int> wholeNumber(std::string_view text);
template std::optional<std::int64_t> wholeNumber(std::string_view text);
template std::optional<float> wholeNumber(std::string_view text);
template std::optional<double> wholeNumber(std::string_view text);

bool strCsvFieldReal(std::string_view text, int number, float& value) {
  return csvField(text, number, value);
}
bool strCsvFieldInt(std::string_view text, int number, int& value) {
  return csvField(text, number, value);
}

bool strLooksNumeric(std::string_view text) {
  text = strTrim(text);
  return text.empty() || isDigit(text[0]) || text[0] == '-' || text[0] == '.';
}

bool strIsDigits(std::string_view text) {
  text = strTrim(text);
  return !text.empty() && std::all_of(text.begin(), text.end(), isDigit);
}

bool is_number_text(std::string_view text) {
  text = strTrim(text);
  const auto points = std::ranges::count(text, '.');
  return points <= 1 && std::ssize(text) > points &&
         std::ranges::all_of(text, [](char c) { return c == '.' || isDigit(c); });
}

int strCountNumbers(std::string_view line) {
  int count = 0;
  bool insideNumber = false;
  bool afterComma = false;
  for (const char c : strTrimRight(line)) {
    if (isDigit(c) || std::string_view("+-.Ee").find(c) != std::string_view::npos) {
      if (insideNumber) continue;
      ++count;
      insideNumber = true;
      afterComma = false;
    } else if (c == ' ' || c == '\t') {
      insideNumber = false;
    } else if (c == ',') {
      if (afterComma && !insideNumber) ++count;  // nothing between two commas is a value too
      afterComma = true;
      insideNumber = false;
    } else {
      return c == '!' || c == '#' ? count : -count;
    }
  }
  return count;
}

}  // namespace vortan
