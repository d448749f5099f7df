// The start and the end of a run.
//
// A run ends by throwing RunEnd, which runProgram catches once around each program's main routine:
// so files, databases and half-written outputs are cleaned up by their own destructors, and a test
// can end a run without ending itself. Never let it pass through a C library's callback or out of a
// parallel loop.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

struct RunEnd {
  int status;
};

using Arguments = std::vector<std::string>;  // without the program's own name

// What main() returns: the status that the run ended with. Running out of memory and unexpected
// exceptions are reported here and give 1.
int runProgram(int argc, char** argv, void (*run)(const Arguments& arguments));
const std::string& programPath();  // as the program was started

// Ends the run with its stored status (1 until a program's normal end stores 0), after closing
// every open unit and the prompt "Press Enter to Close".
[[noreturn]] void ENTEX_EXITS();
void ENTEX_PAUSE();
// Waits for Enter without a text of its own; end of input counts as Enter.
void waitForEnter();

// The exit hook: calls the installed exit routine, which every program sets to gisExits.
void ENTEX_INSTALL_EXIT_ROUTINE(void (*routine)());
void do_exit();
void ENTEX_EXIT_WITH_CODE(int status);
// For embedding programs: do_exit only raises the flag and returns.
void ENTEX_INSTALL_EXIT_FLAG();
bool exitRequested();
// Their variable that receives -66871011 when the run fails.
void ENTEX_SET_HOST_STATUS_POINTER(std::int64_t* status);
void ENTEX_SET_HOST_STATUS(std::int64_t value);
void ENTEX_PRINT_HOST_STATUS();

extern const std::string_view versionText;     // "2027.0.0"
extern const std::string_view supportAddress;  // after "Please contact"

// The first lines of several programs: the build and how many words the command line holds, the
// program's own name included.
void printBuildAndArguments(const Arguments& arguments);

// Whether an argument is an option: it begins with "-" (or with the three bytes EF BF BD that stand
// for a dash), or with "/" when it holds no second one and no file has that name.
bool isOption(std::string_view argument);
// The option's word without its dash.
std::string_view optionWord(std::string_view argument);

}  // namespace vortan
