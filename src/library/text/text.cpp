/*
 * Edits texts by blanks, words and ends, trimming trailing blanks from what it is given before it
 * works on it.
 */
#include "library/text/text.h"

#include <algorithm>

#include "common/text/characters.h"
#include "common/text/encodings.h"
#include "common/text/text.h"

namespace vortan {

std::string strCollapseBlanks(std::string_view text) {
  std::string result(strTrimRight(text));
  const auto bothBlank = [](char a, char b) { return a == ' ' && b == ' '; };
  // Only neighbouring blanks merge, so a leading run still leaves one blank.
  result.erase(std::unique(result.begin(), result.end(), bothBlank), result.end());
  return result;
}

void strPopWord(std::string& word, std::string& text) {
  const std::string_view all = strTrim(text);
  bool quoted = false;
  std::size_t end = 0;
  // The word ends at the first blank outside quotes; a quote that is never closed takes the whole
  // rest.
  for (; end < all.size() && (quoted || all[end] != ' '); ++end) {
    if (!isQuote(all[end])) continue;
    // A doubled quote inside quotes is stepped over as a pair and doesn't close them.
    const bool doubled = quoted && end + 1 < all.size() && all[end + 1] == all[end];
    if (doubled)
      ++end;
    else
      quoted = !quoted;
  }
  // Both results are built before either is assigned, because the view looks into the text being
  // replaced.
  std::string first(strTrim(strRemoveQuotes(all.substr(0, end))));
  std::string rest(strTrim(all.substr(std::min(end, all.size()))));
  word = std::move(first);
  text = std::move(rest);
}

std::string strReplaceTail(std::string_view text, int count, std::string_view tail) {
  text = strTrimRight(text);
  // A negative count removes nothing, and one beyond the length removes everything.
  const std::size_t removed = static_cast<std::size_t>(std::max(count, 0));
  return joined(text.substr(0, text.size() - std::min(removed, text.size())), strTrimRight(tail));
}

std::string strUtf8ToLocal(std::string_view text) { return strLatin1ToUtf8(text); }

}  // namespace vortan
