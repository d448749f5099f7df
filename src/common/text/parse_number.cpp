// Numbers from text, eight digits at a time (numbers.h).
#include <algorithm>
#include <bit>
#include <charconv>
#include <cstring>
#include <limits>
#include <string>
#include <string_view>
#include <utility>

#include "common/text/characters.h"
#include "common/text/digits.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Eight bytes of a text; zeros stand for those behind its end.
inline std::uint64_t eightBytes(const char* at, const char* end) {
  std::uint64_t bytes = 0;
  if (end - at >= 8)
    std::memcpy(&bytes, at, 8);
  else
    for (const char* last = end; last != at;)
      bytes = bytes << 8 | static_cast<unsigned char>(*--last);
  return bytes;
}

// The highest bit of each byte that is no digit; `digits` are characters less '0'. Bytes behind the
// first one found may be wrong.
inline std::uint64_t findOthers(std::uint64_t digits) {
  return (digits | (digits + eachByte(0x80 - 10))) & eachByte(0x80);
}

// Appends the digits that stand here to a number, eight at a time and without a branch that depends
// on their count.
[[gnu::always_inline]] inline const char* takeDigits(const char* at, const char* end,
                                                     std::uint64_t& number) {
  for (;;) {
    const std::uint64_t digits = eightBytes(at, end) ^ eachByte('0');
    const int count = std::countr_zero(findOthers(digits)) / 8;
    if (count == 0) return at;
    number = number * powersOfTen[static_cast<std::size_t>(count)] + joinDigits(digits, count);
    at += count;
    if (count < 8) return at;
  }
}

struct Mantissa {
  std::uint64_t number = 0;  // the digits without the point
  std::ptrdiff_t count = 0;  // of digits
  std::ptrdiff_t decimals = 0;
  bool hasPoint = false;
  const char* end;
};

[[gnu::always_inline]] inline Mantissa takeMantissa(const char* at, const char* end) {
  // "12.345" and its like, up to seven characters: one look finds the point and the end.
  const std::uint64_t digits = eightBytes(at, end) ^ eachByte('0');
  const std::uint64_t others = findOthers(digits);
  const std::uint64_t behindPoint = others & (others - 1);
  const std::uint64_t beforePoint = ((others ^ behindPoint) >> 7) - 1;
  const int point = std::countr_zero(others) / 8;
  const int size = std::countr_zero(behindPoint) / 8;
  if (behindPoint && (digits >> (8 * point) & 0xff) == ('.' ^ '0') && size > 1) {
    const std::uint64_t joint = (digits & beforePoint) | (digits >> 8 & ~beforePoint);
    return {joinDigits(joint, size - 1), size - 1, size - 1 - point, true, at + size};
  }
  Mantissa all;
  all.end = takeDigits(at, end, all.number);
  all.count = all.end - at;
  all.hasPoint = all.end != end && *all.end == '.';
  if (all.hasPoint) {
    const char* const decimals = all.end + 1;
    all.end = takeDigits(decimals, end, all.number);
    all.decimals = all.end - decimals;
    all.count += all.decimals;
  }
  return all;
}

// An exponent with its letter, or without one right behind decimals: "0.1234-102" is what programs
// write that have room for four characters. `at` itself when none stands there.
const char* takeExponent(const char* at, const char* end, bool hasPoint, std::int64_t& power) {
  const bool letter = std::string_view("edq").find(lower(*at)) != std::string_view::npos;
  const char* digits = at + letter;
  const bool negative = digits != end && *digits == '-';
  if (negative || (digits != end && *digits == '+')) ++digits;
  const char* const stop = std::find_if_not(digits, end, isDigit);
  if (letter ? stop == digits : !(hasPoint && stop - digits == 3 && digits > at)) return at;
  std::int64_t exponent = 99999;  // what has more digits is out of any range
  std::from_chars(digits, stop, exponent);
  power += negative ? -exponent : exponent;
  return stop;
}

// Infinity and NaN.
template <typename Real>
const char* parseWord(const char* begin, const char* end, Real& value) {
  const char* at = begin;
  const bool negative = at != end && *at == '-';
  if (negative || (at != end && *at == '+')) ++at;
  constexpr struct {
    std::string_view word;
    Real value;
  } words[] = {{"infinity", std::numeric_limits<Real>::infinity()},
               {"inf", std::numeric_limits<Real>::infinity()},
               {"nan", std::numeric_limits<Real>::quiet_NaN()}};
  const char* const stop = std::find_if_not(at, end, isAlnum);
  for (const auto& entry : words) {
    if (!std::equal(at, stop, entry.word.begin(), entry.word.end(),
                    [](char a, char b) { return lower(a) == b; }))
      continue;
    value = negative ? -entry.value : entry.value;
    return stop;
  }
  return begin;
}

