/*
 * Converts texts between Latin-1 and UTF-8 and checks which byte sequences pass as UTF-8; input
 * that already is UTF-8 must not be encoded twice.
 */
#include "common/text/conversion.h"

#include <gtest/gtest.h>

namespace vortan {
namespace {

TEST(Conversion, Encodings) {
  EXPECT_EQ(strLatin1ToUtf8("abc "), "abc");
  EXPECT_EQ(strLatin1ToUtf8("\xa0"), "\xc2\xa0");
  EXPECT_EQ(strLatin1ToUtf8("caf\xe9"), "caf\xc3\xa9");
  EXPECT_EQ(strLatin1ToUtf8("caf\xc3\xa9"), "caf\xc3\xa9");

  EXPECT_TRUE(isUtf8("a\xc3\xa9\xe2\x82\xac\xf0\x9f\x8c\x8a"));
  for (const std::string_view text : {"\xc3", "\xc3(", "\xc0\xaf", "\xe0\x80\xaf", "\xed\xa0\x80",
                                      "\xf4\x90\x80\x80", "\xf8\x88\x80\x80\x80", "\x80"})
    EXPECT_FALSE(isUtf8(text)) << text;

  // The euro sign has no place in Latin-1 and a lone E9 byte is no UTF-8; both fail without
  // touching the output.
  std::string latin = "kept";
  EXPECT_FALSE(utf8ToLatin1("\xe2\x82\xac", latin));
  EXPECT_FALSE(utf8ToLatin1("\xe9", latin));
  EXPECT_EQ(latin, "kept");
  EXPECT_TRUE(utf8ToLatin1("caf\xc3\xa9", latin));
  EXPECT_EQ(latin, "caf\xe9");
}

}  // namespace
}  // namespace vortan
