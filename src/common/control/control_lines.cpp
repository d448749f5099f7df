#include "common/control/control_lines.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>

#include "common/control/math.h"
#include "common/control/variables.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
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

// The line from the start of a field on. False when the line has no such field.
bool fieldStart(std::string_view line, std::string_view keyword, int column,
                std::string_view& rest) {
  rest = line;
  for (int skipped = 1; skipped < column; ++skipped) {
    const int comma = strFindUnquotedComma(rest);
    if (comma == 0) return false;
    rest.remove_prefix(static_cast<std::size_t>(comma));
  }
  if (column > 0) return true;

  std::string afterKeyword;
  if (strIsBlank(keyword) || !strAfterKeyword(line, keyword, afterKeyword)) return false;
  rest.remove_prefix(line.size() - afterKeyword.size());
  const std::size_t equals = rest.find('=');
  if (equals == rest.npos) {
    failRun(joined("ERROR 0203 - No \"=\" sign found after keyword \"", keyword, "\"."));
  }
  rest.remove_prefix(equals + 1);
  return true;
}

std::string withoutQuotes(std::string_view field) {
  return std::string(strTrim(strRemoveQuotes(field)));
}

// The whole text must be the number.
bool readWhole(std::string_view text, int& value) {
  if (text.starts_with('+')) text.remove_prefix(1);
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  return error == std::errc() && stop == end;
}

bool readWhole(std::string_view text, float& value) {
  const char* end = text.data() + text.size();
  return parseNumber(text.data(), end, value) == end && std::isfinite(value);
}

template <typename Number>
Number numberField(std::string_view line, std::string_view keyword, int column, Number defaultValue,
                   std::string_view kind) {
  const std::string text = ctlGetField(line, keyword, column);
  if (text.empty()) return defaultValue;
  Number value{};
  if (readWhole(text, value)) return value;

  std::string message = joined("ERROR 0010 - Could not convert \"", text, "\" in column");
  appendFixed(message, column, 3);
  failRun(joined(message, " in line below to ", kind, " value for the ", keyword, " field."),
          joined("Line = ", strTrimRight(line)));
}

// Commands that stand without "==". Each holds all of its words.
bool isBareCommand(std::string_view line) {
  constexpr std::string_view commands[][2] = {
      {"END 1D DOMAIN", ""},
      {"END 2D DOMAIN", ""},
      {"END DEFINE", ""},
      {"END IF", ""},
      {"INTERPOLATE Z", ""},
      {"START 1D DOMAIN", ""},
      {"STOP", ""},
      {"AUTO", "KAVEL CONTROL FILE"},
      {"WRITE CHECK FILE", "ALL"},
      {"WRITE CHECK FILE", "NONE"},
      {"OUTPUT FILE", "ALL"},
      {"OUTPUT FILE", "NONE"},
  };
  const std::string text = strUpper(line);
  const auto holds = [&](std::string_view words) { return text.find(words) != text.npos; };
  return (holds("ELSE") && !holds("ELSE IF")) ||
         std::any_of(std::begin(commands), std::end(commands),
                     [&](const auto& command) { return holds(command[0]) && holds(command[1]); });
}

bool holdsCommand(std::string_view line, std::string_view command, std::string_view name) {
  const std::string wanted = joined(strUpper(command), " ", strUpper(strTrim(name)));
  return strUpper(line).find(wanted) != std::string::npos;
}

}  // namespace

ControlLineOptions& controlLineOptions() {
  static ControlLineOptions options;
  return options;
}

