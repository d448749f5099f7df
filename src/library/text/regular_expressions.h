// Regular expressions in the ECMAScript grammar. Positions are 1-based, 0 means "none".
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortan {

enum class RegexCase { sensitive = 0, ignored = 1 };

int strRegexCount(std::string_view pattern, std::string_view text,
                  RegexCase mode = RegexCase::ignored);
// Position of the first character of match n, or of its last one.
int strRegexIndex(std::string_view pattern, std::string_view text, int n,
                  RegexCase mode = RegexCase::ignored, bool atEnd = false);
// The parts of the text between the matches; always n of them, blank where there is none.
std::vector<std::string> strRegexSplit(std::string_view pattern, std::string_view text, int n,
                                       RegexCase mode = RegexCase::ignored,
                                       bool restInLast = false);
std::string strRegexMatch(std::string_view pattern, std::string_view text, int n,
                          RegexCase mode = RegexCase::ignored);
// A blank replacement deletes; "\s" alone stands for one blank.
std::string strRegexReplace(std::string_view pattern, std::string_view text,
                            std::string_view replacement, RegexCase mode = RegexCase::ignored);

}  // namespace vortan
