#include "common/files/d12.h"

#include <algorithm>

#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::string_view blanks = " \t", separators = " \t,";

// An apostrophe may also stand in a word: O'Brien.
bool beginsText(std::string_view line, std::size_t at) {
  if (line[at] == '\'') return at == 0 || separators.find(line[at - 1]) != line.npos;
  return line[at] == '"';
}

// Where the text that begins there has its closing quote, or else the end of the line. A backslash
// before the last quote belongs to the text: "C:\data\".
std::size_t endOfText(std::string_view line, std::size_t begin) {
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

// The same line with blanks in place of its texts.
std::string withoutTexts(std::string_view line) {
  std::string rest(line);
  for (std::size_t at = 0; at < line.size(); ++at) {
    if (!beginsText(line, at)) continue;
    const std::size_t end = endOfText(line, at);
    std::fill(rest.begin() + static_cast<std::ptrdiff_t>(at),
              rest.begin() + static_cast<std::ptrdiff_t>(end), ' ');
    at = end;
  }
  return rest;
}

std::string_view withoutComment(std::string_view line) {
  constexpr std::string_view comment = "//";
  return line.find(comment) == line.npos ? line : line.substr(0, withoutTexts(line).find(comment));
}

std::string_view trimmed(std::string_view line) {
  const std::size_t begin = std::min(line.find_first_not_of(blanks), line.size());
  return line.substr(begin, line.find_last_not_of(blanks) + 1 - begin);
}

}  // namespace

bool d12ReadLine(FileUnit& file, std::string_view& line) {
  while (file.readLine(line)) {
    line = trimmed(withoutComment(line));
    if (!line.empty()) return true;
  }
  line = {};
  return false;
}

bool d12ReadRow(FileUnit& file, std::string_view& row) {
  return d12ReadLine(file, row) && (row.find('}') == row.npos || d12BlocksOpened(row) >= 0);
}

int d12BlocksOpened(std::string_view line) {
  if (line.find_first_of("{}") == line.npos) return 0;
  const std::string outside = withoutTexts(line);
  return static_cast<int>(std::ranges::count(outside, '{') - std::ranges::count(outside, '}'));
}

bool d12OpensBlock(std::string_view line, std::string_view words) {
  const auto opens = [&](std::string_view text) {
    return text.find('{') != text.npos && strContainsNoCase(text, words);
  };
  return opens(line) && opens(withoutTexts(line));
}

bool d12IsProperty(std::string_view line, std::string_view keyword, std::string_view& value) {
  if (!strEqualNoCase(line.substr(0, keyword.size()), keyword)) return false;
  value = line.substr(keyword.size());
  return value.empty() || std::string_view(" \t\"'").find(value.front()) != value.npos;
}

std::string d12Text(std::string_view value) {
  value = trimmed(value);
  if (value.empty() || !beginsText(value, 0))
    return std::string(value.substr(0, value.find_first_of(separators)));
  const char quote = value.front();
  value = value.substr(1, endOfText(value, 0) - 1);
  std::string text;
  for (std::size_t i = 0; i < value.size(); ++i) {
    const bool isMark = value[i] == '\\' || value[i] == quote;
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
