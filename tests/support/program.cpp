/*
 * Gives tests a scratch folder and runs built programs in it with their standard streams tied to
 * files. runIn stores the input, starts the program inside the test's folder, waits for it and
 * returns its status with both outputs as text. The files a program leaves there can be read,
 * listed or checked until the TemporaryFolder is destroyed. followAdvice takes such a result and
 * runs a command found in its output, in the same folder.
 */
#include "support/program.h"

#include <fcntl.h>
#include <spawn.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace vortan::test {

namespace fs = std::filesystem;

namespace {

std::string fileText(const fs::path& path) {
  std::ostringstream text;
  // A file that can't be opened yields no characters, so the text stays empty and nothing is
  // thrown.
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

fs::path newFolder() {
  std::string pattern = (fs::temp_directory_path() / "vortan-test-XXXXXX").string();
  // mkdtemp replaces the X's in place, so it needs a writable string.
  if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder");
  return fs::canonical(pattern);
}

}  // namespace

TemporaryFolder::TemporaryFolder() : folder_(newFolder()) {}

TemporaryFolder::~TemporaryFolder() {
  // Without an error code remove_all could throw, and a throw from a destructor ends the whole
  // test run.
  std::error_code ignored;
  fs::remove_all(folder_, ignored);
}

std::string TemporaryFolder::path(std::string_view name) const { return (folder_ / name).string(); }

void TemporaryFolder::write(std::string_view name, std::string_view bytes) const {
  fs::create_directories(fs::path(path(name)).parent_path());
  std::ofstream(path(name), std::ios::binary) << bytes;
}

std::string TemporaryFolder::read(std::string_view name) const { return fileText(path(name)); }

std::vector<std::string> TemporaryFolder::names() const {
  std::vector<std::string> names;
  for (const auto& entry : fs::recursive_directory_iterator(folder_)) {
    if (entry.is_regular_file()) names.push_back(fs::relative(entry.path(), folder_).string());
  }
  // A directory is walked in no fixed order; sorting lets two lists be compared.
  std::sort(names.begin(), names.end());
  return names;
}

std::string builtProgram(const std::string& name) { return PROGRAM_FOLDER + name; }
std::string exampleFile(const std::string& name) { return EXAMPLE_FOLDER + name; }

ProgramResult runIn(const TemporaryFolder& folder, const std::string& program,
                    const std::vector<std::string>& arguments, std::string_view input) {
  // A folder of its own keeps the three stream files out of the names() of the test's folder.
  const TemporaryFolder streams;
  streams.write("input", input);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addchdir_np(&actions, folder.path().c_str());
  const int newFile = O_WRONLY | O_CREAT | O_TRUNC;
  posix_spawn_file_actions_addopen(&actions, 0, streams.path("input").c_str(), O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&actions, 1, streams.path("output").c_str(), newFile, 0600);
  posix_spawn_file_actions_addopen(&actions, 2, streams.path("errors").c_str(), newFile, 0600);

  const std::string executable = builtProgram(program);
  // The words point into `executable` and `arguments`, which have to stay unchanged until the
  // program has started.
  std::vector<char*> words{const_cast<char*>(executable.c_str())};
  for (const std::string& argument : arguments)
    words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);

  pid_t process = 0;
  const int failure =
      posix_spawn(&process, executable.c_str(), &actions, nullptr, words.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  // posix_spawn returns the error itself; errno isn't used.
  if (failure != 0) throw std::runtime_error("can't start " + executable);

  int ending = 0;
  waitpid(process, &ending, 0);
  // A program ended by a signal gets the status a shell would give it: signal 11 becomes 139.
  const int status = WIFEXITED(ending) ? WEXITSTATUS(ending) : 128 + WTERMSIG(ending);
  return {status, streams.read("output"), streams.read("errors")};
}

bool followAdvice(const TemporaryFolder& folder, const ProgramResult& run) {
  constexpr std::string_view mark = "This makes a copy that can be read: ";
  const std::size_t begin = run.output.find(mark);
  if (begin == std::string::npos) return false;
  std::string command = run.output.substr(begin + mark.size());
  command.resize(command.find('\n'));
  constexpr std::string_view number = "NUMBER";  // of a system, which the user has to choose
  if (const std::size_t at = command.find(number); at != std::string::npos)
    command.replace(at, number.size(), "28356");
  return std::system(("cd '" + folder.path() + "' && " + command + " >/dev/null").c_str()) == 0;
}

}  // namespace vortan::test
