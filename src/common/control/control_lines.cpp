#include "common/control/control_lines.h"

#include <algorithm>
#include <optional>
#include <stdexcept>
#include <type_traits>

#include "common/control/math.h"
#include "common/control/variables.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

namespace {

// Puts the values of variables in place of <<name>>. A value may hold further names.
void substituteVariables(std::string& line) {
  constexpr int mostSubstitutions = 1000;  // of one line: a variable that names itself never ends
  for (int count = 0;; ++count) {
    const std::size_t start = line.find("<<");
    if (start == line.npos) return;
    const std::size_t end = std::min(line.find(">>", start + 3), line.size());
    const std::string name = strUpper(std::string_view(line).substr(start + 2, end - start - 2));
    const std::string* value = storedVariables().getVariable(name);
    if (!value || count == mostSubstitutions) {
      failRun(joined("ERROR 0015 - Variable \"", name, "\" not defined."),
              joined("Line: ", strTrimRight(line)));
    }
    const std::string rest = end < line.size() ? line.substr(end + 2) : "";
    line = joined(line.substr(0, start), strTrimRight(*value), strTrimRight(rest));
  }
}

std::string_view nextLine(int unit) {
  std::string number;
  appendFixed(number, unit, 5);
  try {
    if (std::string_view line; fileUnit(unit).readLine(line)) return line;
  } catch (const std::runtime_error& problem) {
    failRun("ERROR 0201 - Reading text line from file unit number" + number, problem.what());
  }
  failRun("ERROR 0202 - End-of-file encountered reading text line from file unit number" + number);
}

}  // namespace

ControlLineOptions& controlLineOptions() {
  static ControlLineOptions options;
  static const RunSettings ofRun(options);
  return options;
}

bool ctlReadLine(int unit, std::string& line, bool doMath) {
  const std::string_view text = nextLine(unit);
  if (controlLineOptions().echoLines) printLine(">> ", strTrimRight(text));
  line = strTabsToBlanks(text);
  return !ctlPreprocessLine(line, doMath);
}

bool ctlPreprocessLine(std::string& line, bool doMath) {
  const std::string_view content = strTrim(line);
  const std::size_t comment = content.find_first_of("!#");
  const bool isComment = content.empty() || comment == 0;
  line = std::string(strTrimRight(content.substr(0, comment)));
  if (storedVariables().variableCount() > 0) substituteVariables(line);
  if (!isComment && doMath) mathExpandLine(line, line);
  return isComment;
}

bool ctlMatchCommand(std::string_view line, std::string_view keyword, std::string_view separator,
                     int column, std::string& value, std::string& command) {
  const bool isSearched = !strIsBlank(separator);
  const std::size_t found = isSearched ? line.find(separator) : line.npos;
  if (found != line.npos) {
    command = line.substr(0, found);
    value = line.substr(found + separator.size());
  } else {
    const std::size_t end =
        isSearched && column == 0 ? line.size() : static_cast<std::size_t>(column);
    command = line.substr(0, end);
    value = line.substr(std::min(end, line.size()));
  }
  const bool mayBeBlank = found == line.npos && column == 0;
  return (mayBeBlank || !strIsBlank(command)) &&
         (keyword == "*" || strContainsNoCase(command, keyword));
}

template <typename Number>
Number ctlNumber(std::string_view field, std::string_view line, std::string_view keyword,
                 int column, Number defaultValue) {
  if (field.empty()) return defaultValue;
  if (const std::optional<Number> value = wholeNumber<Number>(field)) return *value;

  constexpr std::string_view kind = std::is_integral_v<Number> ? "an integer" : "a real";
  std::string message = joined("ERROR 0010 - Could not convert \"", field, "\" in column");
  appendFixed(message, column, 3);
  failRun(joined(message, " in line below to ", kind, " value for the ", keyword, " field."),
          joined("Line = ", strTrimRight(line)));
}

template int ctlNumber(std::string_view, std::string_view, std::string_view, int, int);
template float ctlNumber(std::string_view, std::string_view, std::string_view, int, float);

}  // namespace vortan
