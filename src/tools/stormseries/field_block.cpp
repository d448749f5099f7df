/*
 * Builds a block of table rows in one string whose blanks, commas and line ends are laid out
 * beforehand, so that each number is simply written over its place. Numbers too long for that are
 * set aside and worked in at the end. The order is start(), any number of put(), then finish().
 */
#include "tools/stormseries/field_block.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "common/text/digits.h"
#include "common/text/numbers.h"

namespace vortan::stormseries {
namespace {

// ".000" to ".999".
constexpr auto decimalTexts = [] {
  std::array<std::array<char, 4>, 1000> texts{};
  for (std::size_t i = 0; i < texts.size(); ++i)
    texts[i] = {'.', static_cast<char>('0' + i / 100), static_cast<char>('0' + i / 10 % 10),
                static_cast<char>('0' + i % 10)};
  return texts;
}();

// To the nearest whole number, halves to the even one: adding 2^52 leaves no room for a fraction.
std::uint64_t roundedToEven(double value) {
  // From 2^52 to 2^53 neighbouring doubles differ by 1 and their bit patterns do too, so the
  // difference of the patterns is the number. Holds for values from 0 to below 2^52: 2.5 gives 2,
  // 3.5 gives 4.
  return std::bit_cast<std::uint64_t>(value + 0x1p52) - std::bit_cast<std::uint64_t>(0x1p52);
}

}  // namespace

void FieldBlock::start(std::size_t rows) {
  text_.assign(position(rows, 0), ' ');
  for (std::size_t end = width; end < text_.size(); end += width + 1) text_[end] = ',';
  for (std::size_t row = 1; row <= rows; ++row) text_[position(row, 0) - 1] = '\n';
  wide_.clear();
}

void FieldBlock::put(std::size_t row, std::size_t field, double value, int decimals) {
  std::string text;
  appendFixed(text, value, width, decimals);
  if (text.size() == width)
    text.copy(text_.data() + position(row, field), width);
  else
    wide_.push_back({position(row, field), text});
}

void FieldBlock::put(std::size_t row, std::size_t field, float value) {
  // Exact: 24 bits times 1000 leave nothing to round before.
  const double scaled = std::abs(static_cast<double>(value)) * 1000;
  // Leaves at most 7 digits before the point, and thus room for a minus sign. Written as a
  // negation so that NaN goes the slow way too.
  if (!(scaled < 9999999999)) return put(row, field, static_cast<double>(value), 3);
  const std::uint64_t thousandths = roundedToEven(scaled);
  const std::uint64_t whole = thousandths / 1000;
  const std::uint64_t digits = splitDigits(whole);
  constexpr std::uint64_t lastDigit = std::uint64_t{1} << 56;
  // Counts the leading zero digits. The extra bit keeps the last digit from counting, so 0 has 7
  // blanks and shows as "0".
  const int blanks = std::countr_zero(digits | lastDigit) / 8;
  // A digit is a blank with one more bit and its value.
  const std::uint64_t digitBits = 0x1010101010101010 << 8 * blanks;
  const std::uint64_t text = digits | digitBits | 0x2020202020202020;
  char* const out = text_.data() + position(row, field);
  std::memcpy(out, &text, 8);
  std::memcpy(out + 8, decimalTexts[thousandths - 1000 * whole].data(), 4);
  // For -12.5 there are 6 blanks before "12", and the sign replaces the last: "     -12.500".
  if (std::signbit(value)) out[blanks - 1] = '-';
}

std::string_view FieldBlock::finish() {
  if (wide_.empty()) return text_;
  // Positions refer to the text as start() laid it out, so the pieces must be joined from front to
  // back.
  std::ranges::sort(wide_, {}, &Wide::position);
  std::string text;
  std::size_t done = 0;
  for (const Wide& wide : wide_) {
    text.append(text_, done, wide.position - done) += wide.text;
    done = wide.position + width;
  }
  text.append(text_, done);
  text_ = std::move(text);
  return text_;
}

}  // namespace vortan::stormseries
