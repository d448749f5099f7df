// Control files: one "command == value" a line, comments after "!" or "#", <<name>> variables and
// $Math( expression ) terms. What can't be read ends the run with a numbered ERROR.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

struct ControlLineOptions {
  bool echoLines = false;                // each line that is read, on the console
  bool missingSeparatorIsError = false;  // for ctlSplitCommand (library/control/control_lines.h)
};
ControlLineOptions& controlLineOptions();

// Reads the next line, cleaned, in the encoding of its file. False for a blank or comment line.
// Test for the end of the file first: reading past it is an error.
bool ctlReadLine(int unit, std::string& line, bool doMath = true);
// Cuts comments and puts in variables and $Math values. True for a blank or comment line.
bool ctlPreprocessLine(std::string& line, bool doMath = true);

// Splits a line at the separator; where there is none, behind `column` characters, or, with column
// 0, not at all: the line is then the command. True when the command holds the keyword; "*" takes
// any command.
bool ctlMatchCommand(std::string_view line, std::string_view keyword, std::string_view separator,
                     int column, std::string& value, std::string& command);

// The number in a field of the line; the default stands in for a blank one.
template <typename Number>  // int, float
Number ctlNumber(std::string_view field, std::string_view line, std::string_view keyword,
                 int column, Number defaultValue);

}  // namespace vortan
