/*
 * Spreads integers into arrays of one bit per element, gathers them back, and packs or unpacks
 * such arrays as bytes. Both integer writers share one helper and differ only in how many elements
 * may hold the magnitude.
 */
#include "library/text/bits.h"

#include <algorithm>

#include "common/text/about.h"
#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan {
namespace {

// `room` is the number of elements that may hold bits of the magnitude.
void store(std::int32_t value, std::span<std::uint8_t> bits, std::size_t room) {
  // A negative value needs as many bits as -(value + 1): -8 gives 7, so three bits and a sign hold
  // it.
  const std::int64_t magnitude = value < 0 ? -(std::int64_t{value} + 1) : value;
  if (room < 32 && magnitude >> room)
    printLine("Should not be here [integer4_to_bits] nbits is too small to store integer, value=",
              strFromInt(value), " nbits=", strFromInt(static_cast<std::int64_t>(bits.size())),
              " - please contact ", supportAddress);
  std::int64_t rest = value;
  // The right shift repeats the sign, so spare leading elements of a negative value become 1: -2
  // in four elements is 1, 1, 1, 0.
  for (std::size_t i = bits.size(); i-- > 0; rest >>= 1) bits[i] = rest & 1;
}

}  // namespace

void integer4_to_bits(std::int32_t value, std::span<std::uint8_t> bits) {
  store(value, bits, bits.size());
}

void signed_integer4_to_bits(std::int32_t value, std::span<std::uint8_t> bits) {
  store(value, bits, bits.empty() ? 0 : bits.size() - 1);
}

std::int32_t bits_to_integer4(std::span<const std::uint8_t> bits) {
  std::uint32_t value = 0;
  // The sign isn't extended: 1, 1, 1, 0 gives 14, not -2.
  for (const std::uint8_t bit : bits) value = value << 1 | (bit ? 1 : 0);
  return static_cast<std::int32_t>(value);
}

void bits_to_bytes(std::span<const std::uint8_t> bits, std::span<std::uint8_t> bytes) {
  std::fill(bytes.begin(), bytes.end(), std::uint8_t{0});
  for (std::size_t i = 0; i < bits.size(); ++i)
    if (bits[i]) bytes[i / 8] = static_cast<std::uint8_t>(bytes[i / 8] | 1 << i % 8);
}

void bytes_to_bits(std::span<const std::uint8_t> bytes, std::span<std::uint8_t> bits) {
  for (std::size_t i = 0; i < 8 * bytes.size(); ++i) bits[i] = bytes[i / 8] >> (7 - i % 8) & 1;
}

}  // namespace vortan
