#include "tools/cellmorph/classes.h"

#include <algorithm>

#include "common/control/control_lines.h"
#include "common/files/open_file.h"
#include "common/files/run.h"
#include "common/text/characters.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::cellmorph {
namespace {

// Up to the next comma: spreadsheets write no quotes around blanks. "" when there are quotes, or no
// comma behind the limit.
std::string_view nameBehindComma(std::string_view line) {
  FreeFormatReader reader(line);
  float limit = 0;
  reader.next(limit);
  std::string_view rest = strTrim(line.substr(reader.position()));
  if (!rest.starts_with(',')) return "";
  rest = strTrim(rest.substr(1));
  const bool isQuoted = rest.starts_with('"') || rest.starts_with('\'');
  return isQuoted ? "" : strTrim(rest.substr(0, rest.find(',')));
}

// Columns that are parted by blanks, with commas in their place. A name with blanks has quotes.
std::string partedByCommas(std::string_view line) {
  if (strFindUnquotedComma(line) > 0) return std::string(line);
  std::string columns;
  char quote = '\0';
  for (const char c : strTrim(line)) {
    if (isQuote(c) && (quote == '\0' || c == quote)) quote = quote == '\0' ? c : '\0';
    if (quote != '\0' || (c != ' ' && c != '\t'))
      columns += c;
    else if (!columns.ends_with(','))
      columns += ',';
  }
  return columns;
}

GridClass readClass(std::string_view text, bool colours) {
  GridClass entry;
  if (colours) {
    const std::string line = partedByCommas(text);
    entry.limit = ctlGetReal(line, "limit", 1, -9999.0F);
    entry.name = ctlGetField(line, "name", 2);
    entry.colour = {ctlGetInteger(line, "red", 3, 0), ctlGetInteger(line, "green", 4, 0),
                    ctlGetInteger(line, "blue", 5, 0)};
    return entry;
  }
  if (!readFree(text, entry.limit, entry.name))
    failRun("ERROR - Reading following line in classes file:", joined("\n", text, "\n"));
  if (const std::string_view name = nameBehindComma(text); !name.empty()) entry.name = name;
  entry.name.resize(strTrimRight(entry.name).size());
  return entry;
}

}  // namespace

std::vector<std::string> readClassLines(const std::string& fileName, std::string_view tooMany) {
  InputText file(fileName);
  std::string_view line;
  if (file->readLine(line)) printLine("\nSkipping first line: ", line);
  const bool mayHaveSemicolons = line.find(';') != line.npos && line.find(',') == line.npos;
  std::vector<std::string> lines;
  while (file->readLine(line)) {
    if (strIsBlank(line)) continue;
    if (lines.size() == mostClasses) failRun(tooMany);
    lines.emplace_back(line);
  }
  file.close();
  if (mayHaveSemicolons && !lines.empty() && lines.front().find(';') != std::string::npos)
    failRun(joined("ERROR - The columns of ", fileName, " are separated by \";\"."),
            "        Save it with commas between them, and with decimal points.");
  return lines;
}

std::vector<GridClass> readClasses(const std::string& fileName, bool colours,
                                   const ClassWords& words) {
  printLine("\nGetting ", words.source, " from: ", fileName);
  printLine("Maximum number of ", words.classes, ": ", strFromInt(mostClasses));
  std::vector<GridClass> classes;
  for (const std::string& line :
       readClassLines(fileName, joined("ERROR - Number of ", words.classes, " exceeds maximum.")))
    classes.push_back(readClass(line, colours));
  printLine("\nNumber of ", words.classes, " found: ", strFromInt(std::ssize(classes)));
  for (const GridClass& entry : classes)
    printLine("   up to ", shortestText(entry.limit), ": ", entry.name);

  if (classes.size() < 2) failRun(joined("ERROR - Less than two ", words.classes, " found."));
  if (!std::ranges::is_sorted(classes, {}, &GridClass::limit))
    failRun(joined("ERROR - ", words.Classes, " not in increasing order."));
  return classes;
}

std::size_t classOf(const std::vector<GridClass>& classes, float value) {
  const auto found = std::ranges::lower_bound(classes, value, {}, &GridClass::limit);
  return static_cast<std::size_t>(found - classes.begin());
}

}  // namespace vortan::cellmorph
