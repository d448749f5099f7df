#include "grid/tiff/codecs.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <string_view>

namespace vortan::test {
namespace {

using Bytes = std::vector<std::byte>;

Bytes bytesOf(std::string_view text) {
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

Bytes lzw(std::string_view text) {
  Bytes packed(lzwBound(text.size()));
  packed.resize(tiff_lzw_encode(bytesOf(text), packed));
  return packed;
}

TEST(TiffLzw, WritesCodesFromTheHighestBitOn) {
  EXPECT_EQ(lzw(""), bytesOf("\x80\x80"));
  EXPECT_EQ(lzw("A"), bytesOf("\x80\x10\x60\x20"));
  EXPECT_EQ(lzw("AB"), bytesOf("\x80\x10\x48\x50\x10"));
}

// Texts that fill the table, that stop being alike, and whose last code changes the width.
std::vector<std::string> strips() {
  std::mt19937 random(7);
  const auto noise = [&](std::size_t length, unsigned values) {
    std::string text(length, '\0');
    for (char& c : text) c = static_cast<char>(random() % values);
    return text;
  };
  std::vector<std::string> texts = {std::string(3'000'000, 'x'), noise(60'000, 256),
                                    noise(200'000, 3), noise(40'000, 2) + noise(40'000, 200)};
  for (const std::size_t codes : {253, 254, 765, 766, 1789, 1790, 3835, 3836, 3837})
    texts.push_back(noise(codes + 1, 256));
  return texts;
}

TEST(TiffLzw, ReadsWhatItWrites) {
  for (const std::string& text : strips()) {
    const Bytes packed = lzw(text);
    Bytes strip(text.size());
    EXPECT_EQ(tiff_lzw_decode(packed, strip), LzwResult::whole);
    EXPECT_TRUE(strip == bytesOf(text)) << text.size();
  }
}

TEST(TiffLzw, TellsWhatIsWrongWithAStrip) {
  const auto decode = [](std::string_view packed, std::size_t length) {
    Bytes strip(length);
    return tiff_lzw_decode(bytesOf(packed), strip);
  };
  EXPECT_EQ(decode("", 0), LzwResult::whole);
  EXPECT_EQ(decode("", 1), LzwResult::noLzwStrip);
  EXPECT_EQ(decode("\x10\x60\x20", 1), LzwResult::noLzwStrip);
  EXPECT_EQ(decode("\x80\x10\x60\x20", 2), LzwResult::damaged);  // ends early
  EXPECT_EQ(decode("\x80\x40\xC0\x80", 9), LzwResult::damaged);  // a code without a string
  const Bytes packed = lzw("abababab");
  Bytes strip(5);
  EXPECT_EQ(tiff_lzw_decode(packed, strip), LzwResult::longer);
  EXPECT_EQ(strip, bytesOf("ababa"));
}

TEST(TiffStrips, AreUsedUpToTheirLength) {
  const std::string text = strips()[3];
  for (const int compression : {tiffPlain, tiffLzw, tiffDeflate}) {
    StripPacker packer(compression);
    const Bytes bytes = bytesOf(text);
    const auto packed = packer.pack(bytes);
    const Bytes kept(packed.begin(), packed.end());
    StripUnpacker unpacker(compression);
    for (const std::size_t length : {text.size(), text.size() - 1, text.size() / 3}) {
      Bytes strip(length);
      EXPECT_TRUE(unpacker.unpack(kept, strip)) << compression;
      EXPECT_TRUE(strip == bytesOf(text.substr(0, length))) << compression;
    }
    Bytes strip(text.size() + 1);
    EXPECT_FALSE(unpacker.unpack(kept, strip)) << compression;
  }
}

TEST(TiffStrips, UnpackRuns) {
  const struct {
    std::string packed, strip;
  } cases[] = {{"\x80\xFFx", "xx"},
               {std::string("\0x\2yzy", 6), "xyzy"},
               {"\x81x", std::string(128, 'x')},
               {"\xFEx\x04y", "xxxy"}};  // the last run goes on behind the strip
  StripUnpacker unpacker(tiffPackBits);
  for (const auto& c : cases) {
    Bytes strip(c.strip.size());
    EXPECT_TRUE(unpacker.unpack(bytesOf(c.packed), strip)) << c.strip;
    EXPECT_EQ(strip, bytesOf(c.strip));
    strip.resize(200);
    EXPECT_FALSE(unpacker.unpack(bytesOf(c.packed), strip)) << c.strip;
  }
}

}  // namespace
}  // namespace vortan::test
