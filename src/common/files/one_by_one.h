// A run that converts its inputs one by one.
//
// It goes on after an input that is missing, refused or broken, names them at the end and gives
// status 1. An operation that combines its inputs calls failRun instead.
//
//   OneByOne inputs;
//   for (const std::vector<std::string>& group : inputs.find(patterns, outputNamesOf))
//     for (const std::string& name : group) inputs.convert(name, [&] { convertFile(name); });
//   inputs.finish(settings.batch);
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/claims.h"

namespace vortan {

class OneByOne {
 public:
  // The names of the outputs that an input has. "*" stands for what only the input itself tells.
  using OutputNames = std::function<std::vector<std::string>(const std::string& input)>;
  // The files that each name or pattern stands for. Where there is none, it is noted as missing.
  // What an earlier run has made of the others is left out: it has such a name, and the rule lets
  // the run replace it.
  std::vector<std::vector<std::string>> find(const std::vector<std::string>& patterns,
                                             const OutputNames& outputNames, const KeepRule& keeps);
  // When the work fails, what it has opened is closed, its unfinished outputs are given up and the
  // input is noted with the reason.
  void convert(const std::string& input, const std::function<void()>& work);
  void note(std::string_view input, std::string_view reason);
  void noteMissing(const std::string& name);
  [[noreturn]] void finish(bool batch, std::string_view lastWords = "\nFinished.");

 private:
  std::vector<std::string> findFiles(const std::string& pattern);

  std::vector<std::string> failures_;
};

}  // namespace vortan
