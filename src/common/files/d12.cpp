#include "common/files/d12.h"

#include <algorithm>

namespace vortan {
namespace {

bool isInQuotes(std::string_view line, std::size_t at) {
  return std::ranges::count(line.substr(0, at), '"') % 2 == 1;
}

std::string_view withoutComment(std::string_view line) {
  std::size_t at = line.find("//");
  while (at != line.npos && isInQuotes(line, at)) at = line.find("//", at + 2);
  return line.substr(0, at);
}

std::string_view trimmed(std::string_view line) {
  constexpr std::string_view blanks = " \t";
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
  return d12ReadLine(file, row) && row.find('}') == row.npos;
}

int d12BlocksOpened(std::string_view line) {
  int opened = 0;
  bool inQuotes = false;
  for (const char c : line) {
    inQuotes ^= c == '"';
    if (!inQuotes) opened += (c == '{') - (c == '}');
  }
  return opened;
}

}  // namespace vortan
