// A run that converts its inputs one by one.
//
// It goes on after an input that is missing, refused or broken, names them at the end and gives
// status 1. An operation that combines its inputs calls failRun instead.
//
//   OneByOne inputs;
//   for (const std::string& name : names) inputs.convert(name, [&] { convertFile(name); });
//   inputs.finish(settings.batch);
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

class OneByOne {
 public:
  // When the work fails, what it has opened is closed, its unfinished outputs are given up and the
  // input is noted with the reason.
  void convert(const std::string& input, const std::function<void()>& work);
  void note(std::string_view input, std::string_view reason);
  void noteMissing(const std::string& name);
  [[noreturn]] void finish(bool batch, std::string_view lastWords = "\nFinished.");

 private:
  std::vector<std::string> failures_;
};

}  // namespace vortan
