#include "grid/tiff/codecs.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <new>

namespace vortan {
namespace {

// Packs grids as small as zlib does at its usual level; higher ones take longer and gain nothing.
constexpr int usualLevel = 3;

// For a stream that holds more than the strip has room for.
bool inflateStart(std::span<const std::byte> packed, std::span<std::byte> strip) {
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) throw std::bad_alloc();
  const auto* packedEnd = reinterpret_cast<const Bytef*>(packed.data() + packed.size());
  auto* stripEnd = reinterpret_cast<Bytef*>(strip.data() + strip.size());
  const auto part = [](std::ptrdiff_t rest) {
    return static_cast<uInt>(std::min<std::ptrdiff_t>(rest, 1 << 30));
  };
  stream.next_in = const_cast<Bytef*>(reinterpret_cast<const Bytef*>(packed.data()));
  stream.next_out = reinterpret_cast<Bytef*>(strip.data());
  int status = Z_OK;
  while (status == Z_OK && stream.next_out != stripEnd) {
    stream.avail_in = part(packedEnd - stream.next_in);
    stream.avail_out = part(stripEnd - stream.next_out);
    status = inflate(&stream, Z_NO_FLUSH);
  }
  inflateEnd(&stream);
  return stream.next_out == stripEnd;
}

}  // namespace

void StripPacker::Free::operator()(libdeflate_compressor* compressor) const noexcept {
  libdeflate_free_compressor(compressor);
}

StripPacker::StripPacker(int compression, int level) : compression_(compression) {
  if (compression != tiffDeflate) return;
  deflate_.reset(libdeflate_alloc_compressor(level < 0 ? usualLevel : level));
  if (!deflate_) throw std::bad_alloc();
}

std::span<const std::byte> StripPacker::pack(std::span<const std::byte> strip) {
  if (compression_ == tiffPlain) return strip;
  const std::size_t room = deflate_ ? libdeflate_zlib_compress_bound(deflate_.get(), strip.size())
                                    : lzwBound(strip.size());
  if (packed_.size() < room) packed_.resize(room);
  const std::size_t size =
      deflate_ ? libdeflate_zlib_compress(deflate_.get(), strip.data(), strip.size(),
                                          packed_.data(), packed_.size())
               : lzwEncode(strip, packed_);
  return {packed_.data(), size};
}

void StripUnpacker::Free::operator()(libdeflate_decompressor* decompressor) const noexcept {
  libdeflate_free_decompressor(decompressor);
}

StripUnpacker::StripUnpacker(int compression) : compression_(compression) {
  if (compression != tiffDeflate) return;
  inflate_.reset(libdeflate_alloc_decompressor());
  if (!inflate_) throw std::bad_alloc();
}

bool StripUnpacker::unpack(std::span<const std::byte> packed, std::span<std::byte> strip) {
  if (compression_ == tiffLzw) {
    const LzwResult result = lzwDecode(packed, strip);
    return result == LzwResult::whole || result == LzwResult::longer;
  }
  if (compression_ == tiffPackBits) return packBitsDecode(packed, strip);
  if (compression_ == tiffDeflate) {
    const libdeflate_result result = libdeflate_zlib_decompress(
        inflate_.get(), packed.data(), packed.size(), strip.data(), strip.size(), nullptr);
    return result == LIBDEFLATE_SUCCESS ||
           (result == LIBDEFLATE_INSUFFICIENT_SPACE && inflateStart(packed, strip));
  }
  if (packed.size() < strip.size()) return false;
  std::copy_n(packed.begin(), strip.size(), strip.begin());
  return true;
}

bool packBitsDecode(std::span<const std::byte> packed, std::span<std::byte> strip) {
  while (!strip.empty()) {
    if (packed.size() < 2) return false;
    const auto header = static_cast<std::size_t>(packed[0]);
    packed = packed.subspan(1);
    if (header == 128) continue;
    const bool isRun = header > 128;
    const std::size_t length = std::min(strip.size(), isRun ? 257 - header : header + 1);
    if (isRun) {
      std::fill_n(strip.begin(), length, packed[0]);
    } else if (packed.size() < length) {
      return false;
    } else {
      std::copy_n(packed.begin(), length, strip.begin());
    }
    strip = strip.subspan(length);
    packed = packed.subspan(isRun ? 1 : std::min(length, packed.size()));
  }
  return true;
}

}  // namespace vortan
