#include "library/text/regular_expressions.h"

#include <gtest/gtest.h>

namespace vortan {
namespace {

using Parts = std::vector<std::string>;

TEST(RegularExpressions, MatchesAreCountedAndFound) {
  EXPECT_EQ(strRegexCount("\\.gpkg", "a.GPKG b.gpkg"), 2);
  EXPECT_EQ(strRegexCount("\\.gpkg", "a.GPKG b.gpkg", RegexCase::sensitive), 1);
  EXPECT_EQ(strRegexCount("^a", "aaa"), 3);
  EXPECT_EQ(strRegexCount("a*", "bab"), 1);
  EXPECT_EQ(strRegexIndex("a*", "bab", 1), 2);
  EXPECT_EQ(strRegexIndex("b", "abcb", 2), 4);
  EXPECT_EQ(strRegexIndex("bc", "abcb", 1, RegexCase::ignored, true), 3);
  EXPECT_EQ(strRegexIndex("x", "abc", 1), 0);
  EXPECT_EQ(strRegexIndex("b", "abc", 0), 0);
  EXPECT_EQ(strRegexMatch("\\d+", "ab12cd345", 2), "345");
  EXPECT_EQ(strRegexMatch("\\d+", "ab12cd345", 3), "");
}

TEST(RegularExpressions, SplitAndReplace) {
  EXPECT_EQ(strRegexSplit(";", "a;b;;c", 5), (Parts{"a", "b", "", "c", ""}));
  EXPECT_EQ(strRegexSplit(";", "a;b;;c", 2, RegexCase::ignored, true), (Parts{"a", "b;;c"}));
  EXPECT_EQ(strRegexSplit("\\s*>>\\s*", "f.gpkg >> layer", 2), (Parts{"f.gpkg", "layer"}));
  EXPECT_EQ(strRegexSplit(";", "abc", 2), (Parts{"abc", ""}));
  EXPECT_EQ(strRegexSplit(";", ";a", 2), (Parts{";a", "a"}));
  EXPECT_EQ(strRegexSplit(";", "a", 0), Parts());

  EXPECT_EQ(strRegexReplace("\\s{2,}", "a   b    c", "\\s"), "a b c");
  EXPECT_EQ(strRegexReplace("\\s{2,}", "a   b    c", " "), "abc");
  EXPECT_EQ(strRegexReplace("(\\w)=(\\w)", "a=1", "$2 for $1"), "1 for a");
}

TEST(RegularExpressions, SearchTextsOfAnyLength) {
  const std::string text(200'000, 'a');
  EXPECT_EQ(strRegexIndex("(?:a|b)*c|a+$", text, 1, RegexCase::sensitive, true), 200'000);
  EXPECT_EQ(strRegexReplace("a+", text, "b"), "b");
}

TEST(RegularExpressions, AFaultyPatternMatchesNothing) {
  testing::internal::CaptureStdout();
  EXPECT_EQ(strRegexCount("[a", "a"), 0);
  EXPECT_EQ(strRegexIndex("[a", "a", 1), 0);
  EXPECT_EQ(strRegexReplace("[a", "a", "b"), "a");
  testing::internal::GetCapturedStdout();
}

}  // namespace
}  // namespace vortan
