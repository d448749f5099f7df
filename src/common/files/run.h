// The start and the end of a run.
//
// There are two ends: failRun and finishRun. Both throw RunEnd, which runProgram catches once
// around each program's main routine. So files, databases and half-written outputs are cleaned up
// by their own destructors, and a test can end a run without ending itself. Never let it pass
// through a C library's callback or out of a parallel loop.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "common/text/about.h"

namespace vortan {

struct RunEnd {
  int status;
  std::string reason = {};     // of a failure; it has been shown
  std::string lastWords = {};  // shown when everything is closed
  bool pause = false;          // then waits at "Press Enter to Close"
  bool keepsOutputs = false;   // though it failed: what is still open is whole
};

using Arguments = std::vector<std::string>;  // without the program's own name
// What an empty variable is in a script that Windows made. As the value of an option it is an empty
// one, elsewhere nothing.
constexpr std::string_view emptyVariable = "\r";

// The word of an option: "out" for "-out" and for "/out". Nothing when the argument is none:
// options begin with "-" (or with the three bytes EF BF BD that stand for a dash), or with "/" when
// there is no second one and no file has that name.
std::optional<std::string_view> optionWord(std::string_view argument);

// What main() returns: the status that the run ended with. Running out of memory and other
// exceptions are reported here and give 1. So does a run that went on after an ERROR message.
int runProgram(int argc, char** argv, void (*run)(const Arguments& arguments));
const std::string& programPath();  // as the program was started

// Variables that a run changes for itself alone. A program that links the suite may go on with
// another one: runProgram puts back what it found.
//
//   std::string overviewResample = "NEAREST";
//   const RunSettings ofRun(overviewResample);
class RunSettings {
 public:
  template <typename... Variables>
  explicit RunSettings(Variables&... variables) {
    keep([&variables..., found = std::tuple<Variables...>(variables...)](bool begins) mutable {
      if (begins)
        found = std::tie(variables...);
      else
        std::tie(variables...) = found;
    });
  }

 private:
  static void keep(std::function<void(bool begins)> keeper);  // called again when the run ends
};

// The run can't go on: shows the message, gives up every output that isn't finished and waits for
// Enter, in batch mode too. Status 1.
[[noreturn]] void failRun(std::string_view text, std::string_view line2 = {},
                          std::string_view line3 = {});
[[noreturn]] void failRun();  // the message has been written
// For errors that don't wait for Enter.
[[noreturn]] void failRunAtOnce(std::string_view text, std::string_view line2 = {});
// For what can't happen: "Should not be here [routine] - please contact ...".
[[noreturn]] void shouldNotBeHere(std::string_view routine);

// The run did its work: closes grids and layers, then files, shows the last words and waits for
// Enter unless the run is a batch. Status 0, unless closing fails: then the run has failed.
[[noreturn]] void finishRun(bool batch, std::string_view lastWords = {});

// Does a piece of work that may fail while the run goes on, and closes what it has opened. False,
// with the reason, when it has failed: its unfinished outputs are then given up. The caller has no
// layer or grid open.
bool succeeds(const std::function<void()>& work, std::string& reason);

// How the tables of open grids and layers, which stand above this folder, take part in the end. The
// routine closes all that is open. When one fails, it is dropped first; the call is then repeated
// for the others. The first and the last tell of the run: they keep their outputs when it fails.
enum class OpenThings { messageLayers, grids, layers, projectFiles };
void closeAtEndOfRun(OpenThings things, void (*close)());

// Waits for Enter; the end of input counts as Enter.
void ENTEX_PAUSE();
void warnAndPause(std::string_view text, std::string_view line2 = {});

// The first lines of several programs: the build and how many words the command line holds, the
// program's own name included.
void printBuildAndArguments(const Arguments& arguments);

}  // namespace vortan
