#include "host/console.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

namespace vortan {

namespace {

int firstFailure = 0;  // of writing, as errno

void note(bool written) {
  if (!written && firstFailure == 0) firstFailure = errno;
}

}  // namespace

void openClosedStreams() {
  int lowestFree;
  do {
    lowestFree = open("/dev/null", O_RDWR);
  } while (lowestFree >= 0 && lowestFree <= STDERR_FILENO);
  close(lowestFree);
}

void consoleWrite(std::string_view text) {
  note(std::fwrite(text.data(), 1, text.size(), stdout) == text.size());
}

void printIndented(std::string_view lines) {
  while (!lines.empty()) {
    const std::size_t length = lines.find('\n') + 1;
    print(" ", lines.substr(0, length));
    lines.remove_prefix(length);
  }
}

void consoleFlush() { note(std::fflush(stdout) == 0); }

bool consoleIsWhole(std::string& reason) {
  consoleFlush();
  if (firstFailure == 0 || firstFailure == EPIPE) return true;
  reason = std::strerror(firstFailure);
  return false;
}

void consoleError(std::string_view line) {
  consoleFlush();
  std::fwrite(line.data(), 1, line.size(), stderr);
  std::fputc('\n', stderr);
}

bool consoleReadLine(std::string& line) {
  consoleFlush();
  line.clear();
  int character;
  while ((character = std::getchar()) != EOF && character != '\n') {
    line.push_back(static_cast<char>(character));
  }
  if (!line.empty() && line.back() == '\r') line.pop_back();
  return character != EOF || !line.empty();
}

bool consoleHasKeyboard() { return isatty(STDIN_FILENO); }

}  // namespace vortan
