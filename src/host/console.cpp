#include "host/console.h"

#include <cstdio>

namespace vortan {

void consoleWrite(std::string_view text) { std::fwrite(text.data(), 1, text.size(), stdout); }

void consoleFlush() { std::fflush(stdout); }

void consoleError(std::string_view line) {
  std::fflush(stdout);
  std::fwrite(line.data(), 1, line.size(), stderr);
  std::fputc('\n', stderr);
}

bool consoleReadLine(std::string& line) {
  std::fflush(stdout);
  line.clear();
  int character;
  while ((character = std::getchar()) != EOF && character != '\n') {
    line.push_back(static_cast<char>(character));
  }
  if (!line.empty() && line.back() == '\r') line.pop_back();
  return character != EOF || !line.empty();
}

}  // namespace vortan
