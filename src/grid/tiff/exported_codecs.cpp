#include "grid/tiff/exported_codecs.h"

#include <zlib.h>

#include <algorithm>
#include <limits>
#include <stdexcept>
#include <utility>

#include "grid/tiff/codecs.h"

using namespace vortan;

namespace {

std::span<const std::byte> bytes(const std::uint8_t* source, std::int64_t length) {
  if (length < 0) throw std::length_error("a strip of negative length");
  return std::as_bytes(std::span(source, static_cast<std::size_t>(length)));
}

// No exception may pass into a program in another language.
template <typename Work>
std::int32_t statusOf(std::int32_t failed, Work work) {
  try {
    return work();
  } catch (const std::exception&) {  // no memory, or no length that strips have
    return failed;
  }
}

template <typename Size>
bool deliver(std::span<const std::byte> result, std::uint8_t* destination, Size& size) {
  if (std::cmp_greater(result.size(), size)) return false;
  std::ranges::copy(result, reinterpret_cast<std::byte*>(destination));
  size = static_cast<Size>(result.size());
  return true;
}

}  // namespace

void tiff_deflate(const std::uint8_t* source, const std::int32_t* sourceLength,
                  std::uint8_t* destination, std::uint32_t* size, const std::int32_t* level,
                  std::int32_t* status) {
  constexpr std::int32_t doesNotFit = 100;
  *status = statusOf(Z_MEM_ERROR, [&] {
    if (*level < -1 || *level > 9) return Z_STREAM_ERROR;
    StripPacker packer(tiffDeflate, *level);
    return deliver(packer.pack(bytes(source, *sourceLength)), destination, *size) ? 0 : doesNotFit;
  });
}

void tiff_inflate(const std::uint8_t* source, const std::int32_t* sourceLength,
                  std::uint8_t* destination, std::uint32_t* size, std::int32_t* status) {
  *status = statusOf(Z_MEM_ERROR, [&] {
    std::vector<std::uint8_t> result(*size);
    uLongf length = *size;
    const int ended =
        uncompress(result.data(), &length, source, bytes(source, *sourceLength).size());
    if (ended != Z_OK) return ended == Z_MEM_ERROR ? Z_MEM_ERROR : Z_DATA_ERROR;
    std::copy_n(result.begin(), length, destination);
    *size = static_cast<std::uint32_t>(length);
    return Z_OK;
  });
}

void tiff_lzw_encode(const std::uint8_t* source, const std::int64_t* sourceLength,
                     const std::int16_t*, std::uint8_t* destination, std::int32_t* size,
                     std::int32_t* status) {
  *status = statusOf(0, [&] {
    StripPacker packer(tiffLzw);
    if (deliver(packer.pack(bytes(source, *sourceLength)), destination, *size)) return 1;
    *size = 0;
    return 2;
  });
}

void tiff_lzw_decode(const std::uint8_t* source, const std::int64_t* sourceLength,
                     std::uint8_t* destination, const std::int64_t* room, std::int16_t,
                     std::int32_t* size, std::int32_t* status) {
  *status = statusOf(0, [&] {
    if (*room > std::numeric_limits<std::int32_t>::max()) return 0;
    std::vector<std::byte> strip(static_cast<std::size_t>(*room));
    const LzwResult result = lzwDecode(bytes(source, *sourceLength), strip);
    if (result == LzwResult::whole) {
      *size = static_cast<std::int32_t>(*room);
      deliver(strip, destination, *size);
    }
    return static_cast<int>(result);
  });
}
