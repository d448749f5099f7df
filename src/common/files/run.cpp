#include "common/files/run.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <new>

#include "common/files/output_file.h"
#include "common/files/questions.h"
#include "common/files/registry.h"
#include "common/gis/exits.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/file.h"

namespace vortan {

const std::string_view versionText = VORTAN_VERSION;
const std::string_view supportAddress = VORTAN_SUPPORT_ADDRESS;

namespace {

std::string startedAs;
void (*exitRoutine)() = nullptr;
bool exitFlag = false;

// Calls what may end the run; the result is the status it ended with.
template <typename Routine>
int statusOf(const Routine& routine) {
  try {
    routine();
    return 0;
  } catch (const RunEnd& end) {
    return end.status;
  } catch (const std::bad_alloc&) {
    msgWrite(1, "ERROR - Could not allocate enough memory (RAM).");
  } catch (const std::exception& problem) {
    msgWrite(1, joined("ERROR - ", problem.what()));
  }
  return 1;
}

}  // namespace

const std::string& programPath() { return startedAs; }

int runProgram(int argc, char** argv, void (*run)(const Arguments& arguments)) {
  startedAs = argc > 0 ? argv[0] : "";
  openClosedStreams();
  watchSignals();
  ENTEX_INIT(1000);
  ENTEX_INSTALL_EXIT_ROUTINE(gisExits);

  int status = statusOf([=] { run(Arguments(argv + std::min(argc, 1), argv + argc)); });
  const int closing = statusOf([status] {
    const OutputsGivenUp failed(status != 0);
    if (!closeOpenFiles()) throw RunEnd{1};
  });
  if (status == 0) status = closing;

  std::string reason;
  if (!consoleIsWhole(reason)) {
    consoleError(joined("ERROR - The console's text could not be written: ", reason, "."));
    if (status == 0) status = 1;
  }
  return status;
}

void ENTEX_EXITS() {
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  int status = registry.useStoredExitStatus ? registry.exitStatus : 0;
  const bool nobodyIsThere = registry.noConsoleMode && !registry.messageBoxMode;
  const std::string_view lastWords = !registry.exitPrompt ? "\nPROCESS EXITING WITHOUT PROMPT\n"
                                     : nobodyIsThere      ? "\nPremature exit."
                                                          : "";
  if (!lastWords.empty()) noteInLog(lastWords);
  if (!registry.keepFilesAtExit) {
    const OutputsGivenUp failed(status != 0);
    if (!closeOpenFiles() && status == 0) status = 1;
  }
  if (lastWords.empty()) {
    ask({Question::Kind::pause, "\nPress Enter to Close\n", "",
         joined("Premature Exit of ", registry.programName, " Simulation ", registry.simulationName,
                "\n\nPress OK to Close Simulation Window")});
  } else {
    printLine(lastWords);
  }
  if (status != 0) ENTEX_SET_HOST_STATUS(-66871011);
  throw RunEnd{status};
}

void ENTEX_PAUSE() {
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  const std::string run = joined(registry.programName, " Simulation ", registry.simulationName);
  ask({Question::Kind::pause, "\nPress Enter to Continue\n",
       "\nSimulation paused, but is exiting due to use of no console option.",
       joined(run, " paused\n\nRefer to Simulation Window\n\n",
              "Press YES to Continue, NO to Exit"),
       BoxStyle::yesNo});
}

void waitForEnter() {
  std::string ignored;
  consoleReadLine(ignored);
}

void ENTEX_INSTALL_EXIT_ROUTINE(void (*routine)()) { exitRoutine = routine; }

void do_exit() {
  if (exitRoutine) {
    exitRoutine();
    return;
  }
  printLine("Should not be here [do_exit no exit subroutine has been assigned] please contact ",
            supportAddress);
  ENTEX_EXITS();
}

void ENTEX_EXIT_WITH_CODE(int status) {
  if (entexRegistry().useStoredExitStatus) entexRegistry().exitStatus = status;
  do_exit();
}

void ENTEX_INSTALL_EXIT_FLAG() {
  exitFlag = false;
  ENTEX_INSTALL_EXIT_ROUTINE([] { exitFlag = true; });
}

bool exitRequested() { return exitFlag; }

void printBuildAndArguments(const Arguments& arguments) {
  std::string count;
  appendFixed(count, static_cast<int>(arguments.size()) + 1, 3);
  printLine("\nBuild: ", versionText, "\n");
  printLine("\nFound", count, " arguments");
}

void ENTEX_SET_HOST_STATUS_POINTER(std::int64_t* status) { entexRegistry().hostStatus = status; }

void ENTEX_SET_HOST_STATUS(std::int64_t value) {
  if (entexRegistry().hostStatus) *entexRegistry().hostStatus = value;
}

void ENTEX_PRINT_HOST_STATUS() {
  if (!entexRegistry().hostStatus) return;
  std::string text;
  appendFixed(text, *entexRegistry().hostStatus, 12);
  printLine(text);
}

namespace {
constexpr std::string_view strayDash = "\xEF\xBF\xBD";
}

bool isOption(std::string_view argument) {
  if (argument.starts_with('-') || argument.starts_with(strayDash)) return true;
  if (!argument.starts_with('/') || argument.find('/', 1) != std::string_view::npos) return false;
  std::error_code failure;
  return !std::filesystem::exists(argument, failure);
}

std::string_view optionWord(std::string_view argument) {
  argument.remove_prefix(argument.starts_with(strayDash) ? strayDash.size() : 1);
  return argument;
}

}  // namespace vortan
