// Packing and unpacking the strips of a TIFF image. Each strip is whole in itself, so any number of
// threads can work on strips at once, each with a packer or an unpacker of its own.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct libdeflate_compressor;
struct libdeflate_decompressor;

namespace vortan {

enum TiffCompression : int { tiffPlain = 1, tiffLzw = 5, tiffDeflate = 8, tiffPackBits = 32773 };

class StripPacker {
 public:
  // Plain, LZW or Deflate. The level is that of Deflate: 0 or 1 to 9, -1 for the usual one.
  explicit StripPacker(int compression, int level = -1);
  // The packed bytes stay until the next call; plain ones are the strip itself.
  std::span<const std::byte> pack(std::span<const std::byte> strip);

 private:
  struct Free {
    void operator()(libdeflate_compressor* compressor) const noexcept;
  };
  int compression_;
  std::unique_ptr<libdeflate_compressor, Free> deflate_;
  std::vector<std::byte> packed_;
};

class StripUnpacker {
 public:
  explicit StripUnpacker(int compression);
  // Fills the strip; what else the packed bytes hold is left out. False when they are damaged or
  // hold less.
  bool unpack(std::span<const std::byte> packed, std::span<std::byte> strip);

 private:
  struct Free {
    void operator()(libdeflate_decompressor* decompressor) const noexcept;
  };
  int compression_;
  std::unique_ptr<libdeflate_decompressor, Free> inflate_;
};

// ---- LZW as in TIFF 6.0: codes of 9 to 12 bits, the most significant bit first

// Room for the packed form of any strip of that length.
constexpr std::size_t lzwBound(std::size_t length) {
  return length + length / 2 + length / 512 + 16;
}
// The length of the packed form. `packed` has that room.
std::size_t lzwEncode(std::span<const std::byte> strip, std::span<std::byte> packed);

enum class LzwResult {
  damaged,  // or too short
  whole,
  longer,     // the strip is full, and the string that filled it goes on
  noLzwStrip  // the first code is wrong
};
LzwResult lzwDecode(std::span<const std::byte> packed, std::span<std::byte> strip);

// ---- PackBits

bool packBitsDecode(std::span<const std::byte> packed, std::span<std::byte> strip);

}  // namespace vortan
