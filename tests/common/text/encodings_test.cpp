/*
 * Checks how UTF-8 is told from single-byte text and how texts survive storage in the Windows
 * variant of Latin-1, where characters without a code are replaced.
 */
#include "common/text/encodings.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(Encodings, AreToldApart) {
  EXPECT_EQ(strLatin1ToUtf8("abc "), "abc");
  EXPECT_EQ(strLatin1ToUtf8("\xa0"), "\xc2\xa0");
  EXPECT_EQ(strLatin1ToUtf8("caf\xe9"), "caf\xc3\xa9");
  EXPECT_EQ(strLatin1ToUtf8("caf\xc3\xa9"), "caf\xc3\xa9");

  EXPECT_TRUE(isUtf8("a\xc3\xa9\xe2\x82\xac\xf0\x9f\x8c\x8a"));
  // These are cut short, overlong, a surrogate, beyond U+10FFFF, five bytes long or a continuation
  // byte without a start.
  for (const std::string_view text : {"\xc3", "\xc3(", "\xc0\xaf", "\xe0\x80\xaf", "\xed\xa0\x80",
                                      "\xf4\x90\x80\x80", "\xf8\x88\x80\x80\x80", "\x80"})
    EXPECT_FALSE(isUtf8(text)) << text;
}

TEST(Encodings, ShowsWhereItLacksACharacter) {
  const struct {
    std::string utf8, stored, back;
  } cases[] = {{"caf\xc3\xa9", "caf\xe9", "caf\xc3\xa9"},
               {"5 \xe2\x82\xac", "5 \x80", "5 \xe2\x82\xac"},            // the euro sign
               {"\xe2\x89\xa4 1 \xc3\xa9", "? 1 \xe9", "? 1 \xc3\xa9"}};  // no "less or equal"
  for (const auto& row : cases) {
    // A text fits exactly when the round trip gives it back. "Less or equal" is stored as a
    // question mark, which can't be turned back.
    EXPECT_EQ(fitsWindowsLatin1(row.utf8), row.back == row.utf8);
    std::string text = row.utf8;
    utf8ToWindowsLatin1(text);
    EXPECT_EQ(text, row.stored);
    windowsLatin1ToUtf8(text);
    EXPECT_EQ(text, row.back);
  }
}

}  // namespace vortan
