#include "common/files/run.h"

#include <exception>
#include <new>

#include "host/console.h"

namespace vortan {

const std::string_view versionText = VORTAN_VERSION;
const std::string_view supportAddress = VORTAN_SUPPORT_ADDRESS;

namespace {
std::string startedAs;
}
const std::string& programPath() { return startedAs; }

int runProgram(int argc, char** argv, void (*run)(const Arguments& arguments)) {
  startedAs = argv[0];
  int status = 0;
  try {
    run(Arguments(argv + 1, argv + argc));
  } catch (const RunEnd& end) {
    status = end.status;
  } catch (const std::bad_alloc&) {
    printLine("ERROR - Could not allocate enough memory (RAM).");
    status = 1;
  } catch (const std::exception& problem) {
    printLine("ERROR - ", problem.what());
    status = 1;
  }
  consoleFlush();
  return status;
}

}  // namespace vortan
