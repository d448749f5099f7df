/*
 * Converts UTF-8 to the Windows code page and back, where a character that the page lacks becomes
 * a question mark for good.
 */
#include "common/gis/code_page.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(WindowsLatin1, ShowsWhereItLacksACharacter) {
  const struct {
    std::string utf8, stored, back;
  } cases[] = {{"caf\xc3\xa9", "caf\xe9", "caf\xc3\xa9"},
               {"5 \xe2\x82\xac", "5 \x80", "5 \xe2\x82\xac"},            // the euro sign
               {"\xe2\x89\xa4 1 \xc3\xa9", "? 1 \xe9", "? 1 \xc3\xa9"}};  // no "less or equal"
  for (const auto& row : cases) {
    // A text fits exactly when the round trip gives it back unchanged.
    EXPECT_EQ(fitsWindowsLatin1(row.utf8), row.back == row.utf8);
    std::string text = row.utf8;
    utf8ToWindowsLatin1(text);
    EXPECT_EQ(text, row.stored);
    windowsLatin1ToUtf8(text);
    EXPECT_EQ(text, row.back);
  }
}

}  // namespace vortan
