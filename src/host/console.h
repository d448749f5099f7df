// The console: text out, lines in. What a program prints goes through here, so that a prompt always
// follows what was printed before it and a long run writes in large blocks.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// Standard streams that the caller has closed (`>&-`) lead nowhere from now on. Otherwise the next
// file to be opened would take their place, and the console's text.
void openClosedStreams();

void consoleWrite(std::string_view text);
// Shows what was written so far. Needed only before long work on an unfinished line.
void consoleFlush();
// False, with the system's reason, when text was lost. A reader who went away (`| head`) loses
// nothing that he wants.
bool consoleIsWhole(std::string& reason);
void consoleError(std::string_view line);
// The next line of the user's input, without its end. False when input has ended.
bool consoleReadLine(std::string& line);
bool consoleHasKeyboard();  // otherwise that input is a file's or another program's text

// Prints whole lines, each behind one blank.
void printIndented(std::string_view lines);

template <typename... Parts>
void print(const Parts&... parts) {
  (consoleWrite(parts), ...);
}

template <typename... Parts>
void printLine(const Parts&... parts) {
  (consoleWrite(parts), ...);
  consoleWrite("\n");
}

}  // namespace vortan
