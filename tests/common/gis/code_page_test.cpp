#include "common/gis/code_page.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(WindowsLatin1, IsUsedWhereItHasEveryCharacter) {
  const std::pair<std::string, std::string> cases[] = {
      {"caf\xc3\xa9", "caf\xe9"},
      {"5 \xe2\x82\xac", "5 \x80"},                             // the euro sign
      {"\xe2\x89\xa4 1 \xc3\xa9", "\xe2\x89\xa4 1 \xc3\xa9"}};  // no "less or equal"
  for (const auto& [utf8, stored] : cases) {
    std::string text = utf8;
    utf8ToWindowsLatin1(text);
    EXPECT_EQ(text, stored);
    windowsLatin1ToUtf8(text);
    EXPECT_EQ(text, utf8);
  }
}

}  // namespace vortan
