// Values spread into arrays of bits and gathered from them. An array holds one bit in each element:
// 0, or anything else for 1.
#pragma once

#include <cstdint>
#include <span>

namespace vortan {

// The value in all the elements, most significant bit first. A value that needs more of them is
// reported on the console and loses its leading bits.
void integer4_to_bits(std::int32_t value, std::span<std::uint8_t> bits);
void signed_integer4_to_bits(std::int32_t value, std::span<std::uint8_t> bits);
std::int32_t bits_to_integer4(std::span<const std::uint8_t> bits);

// These two are not each other's inverse: packing puts the first of eight elements into the least
// significant bit, unpacking takes the most significant bit first.
void bits_to_bytes(std::span<const std::uint8_t> bits, std::span<std::uint8_t> bytes);
void bytes_to_bits(std::span<const std::uint8_t> bytes, std::span<std::uint8_t> bits);

// A field of n bits read back as unsigned, and as two's complement.
constexpr std::int64_t to_unsigned_int8(std::int64_t value, int n) {
  const std::uint64_t range = n < 64 ? std::uint64_t{1} << n : 0;
  return value < 0 ? static_cast<std::int64_t>(static_cast<std::uint64_t>(value) + range) : value;
}
constexpr std::int64_t to_signed_int8(std::int64_t value, int n) {
  const std::uint64_t half = std::uint64_t{1} << (n - 1);
  return value >= 0 && static_cast<std::uint64_t>(value) >= half
             ? static_cast<std::int64_t>(static_cast<std::uint64_t>(value) - 2 * half)
             : value;
}
constexpr std::int32_t to_unsigned_int4(std::int32_t value, int n) {
  return static_cast<std::int32_t>(to_unsigned_int8(value, n));
}
constexpr std::int32_t to_signed_int4(std::int32_t value, int n) {
  return static_cast<std::int32_t>(to_signed_int8(value, n));
}

}  // namespace vortan
