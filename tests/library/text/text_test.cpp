#include "library/text/text.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(LibraryText, BlanksAndEnds) {
  EXPECT_EQ(strCollapseBlanks("  a   b  "), " a b");
  EXPECT_EQ(strReplaceTail("name.mif ", 3, "mid"), "name.mid");
  EXPECT_EQ(strReplaceTail("if", 3, "mid"), "mid");
}

TEST(LibraryText, WordsAreTakenOffOneByOne) {
  std::string word, text = "  'my  file' rest of it";
  strPopWord(word, text);
  EXPECT_EQ(word + "|" + text, "my  file|rest of it");
  strPopWord(word, text);
  EXPECT_EQ(word + "|" + text, "rest|of it");
  text = "last";
  strPopWord(word, text);
  EXPECT_EQ(word + "|" + text, "last|");
  strPopWord(word, text);
  EXPECT_EQ(word + "|" + text, "|");
}

}  // namespace vortan
