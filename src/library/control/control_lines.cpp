/*
 * Takes control file lines apart into commands, values, fields and numbers. ctlSplitCommand works
 * on a whole line, while the ctlGet functions share fieldStart, which finds where a field begins
 * and hands back a view into the caller's line. ctlGetField cuts that view at the next comma,
 * ctlGetFieldRest keeps it to the end, and the number readers pass ctlGetField's text on to
 * ctlNumber. Nothing is kept between calls.
 */
#include "library/control/control_lines.h"

#include <algorithm>
#include <filesystem>

#include "common/control/control_lines.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

namespace {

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
  // The words may stand anywhere in the line. ELSE IF doesn't count as ELSE, so without "==" it
  // leads to message 0060 in ctlSplitCommand.
  return (holds("ELSE") && !holds("ELSE IF")) ||
         std::any_of(std::begin(commands), std::end(commands),
                     [&](const auto& command) { return holds(command[0]) && holds(command[1]); });
}

// The blank after the command is part of the wanted text even when the name is empty, so "Read MI"
// isn't found in a "Read MID" line. Several blanks in the line where one is wanted prevent a
// match.
bool holdsCommand(std::string_view line, std::string_view command, std::string_view name) {
  const std::string wanted = joined(strUpper(command), " ", strUpper(strTrim(name)));
  return strUpper(line).find(wanted) != std::string::npos;
}

// The line from the start of a field on. False when the line has no such field.
bool fieldStart(std::string_view line, std::string_view keyword, int column,
                std::string_view& rest) {
  rest = line;
  // strFindUnquotedComma counts from 1 and gives 0 for no comma, so removing that many characters
  // takes the comma too: column 2 of "ab,c" drops 3 and leaves "c".
  for (int skipped = 1; skipped < column; ++skipped) {
    const int comma = strFindUnquotedComma(rest);
    if (comma == 0) return false;
    rest.remove_prefix(static_cast<std::size_t>(comma));
  }
  if (column > 0) return true;

  std::string afterKeyword;
  if (strIsBlank(keyword) || !strAfterKeyword(line, keyword, afterKeyword)) return false;
  // afterKeyword is a copy, so its length alone marks the place in the line. This needs it to be
  // the unaltered tail of the line.
  rest.remove_prefix(line.size() - afterKeyword.size());
  // A missing keyword just means no field, but a keyword without "=" ends the run.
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

}  // namespace

// Only the branch for a missing "==" can return false: there ctlMatchCommand decides, after the
// message.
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

// A field that isn't there arrives at ctlNumber as "", the same as a blank one.
int ctlGetInteger(std::string_view line, std::string_view keyword, int column, int defaultValue) {
  return ctlNumber(ctlGetField(line, keyword, column), line, keyword, column, defaultValue);
}

float ctlGetReal(std::string_view line, std::string_view keyword, int column, float defaultValue) {
  return ctlNumber(ctlGetField(line, keyword, column), line, keyword, column, defaultValue);
}

// `found` must be at least as long as `values`, whose length sets how many columns are read. An
// error doesn't stop the loop, so later columns are still filled.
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

// A file whose time can't be read counts as not in the future. The comparison uses the file clock
// because its epoch may differ from the system clock's.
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
    // substr throws when it starts beyond the end, which a text of 10 or 11 characters would cause
    // for the month.
    return start < text.size() ? text.substr(start, count) : std::string_view();
  };
  if (text.size() <= 9) return fail("");
  int year = 0;
  int month = 0;
  if (!strReadInt(part(7, 4), year)) return fail(" year");
  if (!strReadInt(part(12, 2), month)) return fail(" month");
  const std::string_view release = part(15, 2);
  // "AB" adds 2, so 2027-03-AB gives 20270000 + 300 + 2. Without a release of two characters that
  // starts with A, 0 is added.
  const bool isRelease = release.size() == 2 && release[0] == 'A';
  return year * 10000 + month * 100 + (isRelease ? release[1] - 'A' + 1 : 0);
}

}  // namespace vortan
