/*
 * Checks helpers for comparing, searching, cleaning, splitting and replacing text, mostly with
 * tables of inputs and expected results. Blanks at the end of a text mostly don't count, letter
 * case is folded for ASCII alone, and positions and field numbers start at 1. Some helpers write
 * their result into the string they read from, and the tests use them that way too.
 */
#include "common/text/text.h"

#include <gtest/gtest.h>

#include <array>

namespace vortan {
namespace {

TEST(Text, Equality) {
  const struct {
    std::string_view a, b;
    bool noCase, noBlanks, ignoreQuotes;
  } cases[] = {
      {"-B", "-b", true, true, false},        {" ' Tif '", "TIF", true, true, false},
      {"\"-b\"\t", "-b", true, true, true},   {"A B", "AB", false, true, false},
      {"A 'b'  ", "\tA b", true, true, true}, {"' \t\"", "", true, true, true},
      {"ab", "abc", false, false, false},     {"ab \tc", "ab", false, false, false},
      {"\xe9", "\xc9", false, false, false},  // letter case is ASCII only
  };
  for (const auto& c : cases) {
    EXPECT_EQ(strEqualNoCase(c.a, c.b), c.noCase) << c.a << "|" << c.b;
    // Equality must not depend on the order of the two texts, and the keys must agree exactly when
    // the texts are equal. strEqualIgnoreQuotes still respects letter case, so "-B" and "-b"
    // differ there.
    EXPECT_EQ(strEqualNoCase(c.b, c.a), c.noCase) << c.b << "|" << c.a;
    EXPECT_EQ(strKeyNoCase(c.a) == strKeyNoCase(c.b), c.noCase) << c.a << "|" << c.b;
    EXPECT_EQ(strEqualNoCaseNoBlanks(c.a, c.b), c.noBlanks) << c.a << "|" << c.b;
    EXPECT_EQ(strEqualIgnoreQuotes(c.a, c.b), c.ignoreQuotes) << c.a << "|" << c.b;
  }
}

TEST(Text, Containment) {
  EXPECT_TRUE(strContainsNoCase("Output == x", "output"));
  EXPECT_TRUE(strContainsNoCase("abc", "  "));
  // Blanks at the end of the sought text are dropped, those at its start are not. In "x aab" the
  // search has to start again at the second a after its first try fails.
  EXPECT_TRUE(strContainsNoCase("x aab", "AB "));
  EXPECT_FALSE(strContainsNoCase("abc", " abc"));
  EXPECT_FALSE(strContainsNoCase("ab", "abc"));

  std::string rest = "Set Zero == 5";
  // The input and the output are the same string here, so the result must not be built over text
  // still being read. Without a match the output is emptied.
  EXPECT_TRUE(strAfterKeyword(rest, "zero", rest));
  EXPECT_EQ(rest, " == 5");
  EXPECT_FALSE(strAfterKeyword("Set Zero == 5", "one", rest));
  EXPECT_EQ(rest, "");

  const std::array<std::string, 2> list = {"asc", "'FLT'"};
  EXPECT_TRUE(strInList("flt", list));
  EXPECT_FALSE(strInList("tif", list));
  // A text that isn't found gives the last argument. An empty one isn't found even where the list
  // has an empty entry.
  EXPECT_EQ(strListIndex("asc,\tFlt,tif", "flt", -1), 2);
  EXPECT_EQ(strListIndex("asc,flt,", "", -1), -1);
  EXPECT_EQ(strListIndex("", "flt", 7), 7);

  EXPECT_TRUE(strIsBlank(" \t "));
  // The length is given because a view made from the literal alone would end before the null
  // character and be empty.
  EXPECT_FALSE(strIsBlank(std::string_view("\0", 1)));
  EXPECT_TRUE(strHasNonAscii("caf\xc3\xa9"));
  EXPECT_FALSE(strHasNonAscii("cafe\x7f"));
}

TEST(Text, Cleaning) {
  // The signs next to the letters in ASCII, such as the at sign and the brackets, must not change
  // with the letter case. Results meant as names are never left empty: "---" becomes "X" and
  // blanks become "Blank". A null as the replacement removes characters.
  const struct {
    std::string result;
    std::string_view expected;
  } cases[] = {
      {strUpper("aZ\xe9{ "), "AZ\xe9{"},
      {strLower("aZ@[ "), "az@["},
      {std::string(strTrim("   x  ")), "x"},
      {std::string(strTrim("   ")), ""},
      {std::string(strTrimRight("  x ")), "  x"},
      {strRemoveQuotes("'a \"b\" '"), "a b"},
      {strRemoveBlanks(" a b "), "ab"},
      {strRemoveTabs("a\tb\t"), "ab"},
      {strTabsToBlanks("a\tb\t"), "a b"},
      {strCollapseBlanks("  a   b  "), " a b"},
      {strBlanksToUnderscores(" a b "), "_a_b"},
      {strBlanksToUnderscores("  "), "Blank"},
      {strToIdentifier("1 a-b_"), "1ab_"},
      {strToIdentifier("---"), "X"},
      {strReplaceNonAlnum("a b_c", '_'), "a_b_c"},
      {strReplaceNonAlnum("a b_c", '\0'), "abc"},
      {strReplaceNonAlnum("", '_'), "X"},
      {strDoubleQuotes("say \"a\" 'b'"), "say \"\"a\"\" 'b'"},
  };
  for (const auto& c : cases) EXPECT_EQ(c.result, c.expected);
}

TEST(Text, Fields) {
  // Empty fields between separators count, but a blank text has no fields at all.
  EXPECT_EQ(strCountFields("a,b,,c", ","), 4);
  EXPECT_EQ(strCountFields("a===b", "=="), 3);
  EXPECT_EQ(strCountFields(" \t", ","), 0);
  EXPECT_EQ(strCountFields("abc", ","), 1);

  const struct {
    std::string_view text, separator;
    int number;
    std::string_view expected;
  } cases[] = {
      {"a, b ,c", ",", 2, "b"},
      {"a, b ,c", ",", 3, "c"},
      {"a, b ,c", ",", 4, ""},
      {"a, b ,c", ",", 0, ""},
      {"a,", ",", 2, ""},
      {"x.gpkg && t1 && t2", "&&", 1, "x.gpkg"},
      {"x.gpkg && t1 && t2", "&&", 2, "& t1"},
  };
  // Fields come without the blanks around them. Number 0 and numbers past the last field give an
  // empty text, which can't be told from an empty field.
  for (const auto& c : cases)
    EXPECT_EQ(strField(c.text, c.separator, c.number), c.expected) << c.text << c.number;

  std::string before, after = " Command == value == 2 ";
  // The split is at the first separator, so the second "==" stays in the rest. Without one, the
  // whole text goes to the first part and the second is emptied.
  EXPECT_TRUE(strSplitAt(after, "==", before, after));
  EXPECT_EQ(before, "Command");
  EXPECT_EQ(after, "value == 2");
  EXPECT_FALSE(strSplitAt(" End", "==", before, after));
  EXPECT_EQ(before + "|" + after, "End|");
  EXPECT_EQ(strAfter("a>> b", ">>"), " b");
  EXPECT_EQ(strAfter("a", ">>"), "");
}

TEST(Text, QuotedParts) {
  // The result counts from 1, and 0 means none. A doubled quote stays inside the quoted part, and
  // an apostrophe within double quotes opens nothing. An unclosed quote hides the commas behind
  // it.
  EXPECT_EQ(strFindUnquotedComma("a,'b',c"), 2);
  EXPECT_EQ(strFindUnquotedComma("a 'b,',c"), 7);
  EXPECT_EQ(strFindUnquotedComma("\"a\"\",\",b"), 7);
  EXPECT_EQ(strFindUnquotedComma("\"it's, \",b"), 9);
  EXPECT_EQ(strFindUnquotedComma("'open, b"), 0);

  std::string word, text = "  'my  file' rest of it";
  // Each call takes one word off the front, without its quotes but with the blanks inside them.
  // Once the text is used up the word is empty.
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

TEST(Text, Replacement) {
  // strReplaceNoCase changes just the first match, and a blank search text changes nothing.
  // strReplaceAllNoCase looks again at what it has replaced: "aaaab" shrinks to "aaab", "aab" and
  // "ab". When the new text contains the sought one it must go on behind it, or it would never
  // end. A text shorter than the tail is replaced as a whole, and padding never shortens.
  const struct {
    std::string result;
    std::string_view expected;
  } cases[] = {
      {strReplaceNoCase("Old name old", "OLD", "new"), "new name old"},
      {strReplaceNoCase("Old name", "xyz", "new"), "Old name"},
      {strReplaceNoCase("Old name", " ", "new"), "Old name"},
      {strReplaceAllNoCase("a<N>b<n>", "<n>", "12"), "a12b12"},
      {strReplaceAllNoCase("aaaab", "aa", "a"), "ab"},      // found again after a replacement
      {strReplaceAllNoCase("x.x", "x", "<X>"), "<X>.<X>"},  // comes to an end
      {strLeft("abc", 2), "ab"},
      {strLeft("abc", 9), "abc"},
      {strRight("abc  ", 2), "bc"},
      {strRight("abc", 9), "abc"},
      {strReplaceTail("name.mif ", 3, "mid"), "name.mid"},
      {strReplaceTail("if", 3, "mid"), "mid"},
      {strPadLeft("42", 5, '0'), "00042"},
      {strPadLeft("123456", 5, '0'), "123456"},
  };
  for (const auto& c : cases) EXPECT_EQ(c.result, c.expected);
}

}  // namespace
}  // namespace vortan