bool ctlReadLine(int unit, std::string& line, bool doMath) {
  std::string_view text;
  FileUnit& file = fileUnit(unit);
  if (!file.readLine(text)) {
    std::string message =
        file.error().empty()
            ? "ERROR 0202 - End-of-file encountered reading text line from file unit number"
            : "ERROR 0201 - Reading text line from file unit number";
    appendFixed(message, unit, 5);
    failRun(message, file.error());
  }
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

bool ctlSplitCommand(std::string_view line, std::string& command, std::string& value) {
  bool accepted = true;
  if (line.find("==") != line.npos) {
    ctlMatchCommand(line, "*", "==", 0, value, command);
    command = strCollapseBlanks(command);
  } else if (isBareCommand(line)) {
    command = strTrim(line);
    value.clear();
  } else {
    const bool isError = controlLineOptions().missingSeparatorIsError;
    msgWrite(1, joined(isError ? "ERROR" : "WARNING", " 0060 - Command line is missing \"==\". "),
             joined("Problematic Line: ", strTrimRight(line)));
    if (isError) failRun();
    accepted = ctlMatchCommand(line, "*", "==", 0, value, command);
  }
  if (strHasNonAscii(value)) value = strUtf8ToLocal(value);
  return accepted;
}

std::string ctlGetField(std::string_view line, std::string_view keyword, int column) {
  std::string_view field;
  if (!fieldStart(line, keyword, column, field)) return {};
  if (const int comma = strFindUnquotedComma(field)) {
    field = field.substr(0, static_cast<std::size_t>(comma) - 1);
  }
  return withoutQuotes(field);
}

std::string ctlGetFieldRest(std::string_view line, std::string_view keyword, int column) {
  std::string_view rest;
  return fieldStart(line, keyword, column, rest) ? withoutQuotes(rest) : std::string();
}

int ctlGetInteger(std::string_view line, std::string_view keyword, int column, int defaultValue) {
  return numberField(line, keyword, column, defaultValue, "an integer");
}

float ctlGetReal(std::string_view line, std::string_view keyword, int column, float defaultValue) {
  return numberField(line, keyword, column, defaultValue, "a real");
}

RESULT_T ctlParseRealColumns(std::string_view line, std::span<bool> found,
                             std::span<float> values) {
  RESULT_T result;
  for (std::size_t i = 0; i < values.size(); ++i) {
    const std::string field = strTabsToBlanks(strField(line, ",", static_cast<int>(i) + 1));
    values[i] = -99.0f;
    found[i] = strReadReal(field, values[i]);
    if (found[i] && strTrim(field).find(' ') != std::string_view::npos) {
      result.setError("Real column has internal spaces.");
    }
  }
  return result;
}

bool ctlHasValue(std::string_view text) {
  return !strIsBlank(text) && !strEqualNoCaseNoBlanks(text, "NONE");
}

bool ctlHasReadGis(std::string_view line, std::string_view name) {
  return holdsCommand(line, "Read MI", name) || holdsCommand(line, "Read GIS", name);
}

bool ctlHasReadMid(std::string_view line, std::string_view name) {
  return holdsCommand(line, "Read MID", name) || holdsCommand(line, "Read RowCol", name);
}

bool ctlHasWriteGis(std::string_view line, std::string_view name) {
  return holdsCommand(line, "Write MI", name) || holdsCommand(line, "Write GIS", name);
}

bool ctlFileInFuture(std::string_view path) {
  std::error_code error;
  const auto written = std::filesystem::last_write_time(findInputFile(path), error);
  return !error && written > std::filesystem::file_time_type::clock::now();
}

int ctlParseBuildId(std::string_view text) {
  text = strTrimRight(text);
  const auto fail = [&](std::string_view what) {
    printLine("Should not be here: unable to convert VORTAN build", what,
              " to integer, build: ", text);
    return -99;
  };
  const auto part = [&](std::size_t start, std::size_t count) {
    return start < text.size() ? text.substr(start, count) : std::string_view();
  };
  if (text.size() <= 9) return fail("");
  int year = 0;
  int month = 0;
  if (!strReadInt(part(7, 4), year)) return fail(" year");
  if (!strReadInt(part(12, 2), month)) return fail(" month");
  const std::string_view release = part(15, 2);
  const bool isRelease = release.size() == 2 && release[0] == 'A';
  return year * 10000 + month * 100 + (isRelease ? release[1] - 'A' + 1 : 0);
}

}  // namespace vortan
