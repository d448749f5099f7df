#include "common/text/numbers.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <span>

#include "common/text/free_format.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr int usualWidth = 20;  // characters that a number takes without need for a shorter form
constexpr int mostDecimals = 30;

constexpr std::uint64_t powersOfTen[] = {1u,
                                         10u,
                                         100u,
                                         1000u,
                                         10000u,
                                         100000u,
                                         1000000u,
                                         10000000u,
                                         100000000u,
                                         1000000000u,
                                         10000000000u,
                                         100000000000u,
                                         1000000000000u,
                                         10000000000000u,
                                         100000000000000u,
                                         1000000000000000u,
                                         10000000000000000u,
                                         100000000000000000u,
                                         1000000000000000000u,
                                         10000000000000000000u};

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
constexpr bool isNumberOrWord(char c) { return isDigit(c) || (lower(c) >= 'a' && lower(c) <= 'z'); }

// |value| * 10^decimals as a whole number, correctly rounded. False when that needs more than 64
// bits.
bool scaledWhole(double value, int decimals, std::uint64_t& whole) {
  if (decimals >= static_cast<int>(std::size(powersOfTen))) return false;
  const std::uint64_t bits = std::bit_cast<std::uint64_t>(value);
  const int biased = static_cast<int>(bits >> 52 & 0x7ff);
  if (biased >= 1023 + 64) return false;
  const std::uint64_t fraction = bits & ((std::uint64_t{1} << 52) - 1);
  const std::uint64_t mantissa = biased ? fraction | std::uint64_t{1} << 52 : fraction;
  const int shift = 1075 - std::max(biased, 1);  // |value| = mantissa / 2^shift
  __extension__ using Wide = unsigned __int128;
  const Wide product = static_cast<Wide>(mantissa) * powersOfTen[decimals];
  if (shift <= 0) {
    if (product >> (64 + shift)) return false;
    whole = static_cast<std::uint64_t>(product << -shift);
    return true;
  }
  if (shift > 120) {  // below half of the last digit
    whole = 0;
    return true;
  }
  const Wide quotient = product >> shift;
  const Wide rest = product - (quotient << shift);
  const Wide half = Wide{1} << (shift - 1);
  if (quotient >> 63) return false;
  whole = static_cast<std::uint64_t>(quotient);
  if (rest > half || (rest == half && (whole & 1))) ++whole;
  return true;
}

char* writeWord(char* out, std::string_view word) {
  std::memcpy(out, word.data(), word.size());
  return out + word.size();
}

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
  const std::string_view field = strTrim(text.substr(0, text.find(',')));
  FreeFormatReader reader(field);
  Value found{};
  if (reader.next(found) != FreeValue::read || reader.position() != field.size()) return false;
  value = found;
  return true;
}

void appendField(std::string& line, std::string_view text, int width) {
  const std::size_t least = static_cast<std::size_t>(std::max(width, 0));
  if (text.size() < least)
    line.append(least - text.size(), ' ');
  else if (width > 0 && !line.empty() && (isNumberOrWord(line.back()) || line.back() == '.'))
    line += ' ';
  line += text;
}

// The token that from_chars understands: no "+", exponent letter "e". Returns the end of the
// number in the text, or nullptr when none stands there.
const char* scanNumber(const char* begin, const char* end, std::string& token) {
  const char* at = begin;
  const auto sign = [&] {
    if (at == end || (*at != '+' && *at != '-')) return;
    if (*at == '-') token += '-';
    ++at;
  };
  const auto digits = [&] {
    const char* from = at;
    while (at != end && isDigit(*at)) token += *at++;
    return at - from;
  };
  sign();
  std::ptrdiff_t count = digits();
  const bool point = at != end && *at == '.';
  if (point) {
    ++at;
    token += '.';
    count += digits();
  }
  if (count == 0) return nullptr;
  const char* mantissaEnd = at;
  const std::size_t mantissaSize = token.size();
  const bool letter = at != end && std::string_view("edq").find(lower(*at)) != std::string::npos;
  // "0.1234-102": three digits leave no room for the letter.
  const bool bare = point && end - at >= 4 && (*at == '-' || *at == '+') &&
                    std::all_of(at + 1, at + 4, isDigit) && (end - at == 4 || !isDigit(at[4]));
  if (!letter && !bare) return at;
  if (letter) ++at;
  token += 'e';
  sign();
  if (digits() > 0) return at;
  token.resize(mantissaSize);
  return mantissaEnd;
}

