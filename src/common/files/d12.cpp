/*
 * Reads the text files of 12d Model line by line, and converts their numbers, null heights and
 * quoted texts. D12Reader::next() trims a line, lets findBlocks() count its braces and cut its
 * comment, and skips it if nothing is left. keyword(), value() and forRows() work on the state
 * that this leaves: line, brace_, opened_ and depth. The functions for numbers and texts need no
 * reader, but share the rules for quotes with it.
 */
#include "common/files/d12.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "common/text/free_format.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::string_view separators = " \t,";

// An apostrophe may also stand in a word: O'Brien.
bool beginsText(std::string_view line, std::size_t at) {
  if (line[at] == '\'') return at == 0 || separators.find(line[at - 1]) != line.npos;
  return line[at] == '"';
}

// Where the text that begins there has its closing quote, or else the end of the line. A backslash
// before the last quote belongs to the text: "C:\data\".
std::size_t endOfText(std::string_view line, std::size_t begin) {
  // In "a""b" the quote at 2 is followed by one at 3, so the search goes on behind both and ends
  // at 5.
  const char quote = line[begin];
  std::size_t at = begin;
  while ((at = line.find(quote, at + 1)) != line.npos) {
    const std::size_t next = line.find(quote, at + 1);
    if (line[at - 1] == '\\' && next != line.npos) continue;
    if (next != at + 1) return at;
    at = next;  // doubled
  }
  return line.size();
}

std::string_view trimmed(std::string_view line) {
  const auto isBlank = [](char c) { return c == ' ' || c == '\t'; };
  while (!line.empty() && isBlank(line.front())) line.remove_prefix(1);
  while (!line.empty() && isBlank(line.back())) line.remove_suffix(1);
  return line;
}

// Most lines are rows of numbers. A loop that doesn't stop looks at many characters at once.
bool mayHoldBlocks(std::string_view line) {
  int found = 0;
  // '}' comes after '{' in the character set, so one comparison finds both. A line that passes
  // without need costs time, but changes nothing.
  for (const char c : line) found |= (c == '/') | (c >= '{');
  return found != 0;
}

// "0x1.4p+5" is 40.
bool readWord(std::string_view word, double null, double& value) {
  if (strEqualNoCase(word, "null")) {
    value = null;
    return true;
  }
  const bool isNegative = word.starts_with('-');
  // from_chars takes neither a plus nor "0x", so both are removed first. "-0x1.8p+1" gives -3.
  if (isNegative || word.starts_with('+')) word.remove_prefix(1);
  if (!word.starts_with("0x") && !word.starts_with("0X")) return false;
  const char* const end = word.data() + word.size();
  const auto [stop, error] = std::from_chars(word.data() + 2, end, value, std::chars_format::hex);
  if (isNegative) value = -value;
  // Characters left over make it no number: "0x1Fz" fails.
  return stop == end && error == std::errc();
}

}  // namespace

bool D12Reader::next() {
  // The braces of a line count from the following line on, so the line that opens a block still
  // has the depth outside of it.
  depth += opened_;
  opened_ = 0;
  opensBlock = false;
  while (file_.readLine(line)) {
    // Before findBlocks(), as brace_ is a position in the trimmed line.
    line = trimmed(line);
    if (mayHoldBlocks(line)) findBlocks();
    if (!line.empty()) return true;
  }
  line = {};
  return false;
}

void D12Reader::findBlocks() {
  for (std::size_t at = 0; at < line.size(); ++at) {
    if (beginsText(line, at)) {
      // Jumps to the closing quote, so that braces and slashes within the text aren't seen.
      at = endOfText(line, at);
    } else if (line[at] == '{') {
      if (!opensBlock) brace_ = at;
      opensBlock = true;
      ++opened_;
    } else if (line[at] == '}') {
      --opened_;
    } else if (line.substr(at).starts_with("//")) {
      line = trimmed(line.substr(0, at));
    }
  }
}

void D12Reader::forRows(const std::function<void(std::string_view row)>& work) {
  const int outside = depth;
  // A block that is closed on its own line has no rows; without this the lines after it would be
  // looked at.
  if (opened_ < 1) return;
  while (next() && depth + opened_ > outside) work(line);
}

std::string_view D12Reader::keyword() const {
  return line.substr(0, line.find_first_of(" \t\"'{"));
}

std::string_view D12Reader::value() const {
  const std::size_t begin = keyword().size();
  // In "string super {" the keyword has 6 characters and brace_ is 13, which leaves " super ". The
  // keyword ends at the first brace at the latest, so the difference can't be negative.
  return trimmed(line.substr(begin, opensBlock ? brace_ - begin : line.npos));
}

bool D12Reader::is(std::string_view word) const {
  const std::string_view here = keyword();
  return here.size() == word.size() && strEqualNoCase(here, word);
}

bool d12ReadNumbers(std::string_view row, double null, std::span<double> values) {
  FreeFormatReader reader(row);
  // One number at a time, so that a word among them can be tried as "null" or hexadecimal. It
  // stops at the first failure; the values before it are already set.
  return std::ranges::all_of(values, [&](double& value) {
    return reader.nextAll({&value, 1}) || readWord(reader.nextWord(), null, value);
  });
}

bool D12NullHeights::read(std::string_view value) {
  double height = std::numeric_limits<double>::quiet_NaN();
  if (!d12ReadNumbers(value, height, {&height, 1})) return false;
  // A number replaces both defaults: after "null -9999", -999 is a height like others. The word
  // "null" gives NaN and leaves the list as it was.
  if (!std::isnan(height)) heights_ = {height};
  return true;
}

bool D12NullHeights::hold(double height) const {
  return std::isnan(height) || std::ranges::any_of(heights_, [height](double null) {
           return std::abs(height - null) <= 0.001;
         });
}

std::string d12Text(std::string_view value) {
  if (value.empty() || !beginsText(value, 0))
    return std::string(value.substr(0, value.find_first_of(separators)));
  const char quote = value.front();
  // The closing quote is cut off before marks are undone, so a backslash at the very end finds no
  // quote behind it and stays.
  value = value.substr(1, endOfText(value, 0) - 1);
  std::string text;
  for (std::size_t i = 0; i < value.size(); ++i) {
    const bool isMark = value[i] == '\\' || value[i] == quote;
    // Skips the mark and takes the quote after it: both \" and "" become one quote.
    if (isMark && value.substr(i + 1).starts_with(quote)) ++i;
    text += value[i];
  }
  return text;
}

void d12AppendText(std::string& line, std::string_view text) {
  line += '"';
  for (const char c : text) (c == '"' ? line += '\\' : line) += c;
  line += '"';
}

}  // namespace vortan
