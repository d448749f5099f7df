// The checksum of zlib, gzip and PNG. Data may come in pieces: each call takes the sum so far.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vortan {

std::uint32_t crc32_string(std::string_view bytes, std::uint32_t before = 0);

// Of the bytes that the numbers have in memory; a grid's cells are summed row by row.
template <typename Number>
std::uint32_t crc32_array(std::span<const Number> values, std::uint32_t before = 0) {
  return crc32_string({reinterpret_cast<const char*>(values.data()), values.size_bytes()}, before);
}

}  // namespace vortan
