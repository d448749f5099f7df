// The command line as a table: a keyword and what it does to the program's settings.
//
//   using namespace option;
//   constexpr Option<Settings> options[] = {
//       {"max", set<&Settings::maximum>},
//       {"cd", glued<&Settings::cutOff>},       // -cd0.1
//       {"out", next<&Settings::outputName>},   // -out name
//       {"csv", set<&Settings::format, Format::csv>},
//       {"wl", next<&Settings::waterLevels>, checkWaterLevels},  // a function of the program's own
//   };
//   for (CommandLine line(arguments); line.next();) {
//     if (!line.isOption()) settings.inputs.push_back(line.argument());
//     else if (line.apply(options, settings) != OptionResult::applied) failRun(...);
//   }
//
// A keyword stands at the beginning of the option's word, in any letter case. The first one in the
// table that does is taken, so "cpsd" stands before "cp"; what follows it is a value or is ignored.
// A "?" in a keyword stands for any character.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/run.h"

namespace vortan {

class CommandLine;

template <typename Settings>
struct Option {
  using Effect = void (*)(Settings& settings, CommandLine& line);
  std::string_view keyword;
  Effect effect = nullptr;
  Effect second = nullptr;
  Effect third = nullptr;
};

enum class OptionResult { applied, unknown, unreadable };

class CommandLine {
 public:
  explicit CommandLine(const Arguments& arguments) : arguments_(arguments) {}

  bool next();  // goes to the next argument; false behind the last one
  const std::string& argument() const { return arguments_[current_]; }
  bool isOption() const { return isOption_; }

  template <typename Settings, std::size_t count>
  OptionResult apply(const Option<Settings> (&options)[count], Settings& settings) {
    for (const Option<Settings>& option : options) {
      if (!beginsWith(option.keyword)) continue;
      for (const auto effect : {option.effect, option.second, option.third})
        if (effect && isReadable_) effect(settings, *this);
      return isReadable_ ? OptionResult::applied : OptionResult::unreadable;
    }
    return OptionResult::unknown;
  }

  // For effects:
  std::string_view word() const { return word_; }                          // "cd0.1"
  std::string_view value() const { return word_.substr(keywordLength_); }  // "0.1"
  bool hasNext() const { return following_ < arguments_.size(); }
  // The argument that follows. Ends the run when there is none, or when the word itself has a
  // value.
  const std::string& takeNext();
  void refuseValue() { isReadable_ = false; }

 private:
  bool beginsWith(std::string_view keyword);

  const Arguments& arguments_;
  std::size_t current_ = 0;
  std::size_t following_ = 0;  // behind it and the values taken with it
  std::string_view word_;      // of an option, without its dash
  std::size_t keywordLength_ = 0;
  bool isOption_ = false;
  bool isReadable_ = true;
};

// False when the text holds no value of that type. A list grows by one.
bool readOptionValue(std::string_view text, int& value);
bool readOptionValue(std::string_view text, float& value);
bool readOptionValue(std::string_view text, double& value);
bool readOptionValue(std::string_view text, std::string& value);
bool readOptionValue(std::string_view text, std::vector<std::string>& values);
template <typename Value>
bool readOptionValue(std::string_view text, std::optional<Value>& value) {
  Value read{};
  if (!readOptionValue(text, read)) return false;
  value = read;
  return true;
}

// The usual effects.
namespace option {

template <auto field, auto value = true, typename Settings>
void set(Settings& settings, CommandLine&) {
  settings.*field = value;
}
template <auto field, typename Settings>
void glued(Settings& settings, CommandLine& line) {
  if (!readOptionValue(line.value(), settings.*field)) line.refuseValue();
}
template <auto field, typename Settings>
void next(Settings& settings, CommandLine& line) {
  if (!readOptionValue(line.takeNext(), settings.*field)) line.refuseValue();
}

}  // namespace option

}  // namespace vortan