template <typename Real>
const char* parseWord(const char* begin, const char* end, Real& value) {
  const char* at = begin;
  const bool negative = at != end && *at == '-';
  if (at != end && (*at == '-' || *at == '+')) ++at;
  constexpr struct {
    std::string_view word;
    Real value;
  } words[] = {{"infinity", std::numeric_limits<Real>::infinity()},
               {"inf", std::numeric_limits<Real>::infinity()},
               {"nan", std::numeric_limits<Real>::quiet_NaN()}};
  const std::string_view text(at, static_cast<std::size_t>(end - at));
  for (const auto& entry : words) {
    const std::string_view found = text.substr(0, entry.word.size());
    if (!std::equal(found.begin(), found.end(), entry.word.begin(), entry.word.end(),
                    [](char a, char b) { return lower(a) == b; }))
      continue;
    if (text.size() > found.size() && isNumberOrWord(text[found.size()])) continue;
    value = negative ? -entry.value : entry.value;
    return at + found.size();
  }
  return begin;
}

// Powers of ten that double precision holds exactly.
constexpr double exactPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8, 1e9,
                                  1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18};

// Most numbers have few digits and no exponent. Their digits and their power of ten are exact in
// double precision, so one division rounds correctly. nullptr: not such a number.
template <typename Real>
const char* parseShortNumber(const char* at, const char* end, Real& value) {
  const bool negative = at != end && *at == '-';
  if (at != end && (*at == '-' || *at == '+')) ++at;
  std::uint64_t digits = 0;
  const auto takeDigits = [&] {
    const char* const from = at;
    for (; at != end && isDigit(*at); ++at)
      digits = digits * 10 + static_cast<std::uint64_t>(*at - '0');
    return at - from;
  };
  std::ptrdiff_t count = takeDigits();
  std::ptrdiff_t decimals = 0;
  if (at != end && *at == '.') {
    ++at;
    decimals = takeDigits();
    count += decimals;
  }
  if (count == 0 || count > 18 || digits > std::uint64_t{1} << 53) return nullptr;
  if (at != end && (isNumberOrWord(*at) || *at == '+' || *at == '-')) return nullptr;
  const double found = static_cast<double>(digits) / exactPowers[decimals];
  if constexpr (sizeof(Real) == sizeof(float)) {
    // Right between two neighbours in single precision: the next digits would decide.
    constexpr std::uint64_t lowBits = (std::uint64_t{1} << 29) - 1;
    if ((std::bit_cast<std::uint64_t>(found) & lowBits) == std::uint64_t{1} << 28) return nullptr;
  }
  value = static_cast<Real>(negative ? -found : found);
  return at;
}

template <typename Real>
const char* parseReal(const char* begin, const char* end, Real& value) {
  if (const char* stop = parseShortNumber(begin, end, value)) return stop;
  std::string token;
  const char* stop = scanNumber(begin, end, token);
  if (!stop) return parseWord(begin, end, value);
  Real found = 0;
  const auto result = std::from_chars(token.data(), token.data() + token.size(), found);
  if (result.ec == std::errc::result_out_of_range) {
    // Too large or too small: strtod tells which.
    if constexpr (sizeof(Real) == sizeof(float))
      found = std::strtof(token.c_str(), nullptr);
    else
      found = std::strtod(token.c_str(), nullptr);
  }
  value = found;
  return stop;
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

std::string shortestText(float value) { return shortest(value); }
std::string shortestText(double value) { return shortest(value); }

bool strReadInt(std::string_view text, int& value) { return readOne(text, value); }
bool strReadInt8(std::string_view text, std::int64_t& value) { return readOne(text, value); }
bool strReadReal(std::string_view text, float& value) { return readOne(text, value); }
bool strReadDouble(std::string_view text, double& value) { return readOne(text, value); }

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

void appendFixed(std::string& line, double value, int width, int decimals) {
  char text[350];
  char* end = writeDecimals(text, value, decimals);
  if (decimals <= 0 && std::isfinite(value)) *end++ = '.';
  appendField(line, std::string_view(text, end), width);
}

void appendFixed(std::string& line, std::int64_t value, int width) {
  char text[24];
  appendField(line, std::string_view(text, std::to_chars(text, std::end(text), value).ptr), width);
}

char* writeDecimals(char* out, double value, int decimals) {
  decimals = std::clamp(decimals, 0, mostDecimals);
  if (std::isnan(value)) return writeWord(out, "nan");
  if (std::isinf(value)) return writeWord(out, value < 0 ? "-inf" : "inf");
  std::uint64_t whole = 0;
  if (!scaledWhole(value, decimals, whole))
    return std::to_chars(out, out + 350, value, std::chars_format::fixed, decimals).ptr;
  if (std::signbit(value)) *out++ = '-';
  const std::uint64_t unit = powersOfTen[decimals];
  out = std::to_chars(out, out + 20, whole / unit).ptr;
  if (decimals == 0) return out;
  *out = '.';
  std::uint64_t rest = whole % unit;
  for (char* digit = out + decimals; digit != out; --digit, rest /= 10)
    *digit = static_cast<char>('0' + rest % 10);
  return out + decimals + 1;
}

const char* parseNumber(const char* begin, const char* end, double& value) {
  return parseReal(begin, end, value);
}

const char* parseNumber(const char* begin, const char* end, float& value) {
  return parseReal(begin, end, value);
}

}  // namespace vortan
