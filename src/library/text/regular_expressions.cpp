/*
 * Counts, finds, splits by and replaces matches of a pattern. All but the replacement start from
 * one list of matches, whose views point into the caller's text, so positions are differences of
 * addresses and the text must outlive the list. Compiling and error reports are in one place: a
 * bad pattern gives an empty list or an unreplaced text.
 */
#include "library/text/regular_expressions.h"

#include <algorithm>
#include <optional>
#include <regex>

#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"

namespace vortan {
namespace {

using Expression = std::basic_regex<char>;

// The standard library calls itself for each character that it matches.
constexpr std::size_t callSize = 2000, usualLength = 1000;

// Runs `work` with the expression; one that doesn't compile is reported and matches nothing.
template <typename Work>
void withExpression(std::string_view pattern, std::string_view text, RegexCase mode, Work work) {
  pattern = strTrimRight(pattern);
  auto flags = Expression::ECMAScript;
  if (mode == RegexCase::ignored) flags |= Expression::icase;
  try {
    const Expression expression(pattern.begin(), pattern.end(), flags);
    // Recursion grows with the text, so a long one runs on a stack of matching size: 3000
    // characters ask for 6,000,000.
    if (text.size() <= usualLength)
      work(expression);
    else
      withStack(text.size() * callSize, [&] { work(expression); });
  } catch (const std::regex_error& error) {
    printLine("regex_error caught: ", error.what());
    if (error.code() == std::regex_constants::error_brack) printLine("The code was error_brack");
  }
}

// Each search sees what the last match left as a text of its own, so "^a" matches "aaa" three
// times. An empty match at the start of such a rest is passed over.
std::vector<std::string_view> matches(std::string_view pattern, std::string_view text,
                                      RegexCase mode) {
  std::vector<std::string_view> found;
  withExpression(pattern, text, mode, [&](const Expression& expression) {
    // Only the end is trimmed, so offsets from the start of the caller's text stay right.
    std::string_view rest = strTrimRight(text);
    std::match_results<std::string_view::const_iterator> match;
    while (!rest.empty() && std::regex_search(rest.begin(), rest.end(), match, expression)) {
      const auto start = static_cast<std::size_t>(match.position());
      const auto length = static_cast<std::size_t>(match.length());
      // An empty match further on counts: "$" in "abc" is found once, at offset 3, while "b*"
      // there gives just "b".
      if (start + length > 0) found.push_back(rest.substr(start, length));
      // At least one character goes each time, or an empty match at the start would be found
      // forever.
      rest.remove_prefix(std::max<std::size_t>(start + length, 1));
    }
  });
  return found;
}

}  // namespace

int strRegexCount(std::string_view pattern, std::string_view text, RegexCase mode) {
  return static_cast<int>(matches(pattern, text, mode).size());
}

int strRegexIndex(std::string_view pattern, std::string_view text, int n, RegexCase mode,
                  bool atEnd) {
  const auto found = matches(pattern, text, mode);
  if (n < 1 || n > static_cast<int>(found.size())) return 0;
  const std::string_view match = found[static_cast<std::size_t>(n) - 1];
  const auto start = static_cast<int>(match.data() - text.data());
  // For "bc" in "abc" the offset is 1, so the first character is at 2 and the last at 1 + 2 = 3.
  return atEnd ? start + static_cast<int>(match.size()) : start + 1;
}

std::vector<std::string> strRegexSplit(std::string_view pattern, std::string_view text, int n,
                                       RegexCase mode, bool restInLast) {
  std::vector<std::string> parts(static_cast<std::size_t>(std::max(n, 0)));
  if (parts.empty()) return parts;
  text = strTrimRight(text);
  const auto found = matches(pattern, text, mode);
  const auto startOf = [&](std::size_t match) {
    // Behind the last match the end of the text stands in for the next one, so the last part runs
    // up to it.
    return match < found.size() ? static_cast<std::size_t>(found[match].data() - text.data())
                                : text.size();
  };
  // A text that begins with a match stands whole in the first part.
  parts[0] = strTrimRight(text.substr(0, startOf(0) > 0 ? startOf(0) : text.size()));
  // Part i lies between matches i - 1 and i. Splitting "a,b,c" at commas into two parts gives "a"
  // and "b", or "a" and "b,c" with restInLast.
  for (std::size_t i = 1; i < parts.size() && i <= found.size(); ++i) {
    const std::size_t begin = startOf(i - 1) + found[i - 1].size();
    const std::size_t end = restInLast && i + 1 == parts.size() ? text.size() : startOf(i);
    parts[i] = strTrimRight(text.substr(begin, end - begin));
  }
  return parts;
}

std::string strRegexMatch(std::string_view pattern, std::string_view text, int n, RegexCase mode) {
  const auto found = matches(pattern, text, mode);
  if (n < 1 || n > static_cast<int>(found.size())) return "";
  return std::string(strTrimRight(found[static_cast<std::size_t>(n) - 1]));
}

std::string strRegexReplace(std::string_view pattern, std::string_view text,
                            std::string_view replacement, RegexCase mode) {
  // "\s" is tested before trimming, as a plain blank would be trimmed away and delete instead. In
  // other replacements "$1" and "$&" insert groups and the match.
  const std::string with(replacement == "\\s" ? " " : strTrimRight(replacement));
  std::string result(strTrimRight(text));
  withExpression(pattern, text, mode, [&](const Expression& expression) {
    // The text is searched as a whole here, not rest by rest: "^a" changes only the first letter
    // of "aaa".
    result = std::regex_replace(result, expression, with);
  });
  result.resize(strTrimRight(result).size());
  return result;
}

}  // namespace vortan
