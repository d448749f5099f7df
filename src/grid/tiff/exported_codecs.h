// The codecs for other programs, which find them in cellmorph by their names.
//
// Every call stands alone. `size` is the room of the destination before the call and the length of
// the result after it; on failure the destination stays as it was.
#pragma once

#include <cstdint>

extern "C" {

// Zlib streams. Level: 0 to 9, or -1 for the usual one. Status: 0, 100 when the result doesn't fit,
// or an error number of zlib.
void tiff_deflate(const std::uint8_t* source, const std::int32_t* sourceLength,
                  std::uint8_t* destination, std::uint32_t* size, const std::int32_t* level,
                  std::int32_t* status);
void tiff_inflate(const std::uint8_t* source, const std::int32_t* sourceLength,
                  std::uint8_t* destination, std::uint32_t* size, std::int32_t* status);

// LZW strips of TIFF files. Status: 1, 2 when the result doesn't fit, 0 without memory or when a
// length is negative.
void tiff_lzw_encode(const std::uint8_t* source, const std::int64_t* sourceLength,
                     const std::int16_t* unused, std::uint8_t* destination, std::int32_t* size,
                     std::int32_t* status);
// `room` is the exact length of the result. Status: 1, 2 when a string passes its end, 3 when this
// is no such strip, 0 for other damage.
void tiff_lzw_decode(const std::uint8_t* source, const std::int64_t* sourceLength,
                     std::uint8_t* destination, const std::int64_t* room, std::int16_t unused,
                     std::int32_t* size, std::int32_t* status);

}  // extern "C"
