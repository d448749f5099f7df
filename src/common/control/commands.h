// A control file as a table: the words of a command and what its line does to the program's
// settings.
//
//   constexpr Command<Settings> commands[] = {
//       {"IDW Exponent", command::value<&Settings::exponent>},  // a list gets one more
//       {"Read Curve", readCurve},  // a function of the program's own: it asks for inputName()
//       {"Maximum Results"},        // known, but nothing to do here
//   };
//   for (ControlLine& line : readControlFile(name))
//     if (line.apply(commands, settings) == CommandResult::unreadable) failRun(...);
//
// The words may stand anywhere in the command, in any letter case and with any blanks between them.
// The first entry of the table whose words do is taken.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/control/command_line.h"

namespace vortan {

class ControlLine;

template <typename Settings>
struct Command {
  std::string_view words;
  void (*effect)(Settings& settings, ControlLine& line) = nullptr;
};

enum class CommandResult { applied, unknown, unreadable };

class ControlLine {
 public:
  ControlLine(std::string_view file, std::string_view text);

  const std::string& text() const { return text_; }        // without its comment
  const std::string& command() const { return command_; }  // what stands before "=="
  const std::string& value() const { return value_; }      // and behind it; without "==" nothing
  std::string fileName() const;  // the value as a name, which may stand in quotes
  // The same for an input. Where there is no such file it is looked for beside the control file, so
  // that a run can be started from any folder.
  std::string inputName() const;
  const std::string& file() const { return file_; }

  template <typename Settings, std::size_t count>
  CommandResult apply(const Command<Settings> (&commands)[count], Settings& settings) {
    for (const Command<Settings>& entry : commands) {
      if (!holds(entry.words)) continue;
      isReadable_ = true;
      if (entry.effect) entry.effect(settings, *this);
      return isReadable_ ? CommandResult::applied : CommandResult::unreadable;
    }
    return CommandResult::unknown;
  }

  // For effects:
  bool holds(std::string_view words) const;          // in the command
  std::string behind(std::string_view words) const;  // "Brick" in "Read Curve Brick"
  bool says(std::string_view word) const;  // the value is this word, in any case, quoted or not
  void refuseValue() { isReadable_ = false; }

 private:
  std::size_t endOf(std::string_view words) const;  // in the command; npos: it doesn't hold them

  std::string file_, text_, command_, value_;
  std::string typedValue_;  // in the encoding of the file
  bool isReadable_ = true;
};

// All lines that hold a command. Tables may go through them one after the other.
std::vector<ControlLine> readControlFile(const std::string& name);

// For programs that go on then.
void warnOfUnknownCommand(const ControlLine& line);

// The usual effects.
namespace command {

template <auto field, typename Settings>
void value(Settings& settings, ControlLine& line) {
  if (!readOptionValue(line.value(), settings.*field)) line.refuseValue();
}

}  // namespace command

}  // namespace vortan
