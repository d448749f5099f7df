/*
 * Compares, cleans, splits and rewrites short texts, treating letter case, quotes, tabs and blanks
 * as mostly without meaning. The comparisons share one walker that skips such characters in place,
 * the searches and replacements share one search that ignores case, and the cleaners run through
 * two helpers that convert or erase characters and cut the blanks at the end. No state is kept
 * between calls. Functions that return a view hand back a piece of their argument, so that text
 * must outlive the result; those that write into a caller's string build the new values first,
 * because the input may be a view of it.
 */
#include "common/text/text.h"

#include <algorithm>
#include <set>

#include "common/text/characters.h"

namespace vortan {
namespace {

constexpr char same(char c) { return c; }
constexpr bool isBlank(char c) { return c == ' '; }
constexpr bool isTab(char c) { return c == '\t'; }

// Compares what is left of two texts without the characters that `dropped` names and without blanks
// at their ends.
template <typename Dropped, typename Fold>
bool equalWithout(std::string_view a, std::string_view b, Dropped dropped, Fold fold) {
  // Dropped characters are skipped everywhere, blanks only at both ends, so tab-free "a b" and
  // "ab" differ while " 'A b' " and "a B" are equal under the folding by upper. The skips inside
  // the loop leave blanks alone for that reason. After a mismatch at least one side stands on a
  // character that the final skips can't pass, so the result is false.
  std::size_t i = 0, j = 0;
  const auto skip = [&dropped](std::string_view text, std::size_t& at, bool blanksToo) {
    while (at < text.size() && (dropped(text[at]) || (blanksToo && isBlank(text[at])))) ++at;
  };
  skip(a, i, true);
  skip(b, j, true);
  while (i < a.size() && j < b.size() && fold(a[i]) == fold(b[j])) {
    skip(a, ++i, false);
    skip(b, ++j, false);
  }
  skip(a, i, true);
  skip(b, j, true);
  return i == a.size() && j == b.size();
}

constexpr bool isQuoteOrTab(char c) { return isQuote(c) || isTab(c); }

// Position of the key, 0-based; blanks at the key's end don't count.
std::size_t findNoCase(std::string_view text, std::string_view key, std::size_t from = 0) {
  key = strTrimRight(key);
  // An empty key is found at once, at `from`, even in an empty text. The replacing functions must
  // therefore test for an empty pattern themselves.
  if (key.empty()) return from;
  // Looking for either case of the first character passes quickly over places where no match can
  // begin; the whole key is compared only where one is found.
  const char first[] = {upper(key[0]), lower(key[0])};
  for (;; ++from) {
    from = text.find_first_of(std::string_view(first, 2), from);
    // What is left only gets shorter from here on, so a key that no longer fits ends the search.
    if (from == std::string_view::npos || text.size() - from < key.size())
      return std::string_view::npos;
    if (std::equal(key.begin(), key.end(), text.begin() + static_cast<std::ptrdiff_t>(from),
                   [](char a, char b) { return upper(a) == upper(b); }))
      return from;
  }
}

template <typename Convert>
std::string converted(std::string_view text, Convert convert) {
  std::string result(strTrimRight(text));
  std::transform(result.begin(), result.end(), result.begin(), convert);
  // Trimmed a second time because the conversion itself can make blanks: "a\t" becomes "a " with
  // tabs turned to blanks, and then "a".
  return std::string(strTrimRight(result));
}

template <typename Dropped>
std::string without(std::string_view text, Dropped dropped) {
  std::string result(text);
  std::erase_if(result, dropped);
  // Erasing can bare blanks that a quote or tab had covered, so the end is trimmed afterwards.
  // Leading blanks stay.
  result.resize(strTrimRight(result).size());
  return result;
}

// The next search for a separator starts one character further, so overlapping ones all count.
std::size_t findSeparator(std::string_view text, std::string_view separator, std::size_t from) {
  // An empty separator would be found at every position; here it counts as absent, so the text is
  // one single field.
  return separator.empty() ? std::string_view::npos : text.find(separator, from);
}

}  // namespace

std::string listNames(std::span<const std::string_view> names, std::size_t most) {
  std::string list;
  for (const std::string_view name : names.first(std::min(most, names.size())))
    list += joined(list.empty() ? "" : ", ", name);
  // With five names and `most` 2 the list ends as "C1, C2 and 3 more".
  if (names.size() > most) list += joined(" and ", std::to_string(names.size() - most), " more");
  return list;
}

bool strEqualNoCase(std::string_view a, std::string_view b) {
  return equalWithout(a, b, isQuoteOrTab, upper);
}

bool strEqualNoCaseNoBlanks(std::string_view a, std::string_view b) {
  return equalWithout(
      a, b, [](char c) { return isQuoteOrTab(c) || isBlank(c); }, upper);
}

bool strEqualIgnoreQuotes(std::string_view a, std::string_view b) {
  return equalWithout(a, b, isQuoteOrTab, same);
}

std::string strKeyNoCase(std::string_view text) {
  // The quotes go first and the blanks after them, since blanks may lie inside the quotes: "' ab
  // '" gives "AB". Trimming first would leave them in the key, and it would no longer agree with
  // strEqualNoCase.
  return strUpper(strTrim(without(text, isQuoteOrTab)));
}

bool strContainsNoCase(std::string_view text, std::string_view key) {
  return findNoCase(text, key) != std::string_view::npos;
}

bool strIsBlank(std::string_view text) {
  // Tabs count as blank here, although the trimming functions leave them.
  return text.find_first_not_of(" \t") == std::string_view::npos;
}

bool strAfterKeyword(std::string_view text, std::string_view key, std::string& rest) {
  const std::size_t at = findNoCase(text, key);
  const bool found = at != std::string_view::npos;
  // Built first: the text may lie in `rest`.
  std::string after(found ? text.substr(at + strTrimRight(key).size()) : "");
  rest = std::move(after);
  return found;
}

bool strInList(std::string_view item, std::span<const std::string> list) {
  return std::any_of(list.begin(), list.end(),
                     [item](const std::string& entry) { return strEqualNoCase(item, entry); });
}

int strListIndex(std::string_view commaSeparatedList, std::string_view item, int notFound) {
  // The loop ends once only blanks are left, so an empty item is found between two commas but not
  // behind the last one: "" is number 2 in "a,,b" and `notFound` in "a,".
  for (int number = 1; !strIsBlank(commaSeparatedList); ++number) {
    const std::size_t comma = std::min(commaSeparatedList.find(','), commaSeparatedList.size());
    if (strEqualNoCase(commaSeparatedList.substr(0, comma), item)) return number;
    commaSeparatedList.remove_prefix(std::min(comma + 1, commaSeparatedList.size()));
  }
  return notFound;
}

bool strHasNonAscii(std::string_view text) {
  // A plain char may be signed, and bytes from 128 on would then be negative; the cast makes the
  // comparison work either way.
  return std::any_of(text.begin(), text.end(),
                     [](char c) { return static_cast<unsigned char>(c) >= 128; });
}

std::string strUpper(std::string_view text) { return converted(text, upper); }
std::string strLower(std::string_view text) { return converted(text, lower); }

std::string_view strTrim(std::string_view text) {
  // A text of blanks only gives npos, which the minimum turns into its whole length, so nothing is
  // left.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return strTrimRight(text);
}

std::string_view strTrimRight(std::string_view text) {
  // When there is nothing but blanks, npos + 1 wraps around to 0 and the result is empty.
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string strRemoveQuotes(std::string_view text) { return without(text, isQuote); }
std::string strRemoveBlanks(std::string_view text) { return without(text, isBlank); }
std::string strRemoveTabs(std::string_view text) { return without(text, isTab); }

std::string strTabsToBlanks(std::string_view text) {
  return converted(text, [](char c) { return isTab(c) ? ' ' : c; });
}

std::string strCollapseBlanks(std::string_view text) {
  std::string result(strTrimRight(text));
  const auto bothBlank = [](char a, char b) { return isBlank(a) && isBlank(b); };
  // A run of blanks at the begin shrinks to one but does not vanish: "  a  b " becomes " a b".
  result.erase(std::unique(result.begin(), result.end(), bothBlank), result.end());
  return result;
}

std::string strBlanksToUnderscores(std::string_view text) {
  const std::string result = converted(text, [](char c) { return isBlank(c) ? '_' : c; });
  return result.empty() ? "Blank" : result;
}

std::string strToIdentifier(std::string_view text) {
  const std::string result = without(text, [](char c) { return !isAlnum(c) && c != '_'; });
  return result.empty() ? "X" : result;
}

std::string strReplaceNonAlnum(std::string_view text, char replacement) {
  // Continuation bytes of UTF-8 are dropped before the conversion, so a character of several bytes
  // gives at most one replacement and not one for each byte.
  const auto isFurtherByte = [](char c) { return (c & 0xC0) == 0x80; };  // of one character
  const std::string result = replacement == '\0'
                                 ? without(text, [](char c) { return !isAlnum(c); })
                                 : converted(without(text, isFurtherByte), [replacement](char c) {
                                     return isAlnum(c) ? c : replacement;
                                   });
  return result.empty() ? "X" : result;
}

std::string strDoubleQuotes(std::string_view text) {
  std::string result;
  for (const char c : strTrimRight(text)) result.append(c == '"' ? 2 : 1, c);
  return result;
}

void strMakeUnique(std::vector<std::string>& names, std::size_t longest) {
  // Holds the names given so far in upper case, so "a" and "A" clash. Only names further ahead in
  // the list are known: "a", "a", "a_2" become "a", "a_2", "a_2_2".
  std::set<std::string> taken;
  for (std::string& name : names) {
    const std::string wanted = name;
    for (int number = 2; !taken.insert(strUpper(name)).second; ++number) {
      const std::string ending = "_" + std::to_string(number);
      // Each try starts again from the wanted name, cut to make room for the ending: with
      // `longest` 5 a second "River" becomes "Riv_2".
      name = wanted.substr(0, longest - std::min(longest, ending.size())) + ending;
    }
  }
}

int strCountFields(std::string_view text, std::string_view separator) {
  if (strIsBlank(text)) return 0;
  int count = 1;
  for (std::size_t at = findSeparator(text, separator, 0); at != std::string_view::npos;
       at = findSeparator(text, separator, at + 1))
    ++count;
  return count;
}

// A field begins behind the first character of the separator before it: callers that split at "&&"
// drop the second one themselves.
std::string_view strField(std::string_view text, std::string_view separator, int number) {
  if (number < 1) return {};
  std::size_t begin = 0;
  std::size_t end = findSeparator(text, separator, 0);
  for (; number > 1; --number) {
    // A missing field gives the same empty view as an empty one; strCountFields, which steps
    // through the separators in the same way, tells them apart.
    if (end == std::string_view::npos) return {};
    begin = end + 1;
    end = findSeparator(text, separator, begin);
  }
  // For the last field `end` is npos, and the huge length that results reaches to the end of the
  // text.
  return strTrim(text.substr(begin, end - begin));
}

bool strSplitAt(std::string_view text, std::string_view separator, std::string& before,
                std::string& after) {
  const std::size_t at = findSeparator(text, separator, 0);
  const bool found = at != std::string_view::npos;
  // Built first: the text may lie in one of the results.
  std::string head(strTrim(text.substr(0, at)));
  std::string tail(found ? strTrim(text.substr(at + separator.size())) : "");
  before = std::move(head);
  after = std::move(tail);
  return found;
}

std::string_view strAfter(std::string_view text, std::string_view separator) {
  const std::size_t at = findSeparator(text, separator, 0);
  return at == std::string_view::npos ? std::string_view()
                                      : strTrimRight(text.substr(at + separator.size()));
}

int strFindUnquotedComma(std::string_view text) {
  // The quote character that is open, or '\0' outside quotes. The other kind is plain text
  // meanwhile: in "it's",b with its double quotes the comma is found at 7. An open quote that
  // never closes hides all commas behind it.
  char quote = '\0';
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (!quote) {
      if (c == ',') return static_cast<int>(i) + 1;
      if (isQuote(c)) quote = c;
    } else if (isQuote(c)) {
      // A doubled quote inside quotes does not close them; both characters are passed in one go.
      const bool doubled = i + 1 < text.size() && text[i + 1] == c;
      if (doubled)
        ++i;
      else if (c == quote)
        quote = '\0';
    }
  }
  return 0;
}

void strPopWord(std::string& word, std::string& text) {
  const std::string_view all = strTrim(text);
  bool quoted = false;
  std::size_t end = 0;
  // Blanks inside quotes don't end the word: 'New York' 5 gives the word New York and leaves 5.
  for (; end < all.size() && (quoted || !isBlank(all[end])); ++end) {
    if (!isQuote(all[end])) continue;
    const bool doubled = quoted && end + 1 < all.size() && all[end + 1] == all[end];
    if (doubled)
      ++end;
    else
      quoted = !quoted;
  }
  std::string first(strTrim(strRemoveQuotes(all.substr(0, end))));
  // `all` is a view of `text`, so the rest is copied out before `text` is overwritten.
  std::string rest(strTrim(all.substr(std::min(end, all.size()))));
  word = std::move(first);
  text = std::move(rest);
}

std::string strReplaceNoCase(std::string_view text, std::string_view pattern,
                             std::string_view replacement) {
  pattern = strTrimRight(pattern);
  std::string result(strTrimRight(text));
  const std::size_t at = findNoCase(result, pattern);
  if (pattern.empty() || at == std::string::npos) return result;
  return result.replace(at, pattern.size(), strTrimRight(replacement));
}

// Occurrences that a replacement creates together with its neighbours are replaced as well, unless
// the replacement holds the pattern itself.
std::string strReplaceAllNoCase(std::string_view text, std::string_view pattern,
                                std::string_view replacement) {
  pattern = strTrimRight(pattern);
  replacement = strTrimRight(replacement);
  std::string result(strTrimRight(text));
  if (pattern.empty()) return result;
  // Where the replacement holds the pattern, as in "a" to "aa", searching it again would never
  // end, so the search goes on behind it.
  const bool holdsPattern = strContainsNoCase(replacement, pattern);
  for (std::size_t at = 0; (at = findNoCase(result, pattern, at)) != std::string::npos;) {
    result.replace(at, pattern.size(), replacement);
    // Otherwise it steps back by one character less than the pattern, as far as a new occurrence
    // can reach to the left: taking "ab" out of "aabb" at 1 leaves "ab", which is found at 0.
    at = holdsPattern ? at + replacement.size() : at - std::min(at, pattern.size() - 1);
  }
  return result;
}

std::string strLeft(std::string_view text, int length) {
  // Cut first and trimmed after, so the result can be shorter than asked: 3 characters of "ab cd"
  // give "ab". A negative length counts as 0.
  return std::string(strTrimRight(text.substr(0, static_cast<std::size_t>(std::max(length, 0)))));
}

std::string strRight(std::string_view text, int length) {
  // Trimmed before counting, so the characters are those up to the last one that is no blank.
  text = strTrimRight(text);
  const std::size_t count = std::min(static_cast<std::size_t>(std::max(length, 0)), text.size());
  return std::string(text.substr(text.size() - count));
}

std::string strReplaceTail(std::string_view text, int count, std::string_view tail) {
  text = strTrimRight(text);
  const std::size_t removed = static_cast<std::size_t>(std::max(count, 0));
  // A count beyond the length leaves the tail alone; a negative one removes nothing.
  return joined(text.substr(0, text.size() - std::min(removed, text.size())), strTrimRight(tail));
}

std::string strPadLeft(std::string_view text, int length, char fill) {
  text = strTrim(text);
  const std::size_t width = static_cast<std::size_t>(std::max(length, 0));
  // Text that is longer than the width is kept whole: "7" at 3 with '0' gives "007", "1234" stays.
  return joined(std::string(width - std::min(width, text.size()), fill), text);
}

bool takeOffEnding(std::string& name, std::string_view ending, std::string_view digits) {
  // Only the first "#" stands for a number; a further one behind it must be in the name as it is.
  const std::size_t number = ending.find('#');
  const std::string_view end = ending.substr(number == ending.npos ? 0 : number + 1);
  if (!name.ends_with(end)) return false;
  std::string rest = name.substr(0, name.size() - end.size());
  if (number != ending.npos) {
    // Takes all digits in a row and wants at least one. "_#" on "a_12" leaves "a_", and the call
    // below takes off "_" to give "a".
    const std::size_t left = rest.find_last_not_of(digits) + 1;
    if (left == rest.size()) return false;
    rest.resize(left);
    if (!takeOffEnding(rest, ending.substr(0, number))) return false;
  }
  // The name changes only now that every part has matched; each false return leaves it as it was.
  name = std::move(rest);
  return true;
}

}  // namespace vortan
