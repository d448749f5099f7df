/*
 * Forks the test process, lets the child run the routines with its standard streams on files, and
 * turns its end into a status and two texts. The child works on a copy of memory, so changes to
 * settings there stay out of the test.
 */
#include "common/files/session.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "common/files/run.h"

namespace vortan::test {

namespace {
// The lambda given to runProgram captures nothing, so it finds the current routine here.
const std::function<void()>* routine = nullptr;
}

ProgramResult session(const TemporaryFolder& folder, const std::function<void()>& mainRoutine,
                      std::string_view input) {
  return session(folder, std::vector{mainRoutine}, input);
}

ProgramResult session(const TemporaryFolder& folder, const std::vector<std::function<void()>>& runs,
                      std::string_view input) {
  // Kept apart from the routine's folder, so that tests can count the files there.
  const TemporaryFolder streams;
  streams.write("input", input);
  // Text still in the buffer would be copied by fork and written twice.
  std::fflush(stdout);
  const pid_t process = fork();
  if (process == 0) {
    std::filesystem::current_path(folder.path());
    const bool ready = std::freopen(streams.path("input").c_str(), "r", stdin) &&
                       std::freopen(streams.path("output").c_str(), "w", stdout) &&
                       std::freopen(streams.path("errors").c_str(), "w", stderr);
    char name[] = "session";
    char* words[] = {name, nullptr};
    int status = 0;
    for (const std::function<void()>& run : runs) {
      routine = &run;
      status = runProgram(1, words, [](const Arguments&) { (*routine)(); });
    }
    std::fflush(nullptr);
    // _exit runs no destructors and flushes nothing: the buffers are written just before, and the
    // folders stay for the parent. A status of 99 means that a stream could not be redirected.
    _exit(ready ? status : 99);
  }
  int ending = 0;
  waitpid(process, &ending, 0);
  const int status = WIFEXITED(ending) ? WEXITSTATUS(ending) : 128 + WTERMSIG(ending);
  return {status, streams.read("output"), streams.read("errors")};
}

}  // namespace vortan::test
