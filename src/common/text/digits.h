// Eight digits at a time, for the fast ways between numbers and text. The first digit stands in the
// lowest byte, as it comes from memory.
#pragma once

#include <array>
#include <cstdint>

namespace vortan {

constexpr std::array<std::uint64_t, 16> powersOfTen = [] {
  std::array<std::uint64_t, 16> powers{1};
  for (std::size_t i = 1; i < powers.size(); ++i) powers[i] = 10 * powers[i - 1];
  return powers;
}();

constexpr std::uint64_t eachByte(std::uint64_t byte) { return byte * 0x0101010101010101; }

// The number that the first `count` (1 to 8) digits make: neighbours join to pairs, to fours and to
// the whole.
constexpr std::uint64_t joinDigits(std::uint64_t digits, int count) {
  digits <<= 64 - 8 * count;
  digits = (digits * 10 + (digits >> 8)) & 0x00ff00ff00ff00ff;
  digits = (digits * 100 + (digits >> 16)) & 0x0000ffff0000ffff;
  return (digits * 10000 + (digits >> 32)) & 0xffffffff;
}

// The eight digits of a number: it is split into fours, pairs and digits.
constexpr std::uint64_t splitDigits(std::uint64_t number) {
  const std::uint64_t fours = number / 10000;
  number = fours + ((number - 10000 * fours) << 32);
  const std::uint64_t pairs = number * 5243 >> 19 & 0x0000007f0000007f;  // each / 100
  number = pairs + ((number - 100 * pairs) << 16);
  const std::uint64_t tens = number * 103 >> 10 & 0x000f000f000f000f;  // each / 10
  return tens + ((number - 10 * tens) << 8);
}

}  // namespace vortan
