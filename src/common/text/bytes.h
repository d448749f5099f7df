// Numbers in the byte fields of binary files, in either byte order.
#pragma once

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace vortan {

enum class ByteOrder { little, big };

constexpr ByteOrder machineByteOrder =
    std::endian::native == std::endian::little ? ByteOrder::little : ByteOrder::big;

template <typename Value>
requires std::is_trivially_copyable_v<Value> Value reversedBytes(Value value) {
  unsigned char bytes[sizeof(Value)];
  std::memcpy(bytes, &value, sizeof bytes);
  for (std::size_t i = 0; i < sizeof bytes / 2; ++i)
    std::swap(bytes[i], bytes[sizeof bytes - 1 - i]);
  std::memcpy(&value, bytes, sizeof bytes);
  return value;
}

// The number that stands at `bytes`, and the number written there.
template <typename Value>
Value fromBytes(const void* bytes, ByteOrder order = machineByteOrder) {
  Value value;
  std::memcpy(&value, bytes, sizeof value);
  return order == machineByteOrder ? value : reversedBytes(value);
}

template <typename Value>
void toBytes(void* bytes, Value value, ByteOrder order = machineByteOrder) {
  if (order != machineByteOrder) value = reversedBytes(value);
  std::memcpy(bytes, &value, sizeof value);
}

// For a number whose size is known only at run time. The two places don't overlap.
inline void copy_bytes_ordered(const void* source, void* destination, std::size_t count,
                               ByteOrder order) {
  const auto* from = static_cast<const unsigned char*>(source);
  auto* to = static_cast<unsigned char*>(destination);
  order == machineByteOrder ? std::copy_n(from, count, to)
                            : std::reverse_copy(from, from + count, to);
}

}  // namespace vortan