// Whether a number out of range is too large, not too small: its first digit other than zero stands
// before the point, once the exponent has moved it.
bool isLarge(std::string_view mantissa, std::int64_t exponent) {
  const auto point = static_cast<std::int64_t>(std::min(mantissa.find('.'), mantissa.size()));
  const auto first = static_cast<std::int64_t>(mantissa.find_first_of("123456789"));
  return point - first + exponent > 0;
}

// Numbers with many digits or a large exponent, the usual way.
template <typename Real>
[[gnu::noinline]] Real convert(const char* begin, const char* mantissaEnd, const char* end,
                               std::int64_t exponent) {
  const std::string_view mantissa(begin, mantissaEnd);
  std::string usual;
  if (mantissaEnd != end && lower(*mantissaEnd) != 'e') {
    usual = joined(mantissa, "e", strFromInt(exponent));
    begin = usual.data();
    end = begin + usual.size();
  }
  Real value = 0;
  if (std::from_chars(begin, end, value).ec == std::errc::result_out_of_range) {
    value = isLarge(mantissa, exponent) ? std::numeric_limits<Real>::infinity() : Real(0);
    if (mantissa[0] == '-') value = -value;
  }
  return value;
}

// Most numbers have so few digits that they and their power of ten are exact in double precision;
// then one division or multiplication rounds correctly.
template <typename Real>
const char* parseReal(const char* begin, const char* end, Real& value) {
  static constexpr double exactPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                           1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                           1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
  const char* at = begin;
  std::uint64_t sign = 0;
  if (at != end && (*at == '-' || *at == '+')) [[unlikely]] {
    sign = std::uint64_t{*at == '-'} << 63;
    ++at;
  }
  const Mantissa mantissa = takeMantissa(at, end);
  if (mantissa.count == 0) return parseWord(begin, end, value);
  const char* stop = mantissa.end;
  std::int64_t exponent = 0;
  if (stop != end && (*stop > ',' || *stop == '+')) [[unlikely]]
    stop = takeExponent(stop, end, mantissa.hasPoint, exponent);
  const std::int64_t power = exponent - mantissa.decimals;

  constexpr std::uint64_t mostExact = std::uint64_t{1} << 53;
  if (mantissa.count <= 19 && mantissa.number <= mostExact && power >= -22 && power <= 22) {
    double exact = static_cast<double>(static_cast<std::int64_t>(mantissa.number));
    exact = power > 0 ? exact * exactPowers[power] : exact / exactPowers[-power];
    // Right between two neighbours in single precision the exact value decides.
    constexpr std::uint64_t belowSingle = (std::uint64_t{1} << 29) - 1;
    const bool undecided = sizeof(Real) == sizeof(float) &&
                           (std::bit_cast<std::uint64_t>(exact) & belowSingle) == 1 << 28;
    if (!undecided) {
      value = static_cast<Real>(std::bit_cast<double>(std::bit_cast<std::uint64_t>(exact) | sign));
      return stop;
    }
  }
  value = convert<Real>(*begin == '+' ? at : begin, mantissa.end, stop, exponent);
  return stop;
}

}  // namespace

const char* parseNumber(const char* begin, const char* end, double& value) {
  return parseReal(begin, end, value);
}

const char* parseNumber(const char* begin, const char* end, float& value) {
  return parseReal(begin, end, value);
}

const char* parseNumber(const char* begin, const char* end, std::int64_t& value) {
  const char* const digits = begin != end && *begin == '+' ? begin + 1 : begin;
  if (digits != begin && digits != end && *digits == '-') return begin;
  const auto result = std::from_chars(digits, end, value);
  return result.ec == std::errc() ? result.ptr : begin;
}

const char* parseNumber(const char* begin, const char* end, int& value) {
  std::int64_t wide = 0;
  const char* const stop = parseNumber(begin, end, wide);
  if (!std::in_range<int>(wide)) return begin;
  value = static_cast<int>(wide);
  return stop;
}

}  // namespace vortan
