/*
 * Steers the terminal with escape sequences and derives the user's folders from environment
 * variables. Title and window orders share one helper, which sends nothing unless standard output
 * is a terminal. The log folder builds on the data folder.
 */
#include "library/host/terminal.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "common/text/about.h"
#include "host/console.h"

namespace vortan {

namespace {

// Terminals take their orders as sequences between the text, which the console keeps names from.
bool order(std::string_view begin, std::string_view text = {}, std::string_view end = {}) {
  // Text printed earlier has to leave the console's buffer before the sequence goes straight to
  // stdout.
  consoleFlush();
  if (isatty(STDOUT_FILENO) == 0) return false;
  std::fwrite(begin.data(), 1, begin.size(), stdout);
  consoleWrite(text);
  std::fwrite(end.data(), 1, end.size(), stdout);
  consoleFlush();
  return true;
}

}  // namespace

void VNFREECONSOLE() {
  consoleFlush();
  // Standard output goes last: if one of the others fails, the chain stops and the warning below
  // can still be seen.
  const bool freed = std::freopen("/dev/null", "r", stdin) &&
                     std::freopen("/dev/null", "w", stderr) &&
                     std::freopen("/dev/null", "w", stdout);
  if (!freed) {
    printLine("WARNING 0620 - Issue freeing console. Please contact ", supportAddress);
  }
}

bool VNSETCONSOLETITLE(std::string_view title) { return !order("\033]0;", title, "\a"); }

bool VNSETCONSOLEWINDOW(int top, int left, int bottom, int right) {
  char sequence[80];
  // Both edges are included: top 0 and bottom 24 make 25 rows. Four numbers of at most 11
  // characters fit the buffer easily.
  std::snprintf(sequence, sizeof sequence, "\033[3;%d;%dt\033[8;%d;%dt", left, top,
                bottom - top + 1, right - left + 1);
  return !order(sequence);
}

bool VNDATAFOLDER(std::string& folder) {
  folder.clear();
  const char* programData = std::getenv("PROGRAMDATA");
  if (!programData || !*programData) {
    printLine("WARNING 0621 - Unable to get location of program data.  Return status: 1");
    return false;
  }
  folder = std::string(programData) + "/VORTAN";
  return true;
}

bool VNUSERLOGFOLDER(std::string& folder) {
  const char* user = std::getenv("USERNAME");
  if (!user) user = std::getenv("USER");
  // The data folder is asked for first, so its warning appears even when the user is unknown too.
  // With PROGRAMDATA=/data and user u1 the result is /data/VORTAN/log/u1.
  if (!VNDATAFOLDER(folder) || !user || !*user) {
    folder = "Do not use";
    return false;
  }
  folder += std::string("/log/") + user;
  return true;
}

}  // namespace vortan
