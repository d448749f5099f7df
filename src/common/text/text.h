// Text utilities: comparison without regard to case, quotes and tabs, trimming, cleaning, fields.
//
// "Blank" is the space character; letter case is ASCII only; quote characters are " and '.
// Positions are 1-based and 0 means "none". A result that is a string_view lies in its argument.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

// The parts one after the other: joined("Layer ", name, " has no objects.").
template <typename... Parts>
std::string joined(const Parts&... parts) {
  std::string text;
  text.reserve((std::string_view(parts).size() + ... + 0));
  (text.append(std::string_view(parts)), ...);
  return text;
}

// Names in a message: "C1, C2, C3". Where there are more than `most`, it ends in "and 7 more".
std::string listNames(std::span<const std::string_view> names, std::size_t most = 20);

// Comparison. The first three and strIsBlank work in place, without memory of their own: they run
// for every option word and every control-file line.
bool strEqualNoCase(std::string_view a, std::string_view b);
bool strContainsNoCase(std::string_view text, std::string_view key);
bool strIsBlank(std::string_view text);
bool strEqualNoCaseNoBlanks(std::string_view a, std::string_view b);
bool strEqualIgnoreQuotes(std::string_view a, std::string_view b);
// The same for all texts that strEqualNoCase takes for equal.
std::string strKeyNoCase(std::string_view text);
// Rest: what follows the key, as it stands.
bool strAfterKeyword(std::string_view text, std::string_view key, std::string& rest);
bool strInList(std::string_view item, std::span<const std::string> list);
int strListIndex(std::string_view commaSeparatedList, std::string_view item, int notFound);
bool strHasNonAscii(std::string_view text);

// Case and cleaning.
std::string strUpper(std::string_view text);
std::string strLower(std::string_view text);
std::string_view strTrim(std::string_view text);       // no leading and no trailing blanks
std::string_view strTrimRight(std::string_view text);  // no trailing blanks
std::string strRemoveQuotes(std::string_view text);
std::string strRemoveBlanks(std::string_view text);
std::string strRemoveTabs(std::string_view text);
std::string strTabsToBlanks(std::string_view text);
std::string strCollapseBlanks(std::string_view text);
std::string strBlanksToUnderscores(std::string_view text);
std::string strToIdentifier(std::string_view text);
// Replacement '\0' drops the characters instead.
std::string strReplaceNonAlnum(std::string_view text, char replacement);
std::string strDoubleQuotes(std::string_view text);
// Numbers names that are there already, in any case: "a", "a_2". None gets longer than `longest`
// by that.
void strMakeUnique(std::vector<std::string>& names, std::size_t longest = std::string::npos);

// Fields and splitting.
int strCountFields(std::string_view text, std::string_view separator);
std::string_view strField(std::string_view text, std::string_view separator, int number);
bool strSplitAt(std::string_view text, std::string_view separator, std::string& before,
                std::string& after);
std::string_view strAfter(std::string_view text, std::string_view separator);
int strFindUnquotedComma(std::string_view text);
void strPopWord(std::string& word, std::string& text);

// Replacement and fixed lengths.
std::string strReplaceNoCase(std::string_view text, std::string_view pattern,
                             std::string_view replacement);
std::string strReplaceAllNoCase(std::string_view text, std::string_view pattern,
                                std::string_view replacement);
std::string strLeft(std::string_view text, int length);
std::string strRight(std::string_view text, int length);
std::string strReplaceTail(std::string_view text, int count, std::string_view tail);
std::string strPadLeft(std::string_view text, int length, char fill);

// Takes the ending off the name. "#" in it stands for a number of these digits. False when the name
// has another end.
bool takeOffEnding(std::string& name, std::string_view ending,
                   std::string_view digits = "0123456789");

}  // namespace vortan
