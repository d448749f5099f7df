// What most tests need: an empty folder that vanishes afterwards, and a run of a built program in
// it.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace vortan::test {

class TemporaryFolder {
 public:
  TemporaryFolder();
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  std::string path(std::string_view name = {}) const;  // absolute
  void write(std::string_view name, std::string_view bytes) const;
  std::string read(std::string_view name) const;  // "" when there is no such file
  bool has(std::string_view name) const { return std::filesystem::exists(path(name)); }
  std::vector<std::string> names() const;  // of all files in it, sorted

 private:
  std::filesystem::path folder_;
};

struct ProgramResult {
  int status;
  std::string output;  // standard output
  std::string errors;  // standard error

  bool printed(std::string_view text) const { return output.find(text) != std::string::npos; }
};

// The places of a built program and of an example file.
std::string builtProgram(const std::string& name);
std::string exampleFile(const std::string& name);

// Runs a program of build/bin in the folder; `input` is what the user types.
ProgramResult runIn(const TemporaryFolder& folder, const std::string& program,
                    const std::vector<std::string>& arguments, std::string_view input = {});

// Runs the command that a program has printed, which makes a readable copy. False when there is
// none, or when it fails.
bool followAdvice(const TemporaryFolder& folder, const ProgramResult& run);

}  // namespace vortan::test
