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

constexpr std::uint64_t powersOfTen[] = {1,
                                         10,
                                         100,
                                         1000,
                                         10000,
                                         100000,
                                         1000000,
                                         10000000,
                                         100000000,
                                         1000000000,
                                         10000000000,
                                         100000000000,
                                         1000000000000,
                                         10000000000000,
                                         100000000000000,
                                         1000000000000000};
constexpr int mostDigits = 16;  // that the fast ways handle

__extension__ using Wide = unsigned __int128;

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
constexpr bool isNumberOrWord(char c) { return isDigit(c) || (lower(c) >= 'a' && lower(c) <= 'z'); }

constexpr Wide inEachByte(std::uint64_t byte) {
  return Wide{byte * 0x0101010101010101} << 64 | byte * 0x0101010101010101;
}

// |value| * 10^decimals as a whole number, rounded as printf does: a half goes to the even
// neighbour. False when it has more than 16 digits.
bool scaledWhole(double value, int decimals, std::uint64_t& whole) {
  const std::uint64_t bits = std::bit_cast<std::uint64_t>(value);
  const int exponent = static_cast<int>(bits >> 52 & 0x7ff);
  const std::uint64_t fraction = bits & ((std::uint64_t{1} << 52) - 1);
  const std::uint64_t mantissa = exponent ? fraction | std::uint64_t{1} << 52 : fraction;
  const int shift = 1075 - std::max(exponent, 1);  // |value| = mantissa / 2^shift
  if (shift <= 0 || decimals >= mostDigits) return false;
  whole = 0;
  if (shift > 110) return true;  // far below half of the last digit
  const Wide product = Wide{mantissa} * powersOfTen[decimals];
  const Wide odd = product >> shift & 1;
  const Wide rounded = (product + (Wide{1} << (shift - 1)) - 1 + odd) >> shift;
  whole = static_cast<std::uint64_t>(rounded);
  return rounded < 10 * powersOfTen[mostDigits - 1];
}

// The eight digits of a number, the first one in the lowest byte: it is split into fours, pairs and
// digits, all of them at once.
std::uint64_t splitDigits(std::uint64_t number) {
  const std::uint64_t fours = number / 10000;
  number = fours + ((number - 10000 * fours) << 32);
  const std::uint64_t pairs = number * 5243 >> 19 & 0x0000007f0000007f;  // each / 100
  number = pairs + ((number - 100 * pairs) << 16);
  const std::uint64_t tens = number * 103 >> 10 & 0x000f000f000f000f;  // each / 10
  return tens + ((number - 10 * tens) << 8);
}

