// The LZW codec of TIFF files (codecs.h).
#include <algorithm>
#include <array>
#include <cstring>

#include "common/text/bytes.h"
#include "grid/tiff/codecs.h"

namespace vortan {
namespace {

constexpr std::uint32_t clearCode = 256;
constexpr std::uint32_t endCode = 257;
constexpr std::uint32_t firstFree = 258;
constexpr std::uint32_t lastStored = 4093;  // by the encoder
constexpr int smallestWidth = 9;
constexpr int largestWidth = 12;

// ---- Encoding

class CodeWriter {
 public:
  explicit CodeWriter(std::byte* bytes) : start_(bytes), next_(bytes) {}

  void put(std::uint32_t code, int width) {
    count_ += width;
    waiting_ |= std::uint64_t{code} << (64 - count_);
    if (count_ < 32) return;
    toBytes(next_, static_cast<std::uint32_t>(waiting_ >> 32), ByteOrder::big);
    next_ += 4;
    waiting_ <<= 32;
    count_ -= 32;
  }
  // The number of bytes, the last one filled up with zero bits.
  std::size_t finish() {
    toBytes(next_, waiting_, ByteOrder::big);
    return static_cast<std::size_t>(next_ - start_) + static_cast<std::size_t>(count_ + 7) / 8;
  }

 private:
  std::byte* start_;
  std::byte* next_;
  std::uint64_t waiting_ = 0;  // from its highest bit on
  int count_ = 0;
};

// The strings that have a code, each as the code of all but its last byte, and that byte.
class StringTable {
 public:
  StringTable() { slots_.fill(0); }
  void clear() { slots_.fill(0); }

  // The code, or 0 after the string was stored under `newCode`.
  std::uint32_t findOrStore(std::uint32_t prefix, std::uint32_t byte, std::uint32_t newCode) {
    const std::uint32_t key = prefix << 8 | byte;
    std::uint32_t at = key * 2654435769U >> (32 - slotBits);
    for (; slots_[at] != 0; at = (at + 1) % slotCount) {
      if (slots_[at] >> codeBits == key) return slots_[at] % (1U << codeBits);
    }
    slots_[at] = key << codeBits | newCode;
    return 0;
  }

 private:
  static constexpr int slotBits = 13;  // twice as many as there are codes
  static constexpr std::uint32_t slotCount = 1U << slotBits;
  static constexpr int codeBits = 12;
  std::array<std::uint32_t, slotCount> slots_;  // key and code
};

class LzwEncoder {
 public:
  explicit LzwEncoder(std::byte* packed) : codes_(packed) {}

  std::size_t encode(std::span<const std::byte> strip) {
    if (!strip.empty()) {
      put(clearCode);
      std::uint32_t prefix = static_cast<std::uint32_t>(strip[0]);
      bytesSinceClear_ = 1;
      for (const std::byte next : strip.subspan(1)) {
        const auto byte = static_cast<std::uint32_t>(next);
        ++bytesSinceClear_;
        if (const std::uint32_t code = table_.findOrStore(prefix, byte, free_)) {
          prefix = code;
          continue;
        }
        put(prefix);
        prefix = byte;
        stored();
      }
      put(prefix);
      // The decoder, too, counts a string for the last code.
      if (free_ == lastStored) {
        put(clearCode);
        width_ = smallestWidth;
      } else if ((free_ + 1) >> width_) {
        ++width_;
      }
    }
    put(endCode);
    return codes_.finish();
  }

 private:
  void put(std::uint32_t code) {
    codes_.put(code, width_);
    bitsSinceClear_ += width_;
  }

  void stored() {
    if (free_++ == lastStored) {
      clear();
    } else if (free_ >> width_) {
      ++width_;
    } else if (bytesSinceClear_ >= nextCheck_) {
      nextCheck_ = bytesSinceClear_ + checkInterval;
      const std::int64_t ratio = bytesSinceClear_ * 256 / bitsSinceClear_;
      if (ratio > bestRatio_) {
        bestRatio_ = ratio;
      } else {
        clear();
      }
    }
  }

