#include "grid/tiff/codecs.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <string_view>

#include "grid/tiff/exported_codecs.h"

namespace vortan::test {
namespace {

using Bytes = std::vector<std::byte>;

Bytes bytesOf(std::string_view text) {
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

Bytes lzw(std::string_view text) {
  Bytes packed(lzwBound(text.size()));
  packed.resize(lzwEncode(bytesOf(text), packed));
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
    EXPECT_EQ(lzwDecode(packed, strip), LzwResult::whole);
    EXPECT_TRUE(strip == bytesOf(text)) << text.size();
  }
}

TEST(TiffLzw, TellsWhatIsWrongWithAStrip) {
  const auto decode = [](std::string_view packed, std::size_t length) {
    Bytes strip(length);
    return lzwDecode(bytesOf(packed), strip);
  };
  EXPECT_EQ(decode("", 0), LzwResult::whole);
  EXPECT_EQ(decode("", 1), LzwResult::noLzwStrip);
  EXPECT_EQ(decode("\x10\x60\x20", 1), LzwResult::noLzwStrip);
  EXPECT_EQ(decode("\x80\x10\x60\x20", 2), LzwResult::damaged);  // ends early
  EXPECT_EQ(decode("\x80\x40\xC0\x80", 9), LzwResult::damaged);  // a code without a string
  const Bytes packed = lzw("abababab");
  Bytes strip(5);
  EXPECT_EQ(lzwDecode(packed, strip), LzwResult::longer);
  EXPECT_EQ(strip, bytesOf("ababa"));
}

TEST(TiffStrips, AreUsedUpToTheirLength) {
  const std::string text = strips()[3];
  const Bytes whole = bytesOf(text);
  for (const int compression : {tiffPlain, tiffLzw, tiffDeflate}) {
    StripPacker packer(compression);
    const auto packed = packer.pack(whole);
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

// What a host does that calls the codecs by their names.
TEST(ExportedCodecs, TellHowItWent) {
  const std::string text(5000, 'x');
  const auto* source = reinterpret_cast<const std::uint8_t*>(text.data());
  std::vector<std::uint8_t> packed(5000), strip(5000);
  const std::int32_t length = 5000, level = -1;
  const std::int64_t longLength = length;
  std::int32_t status = -9;

  std::uint32_t size = 5000;
  tiff_deflate(source, &length, packed.data(), &size, &level, &status);
  EXPECT_EQ(status, 0);
  const auto packedLength = static_cast<std::int32_t>(size);
  size = 5000;
  tiff_inflate(packed.data(), &packedLength, strip.data(), &size, &status);
  EXPECT_EQ(std::tuple(status, size), std::tuple(0, 5000));
  EXPECT_EQ(std::string(strip.begin(), strip.end()), text);
  const std::int32_t cut = packedLength - 1;
  tiff_inflate(packed.data(), &cut, strip.data(), &size, &status);
  EXPECT_EQ(status, -3);
  size = static_cast<std::uint32_t>(cut);
  tiff_deflate(source, &length, packed.data(), &size, &level, &status);
  EXPECT_EQ(status, 100);

  std::int32_t lzwSize = 5000;
  tiff_lzw_encode(source, &longLength, nullptr, packed.data(), &lzwSize, &status);
  EXPECT_EQ(status, 1);
  const std::int64_t lzwLength = lzwSize;
  for (const auto& [room, expected] :
       {std::pair{5000, 1}, std::pair{5001, 0}, std::pair{4999, 2}}) {
    const std::int64_t longRoom = room;
    tiff_lzw_decode(packed.data(), &lzwLength, strip.data(), &longRoom, 0, &lzwSize, &status);
    EXPECT_EQ(status, expected) << room;
  }
  lzwSize = 10;
  tiff_lzw_encode(source, &longLength, nullptr, packed.data(), &lzwSize, &status);
  EXPECT_EQ(status, 2);

  const std::int64_t noLength = -1;
  tiff_lzw_encode(source, &noLength, nullptr, packed.data(), &lzwSize, &status);
  EXPECT_EQ(status, 0);
  status = -9;
  tiff_lzw_decode(packed.data(), &noLength, strip.data(), &longLength, 0, &lzwSize, &status);
  EXPECT_EQ(status, 0);
  status = -9;
  tiff_lzw_decode(packed.data(), &lzwLength, strip.data(), &noLength, 0, &lzwSize, &status);
  EXPECT_EQ(status, 0);
  const std::int32_t none = -1;
  tiff_deflate(source, &none, packed.data(), &size, &level, &status);
  EXPECT_LT(status, 0);
  status = 0;
  tiff_inflate(packed.data(), &none, strip.data(), &size, &status);
  EXPECT_LT(status, 0);
}

}  // namespace
}  // namespace vortan::test