// Writes a whole number of up to 16 digits with a point before its last `decimals` digits.
char* writeWithPoint(char* out, std::uint64_t whole, int decimals) {
  const std::uint64_t high = whole / 100000000;
  const std::uint64_t first = high ? splitDigits(high) : 0;
  const std::uint64_t last = splitDigits(whole - 100000000 * high);
  const int zeros = first ? std::countr_zero(first) / 8 : 8 + std::countr_zero(last) / 8;
  const int skipped = std::min(zeros, mostDigits - 1 - decimals);
  const int before = mostDigits - skipped - decimals;
  Wide text = (Wide{last} << 64 | first | inEachByte('0')) >> (8 * skipped);
  std::memcpy(out, &text, sizeof text);
  if (decimals == 0) return out + before;
  out[before] = '.';
  text >>= 8 * before;
  std::memcpy(out + before + 1, &text, sizeof text);
  return out + before + 1 + decimals;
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

// Appends a number that `write` writes. It is written behind blanks, so that most fields are
// appended in one step.
template <typename Write>
void appendField(std::string& line, int width, Write write) {
  constexpr int blanks = 32;
  char text[blanks + 360];
  std::memset(text, ' ', blanks);
  const char* const begin = text + blanks;
  const char* const end = write(text + blanks);
  const int padding = width - static_cast<int>(end - begin);
  if (padding > blanks)
    line.append(static_cast<std::size_t>(padding - blanks), ' ');
  else if (padding <= 0 && width > 0 && !line.empty() &&
           (isNumberOrWord(line.back()) || line.back() == '.'))
    line += ' ';
  line.append(begin - std::clamp(padding, 0, blanks), end);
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

// The next sixteen bytes of a text, the first one lowest; zeros stand for those behind its end.
Wide nextBytes(const char* at, const char* end) {
  Wide bytes = 0;
  if (end - at >= 16)
    std::memcpy(&bytes, at, 16);
  else
    std::memcpy(&bytes, at, static_cast<std::size_t>(end - at));
  return bytes;
}

// The number that the first `count` (1 to 8) digit values make: neighbours join to pairs, to fours
// and to the whole.
std::int64_t joinDigits(std::uint64_t digits, int count) {
  digits <<= 64 - 8 * count;
  digits = (digits * 10 + (digits >> 8)) & 0x00ff00ff00ff00ff;
  digits = (digits * 100 + (digits >> 16)) & 0x0000ffff0000ffff;
  return static_cast<std::int64_t>((digits * 10000 + (digits >> 32)) & 0xffffffff);
}

// Most numbers are short: one to seven digits, perhaps a point and up to eight decimals, no
// exponent. They are found in one look at sixteen bytes, without a branch that depends on their
// length. Digits and power of ten are exact in double precision, so one division rounds correctly.
// nullptr: not such a number.
template <typename Real>
const char* parseShortNumber(const char* begin, const char* end, Real& value) {
  static constexpr double powers[] = {1e0, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8};
  if (begin == end) return nullptr;
  const char* at = begin;
  std::uint64_t sign = 0;
  if (*begin == '-') [[unlikely]] {
    ++at;
    sign = std::uint64_t{1} << 63;
  }
  const Wide digits = nextBytes(at, end) ^ inEachByte('0');
  const Wide others = (digits | (digits + inEachByte(0x80 - 10))) & inEachByte(0x80);
  const int pointBit = std::countr_zero(static_cast<std::uint64_t>(others));
  const int whole = pointBit / 8;
  if (whole == 0 || whole == 8) return nullptr;
  std::int64_t number = joinDigits(static_cast<std::uint64_t>(digits), whole);
  const char* stop = at + whole;
  int decimals = 0;
  if (stop != end && *stop == '.') {
    const auto behind = static_cast<std::uint64_t>(others >> (pointBit + 1));
    decimals = std::countr_zero(behind) / 8;
    if (decimals == 8) return nullptr;
    if (decimals > 0)
      number = number * static_cast<std::int64_t>(powersOfTen[decimals]) +
               joinDigits(static_cast<std::uint64_t>(digits >> (pointBit + 1)), decimals);
    stop += 1 + decimals;
  }
  if (stop != end && (*stop > ',' || *stop == '+')) return nullptr;  // perhaps an exponent
  const double found = static_cast<double>(number) / powers[decimals];
  if constexpr (sizeof(Real) == sizeof(float)) {
    // Right between two neighbours in single precision: the exact value decides.
    constexpr std::uint64_t lowBits = (std::uint64_t{1} << 29) - 1;
    if ((std::bit_cast<std::uint64_t>(found) & lowBits) == std::uint64_t{1} << 28) return nullptr;
  }
  value = static_cast<Real>(std::bit_cast<double>(std::bit_cast<std::uint64_t>(found) | sign));
  return stop;
}

// The end of an exponent that from_chars doesn't know: "D+2", "q3", or "-102" right behind the
// decimals, as programs write it that have no room for the letter. `at` itself when there is none.
const char* skipOtherExponent(const char* at, const char* end, bool afterPoint) {
  const char* next = at;
  if (next != end && (lower(*next) == 'd' || lower(*next) == 'q')) ++next;
  const bool letter = next != at;
  const bool sign = next != end && (*next == '+' || *next == '-');
  const char* const digits = next + sign;
  const char* const stop = std::find_if_not(digits, end, isDigit);
  if (letter) return stop == digits ? at : stop;
  return sign && afterPoint && stop - digits == 3 ? stop : at;
}

// Any number, for what the fast way leaves.
template <typename Real>
[[gnu::noinline]] const char* parseAnyNumber(const char* begin, const char* end, Real& value) {
  const char* const from = begin != end && *begin == '+' ? begin + 1 : begin;
  const char* first = from != end && *from == '-' && from == begin ? from + 1 : from;
  if (first != end && *first == '.') ++first;
  if (first == end || !isDigit(*first)) return parseWord(begin, end, value);

  Real found = 0;
  auto result = std::from_chars(from, end, found);
  const char* stop = result.ptr;
  std::string other;
  const std::string_view text(from, static_cast<std::size_t>(stop - from));
  if (text.find_first_of("eE") == std::string_view::npos) {
    const char* const exponent = stop;
    stop = skipOtherExponent(exponent, end, text.find('.') != std::string_view::npos);
    if (stop != exponent) {
      const char* const power =
          isDigit(*exponent) || *exponent == '-' || *exponent == '+' ? exponent : exponent + 1;
      other = joined(text, "e", std::string_view(power, static_cast<std::size_t>(stop - power)));
      result = std::from_chars(other.data(), other.data() + other.size(), found);
    }
  }
  if (result.ec == std::errc::result_out_of_range) {
    // Too large or too small: strtod tells which.
    if (other.empty()) other = text;
    if constexpr (sizeof(Real) == sizeof(float))
      found = std::strtof(other.c_str(), nullptr);
    else
      found = std::strtod(other.c_str(), nullptr);
  }
  value = found;
  return stop;
}

template <typename Real>
const char* parseReal(const char* begin, const char* end, Real& value) {
  const char* stop = parseShortNumber(begin, end, value);
  return stop ? stop : parseAnyNumber(begin, end, value);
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
  appendField(line, width, [&](char* out) {
    out = writeDecimals(out, value, decimals);
    if (decimals <= 0 && std::isfinite(value)) *out++ = '.';
    return out;
  });
}

void appendFixed(std::string& line, std::int64_t value, int width) {
  appendField(line, width, [&](char* out) { return std::to_chars(out, out + 20, value).ptr; });
}

char* writeDecimals(char* out, double value, int decimals) {
  decimals = std::clamp(decimals, 0, mostDecimals);
  std::uint64_t whole = 0;
  if (scaledWhole(value, decimals, whole)) [[likely]] {
    *out = '-';
    return writeWithPoint(out + std::signbit(value), whole, decimals);
  }
  if (std::isnan(value)) return writeWord(out, "nan");
  if (std::isinf(value)) return writeWord(out, value < 0 ? "-inf" : "inf");
  return std::to_chars(out, out + 350, value, std::chars_format::fixed, decimals).ptr;
}

const char* parseNumber(const char* begin, const char* end, double& value) {
  return parseReal(begin, end, value);
}

const char* parseNumber(const char* begin, const char* end, float& value) {
  return parseReal(begin, end, value);
}

}  // namespace vortan