  // The strings found so far don't help any more.
  void clear() {
    table_.clear();
    bytesSinceClear_ = bitsSinceClear_ = bestRatio_ = 0;
    put(clearCode);
    width_ = smallestWidth;
    free_ = firstFree;
  }

  static constexpr std::int64_t checkInterval = 10000;

  CodeWriter codes_;
  StringTable table_;
  int width_ = smallestWidth;
  std::uint32_t free_ = firstFree;
  std::int64_t bytesSinceClear_ = 0;
  std::int64_t bitsSinceClear_ = 0;
  std::int64_t nextCheck_ = checkInterval;  // goes on over a clear code
  std::int64_t bestRatio_ = 0;
};

// ---- Decoding

class CodeReader {
 public:
  explicit CodeReader(std::span<const std::byte> bytes) : rest_(bytes) {}

  // The end of the bytes counts as the end code.
  std::uint32_t take(int width) {
    while (count_ < width) {
      if (rest_.size() >= 4) {
        waiting_ = waiting_ << 32 | fromBytes<std::uint32_t>(rest_.data(), ByteOrder::big);
        rest_ = rest_.subspan(4);
        count_ += 32;
      } else if (!rest_.empty()) {
        waiting_ = waiting_ << 8 | static_cast<std::uint64_t>(rest_[0]);
        rest_ = rest_.subspan(1);
        count_ += 8;
      } else {
        return endCode;
      }
    }
    count_ -= width;
    return static_cast<std::uint32_t>(waiting_ >> count_) % (1U << width);
  }

 private:
  std::span<const std::byte> rest_;
  std::uint64_t waiting_ = 0;  // its lowest bits
  int count_ = 0;
};

// Every string of the table has stood in the strip before: the previous one with the byte behind
// it.
struct String {
  std::size_t start, length;
};

}  // namespace

std::size_t lzwEncode(std::span<const std::byte> strip, std::span<std::byte> packed) {
  return LzwEncoder(packed.data()).encode(strip);
}

LzwResult lzwDecode(std::span<const std::byte> packed, std::span<std::byte> strip) {
  constexpr std::size_t mostStrings = 4096 + 1023;  // clear codes may come late
  std::array<String, mostStrings> table;
  std::size_t free = firstFree;
  int width = smallestWidth;
  String previous{0, 0};
  std::size_t done = 0;
  CodeReader codes(packed);
  if (!strip.empty() && codes.take(width) != clearCode) return LzwResult::noLzwStrip;

  bool cleared = true;
  while (done < strip.size()) {
    const std::uint32_t code = codes.take(width);
    if (code == endCode) return LzwResult::damaged;
    if (code == clearCode) {
      cleared = true;
      free = firstFree;
      width = smallestWidth;
      continue;
    }
    if (!cleared) {
      if (free == mostStrings) return LzwResult::damaged;
      table[free++] = {previous.start, previous.length + 1};
      // One code earlier than needed, as the format has it.
      if ((free + 1) >> width && width < largestWidth) ++width;
    }
    String string{done, 1};
    if (code < clearCode) {
      strip[done++] = static_cast<std::byte>(code);
    } else {
      if (cleared || code >= free) return LzwResult::damaged;
      const String source = table[code];
      string.length = std::min(source.length, strip.size() - done);
      // Forwards, byte by byte: the string may overlap itself.
      const std::byte* from = &strip[source.start];
      std::byte* to = &strip[done];
      for (std::size_t i = 0; i < string.length; ++i) to[i] = from[i];
      done += string.length;
      if (string.length < source.length) return LzwResult::longer;
    }
    previous = string;
    cleared = false;
  }
  return LzwResult::whole;
}

}  // namespace vortan
