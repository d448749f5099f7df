// Numbers as text with a given count of decimals, eight digits at a time (numbers.h).
#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string>
#include <string_view>

#include "common/text/characters.h"
#include "common/text/digits.h"
#include "common/text/numbers.h"

namespace vortan {
namespace {

__extension__ using Wide = unsigned __int128;

constexpr int mostDecimals = 30;
constexpr int mostDigits = 16;  // of the numbers that are written the fast way

// |value| * 10^decimals as a whole number, rounded as printf does: a half goes to the even
// neighbour. False when it has more than 16 digits.
bool scaledWhole(double value, int decimals, std::uint64_t& whole) {
  const std::uint64_t bits = std::bit_cast<std::uint64_t>(value);
  // A number in single precision times a power of ten up to 10^12 is exact. Adding 2^52 rounds it:
  // no room is left for a fraction.
  constexpr std::uint64_t belowSingle = (std::uint64_t{1} << 29) - 1;
  if ((bits & belowSingle) == 0 && decimals <= 12) {
    const double scaled =
        std::abs(value) * static_cast<double>(powersOfTen[static_cast<std::size_t>(decimals)]);
    whole = std::bit_cast<std::uint64_t>(scaled + 0x1p52) - std::bit_cast<std::uint64_t>(0x1p52);
    if (scaled < 0x1p52) return true;
  }
  const int exponent = static_cast<int>(bits >> 52 & 0x7ff);
  const std::uint64_t fraction = bits & ((std::uint64_t{1} << 52) - 1);
  const std::uint64_t mantissa = exponent ? fraction | std::uint64_t{1} << 52 : fraction;
  const int shift = 1075 - std::max(exponent, 1);  // |value| = mantissa / 2^shift
  if (shift <= 0 || decimals >= mostDigits) return false;
  whole = 0;
  if (shift > 110) return true;  // far below half of the last digit
  const Wide product = Wide{mantissa} * powersOfTen[static_cast<std::size_t>(decimals)];
  const Wide odd = product >> shift & 1;
  const Wide rounded = (product + (Wide{1} << (shift - 1)) - 1 + odd) >> shift;
  whole = static_cast<std::uint64_t>(rounded);
  return rounded < 10 * powersOfTen.back();
}

// Writes a whole number of up to 16 digits with a point before its last `decimals` digits.
char* writeWithPoint(char* out, std::uint64_t whole, int decimals) {
  const std::uint64_t high = whole / 100000000;
  const std::uint64_t first = high ? splitDigits(high) : 0;
  const std::uint64_t last = splitDigits(whole - 100000000 * high);
  const int zeros = first ? std::countr_zero(first) / 8 : 8 + std::countr_zero(last) / 8;
  const int skipped = std::min(zeros, mostDigits - 1 - decimals);
  const int before = mostDigits - skipped - decimals;
  Wide text = (Wide{last | eachByte('0')} << 64 | first | eachByte('0')) >> (8 * skipped);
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

constexpr std::uint64_t firstBytes(int count) { return (std::uint64_t{1} << 8 * count) - 1; }

// How seven digits and a point share eight characters.
struct PointPlace {
  std::uint64_t before, behind;  // bytes of the digits
  std::uint64_t units;           // the lowest bit of the digit before the point
  std::uint64_t zeros;           // "0000.000"
};
constexpr auto pointPlaces = [] {
  std::array<PointPlace, 7> places{};
  for (int decimals = 1; decimals <= 6; ++decimals) {
    const int point = 7 - decimals;
    places[static_cast<std::size_t>(decimals)] = {
        firstBytes(point), ~firstBytes(point + 1), std::uint64_t{1} << 8 * (point - 1),
        eachByte('0') ^ std::uint64_t{'0' ^ '.'} << 8 * point};
  }
  return places;
}();

// Writes |value| * 10^decimals with its point and its sign up to `end`, and returns its begin. Of
// the eight characters before `end` it makes blanks of those that it doesn't need.
char* writeUpTo(char* end, std::uint64_t whole, bool isNegative, int decimals) {
  const PointPlace& place = pointPlaces[static_cast<std::size_t>(decimals)];
  std::uint64_t high = whole < 10000000 ? 0 : whole / 10000000;
  const std::uint64_t digits = splitDigits(whole - 10000000 * high);
  const std::uint64_t before = digits >> 8 & place.before;
  // Zeros before the units become blanks.
  const int blanks = high ? 0 : std::countr_zero(before | place.units) / 8;
  const std::uint64_t text =
      (before | (digits & place.behind)) ^ place.zeros ^ (eachByte('0' ^ ' ') & firstBytes(blanks));
  char* at = end - sizeof text;
  std::memcpy(at, &text, sizeof text);
  at += blanks;
  for (; high > 0; high /= 10) *--at = static_cast<char>('0' + high % 10);
  at[-1] = isNegative ? '-' : ' ';
  return at - 1;
}

// Writes most numbers right into their field. False, with nothing appended, for others.
bool appendUsual(std::string& line, double value, int width, int decimals) {
  if (width < 10 || width > 18 || decimals < 1 || decimals >= std::ssize(pointPlaces)) return false;
  std::uint64_t whole = 0;
  // With its point and its sign the number leaves a blank in front.
  if (!scaledWhole(value, decimals, whole) ||
      whole >= powersOfTen[static_cast<std::size_t>(width - 3)])
    return false;
  line.append(static_cast<std::size_t>(width), ' ');
  writeUpTo(line.data() + line.size(), whole, std::signbit(value), decimals);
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
           (isAlnum(line.back()) || line.back() == '.'))
    line += ' ';
  line.append(begin - std::clamp(padding, 0, blanks), end);
}

}  // namespace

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

char* writeDecimalsUpTo(char* end, double value, int decimals) {
  std::uint64_t whole = 0;
  const bool isUsual = decimals >= 1 && decimals < std::ssize(pointPlaces);
  if (isUsual && scaledWhole(value, decimals, whole))
    return writeUpTo(end, whole, std::signbit(value), decimals);
  char text[360];
  char* const textEnd = writeDecimals(text, value, decimals);
  return std::copy_backward(text, textEnd, end);
}

void appendFixed(std::string& line, double value, int width, int decimals) {
  if (appendUsual(line, value, width, decimals)) return;
  appendField(line, width, [&](char* out) {
    out = writeDecimals(out, value, decimals);
    if (decimals <= 0 && std::isfinite(value)) *out++ = '.';
    return out;
  });
}

void appendFixed(std::string& line, std::int64_t value, int width) {
  appendField(line, width, [&](char* out) { return std::to_chars(out, out + 20, value).ptr; });
}

}  // namespace vortan
