#include "common/text/encodings.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

#include "common/text/text.h"

namespace vortan {
namespace {

// What 0x80 to 0x9F stand for, where the code page differs from Latin-1. The five without a
// character keep their number.
constexpr std::array<char16_t, 32> special = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

void appendUtf8(std::string& text, char32_t character) {
  const auto byte = [&](char32_t value) { text += static_cast<char>(value); };
  if (character < 0x80) return byte(character);
  if (character < 0x800) {
    byte(0xC0 | character >> 6);
  } else {
    if (character < 0x10000) {
      byte(0xE0 | character >> 12);
    } else {
      byte(0xF0 | character >> 18);
      byte(0x80 | (character >> 12 & 0x3F));
    }
    byte(0x80 | (character >> 6 & 0x3F));
  }
  byte(0x80 | (character & 0x3F));
}

constexpr char32_t invalid = 0xffffffff;

// The character that begins at `at`, which moves behind it; `invalid` for bytes that aren't UTF-8.
char32_t nextCharacter(std::string_view text, std::size_t& at) {
  const auto first = static_cast<unsigned char>(text[at++]);
  if (first < 0x80) return first;
  const int more = first >= 0xf0 ? 3 : first >= 0xe0 ? 2 : 1;
  if (first < 0xc2 || first > 0xf4) return invalid;
  char32_t character = first & (0x3fu >> more);
  for (int i = 0; i < more; ++i, ++at) {
    if (at == text.size() || (static_cast<unsigned char>(text[at]) & 0xc0) != 0x80) return invalid;
    character = character << 6 | (static_cast<unsigned char>(text[at]) & 0x3f);
  }
  // Longer than needed, half of a UTF-16 pair, or behind the last character.
  constexpr char32_t least[] = {0, 0x80, 0x800, 0x10000};
  const bool surrogate = character >= 0xd800 && character < 0xe000;
  return character < least[more] || surrogate || character > 0x10ffff ? invalid : character;
}

std::optional<char> windowsByte(char32_t character) {
  if (character >= 0x80 && (character < 0xA0 || character > 0xFF)) {
    const auto found = std::ranges::find(special, character);
    if (found == special.end()) return std::nullopt;
    character = 0x80 + static_cast<unsigned>(found - special.begin());
  }
  return static_cast<char>(character);
}

}  // namespace

bool isUtf8(std::string_view text) {
  for (std::size_t at = 0; at < text.size();)
    if (nextCharacter(text, at) == invalid) return false;
  return true;
}

std::string strLatin1ToUtf8(std::string_view text) {
  std::string result(strTrimRight(text));
  windowsLatin1ToUtf8(result);
  return result;
}

std::string strUtf8ToLocal(std::string_view text) { return strLatin1ToUtf8(text); }

void windowsLatin1ToUtf8(std::string& text) {
  if (!strHasNonAscii(text) || isUtf8(text)) return;
  std::string result;
  for (const char c : text) {
    const unsigned byte = static_cast<unsigned char>(c);
    appendUtf8(result, byte >= 0x80 && byte < 0xA0 ? special[byte - 0x80] : byte);
  }
  text = std::move(result);
}

std::string takeUtf16(std::string& bytes, ByteOrder order) {
  const auto unitAt = [&](std::size_t at) -> char32_t {
    return fromBytes<char16_t>(&bytes[at], order);
  };
  std::string text;
  text.reserve(bytes.size());
  std::size_t at = 0;
  for (; at + 2 <= bytes.size(); at += 2) {
    char32_t character = unitAt(at);
    if (character >= 0xD800 && character < 0xE000) {  // one of a pair
      if (at + 4 > bytes.size()) break;
      const char32_t second = unitAt(at + 2);
      const bool isPair = character < 0xDC00 && second >= 0xDC00 && second < 0xE000;
      character = isPair ? 0x10000 + ((character - 0xD800) << 10) + (second - 0xDC00) : 0xFFFD;
      at += isPair ? 2 : 0;
    }
    appendUtf8(text, character);
  }
  bytes.erase(0, at);
  return text;
}

bool fitsWindowsLatin1(std::string_view text) {
  if (!strHasNonAscii(text) || !isUtf8(text)) return true;
  for (std::size_t i = 0; i < text.size();)
    if (!windowsByte(nextCharacter(text, i))) return false;
  return true;
}

void utf8ToWindowsLatin1(std::string& text) {
  if (!strHasNonAscii(text) || !isUtf8(text)) return;
  std::string result;
  for (std::size_t i = 0; i < text.size();)
    result += windowsByte(nextCharacter(text, i)).value_or('?');
  text = std::move(result);
}

}  // namespace vortan
