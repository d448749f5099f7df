/*
 * Splits a SWMM input file into the texts of its sections, and their lines into words and numbers.
 * The constructor of SwmmFile reads the whole file once and gathers the lines under a short key;
 * has and textOf look up the same key. forEachRow then passes line after line through one SwmmRow,
 * whose words are views into the stored text. Values are checked only when a caller asks for them,
 * and a bad one ends the run with its line in the message.
 */
#include "tools/drainlay/input_file.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/files/open_file.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan::drainlay {
namespace {

constexpr std::string_view knownSections[] = {
    "TITLE",       "OPTIONS",     "REPORT",        "FILES",       "RAINGAGES",    "HYDROGRAPHS",
    "EVAPORATION", "TEMPERATURE", "SUBCATCHMENTS", "SUBAREAS",    "INFILTRATION", "LID_CONTROLS",
    "LID_USAGE",   "AQUIFERS",    "GROUNDWATER",   "SNOWPACKS",   "JUNCTIONS",    "OUTFALLS",
    "DIVIDERS",    "STORAGE",     "CONDUITS",      "PUMPS",       "ORIFICES",     "WEIRS",
    "OUTLETS",     "XSECTIONS",   "TRANSECTS",     "LOSSES",      "CONTROLS",     "POLLUTANTS",
    "LANDUSES",    "COVERAGES",   "BUILDUP",       "WASHOFF",     "TREATMENT",    "INFLOWS",
    "DWF",         "PATTERNS",    "RDII",          "LOADINGS",    "CURVES",       "TIMESERIES",
    "MAP",         "POLYGONS",    "COORDINATES",   "VERTICES",    "LABELS",       "SYMBOLS",
    "BACKDROP",    "PROFILES",    "TAGS",          "ADJUSTMENTS", "GWF",          "EVENTS",
    "STREETS",     "INLETS"};

// Both "junctions" and "JUNCTION" give JUNC. Names that agree in their first four letters share
// one text.
std::string keyOf(std::string_view section) { return strUpper(section.substr(0, 4)); }

// The name between the brackets.
std::string_view headerOf(std::string_view line) {
  line.remove_prefix(line.find('[') + 1);
  return strTrim(line.substr(0, line.find_first_of("];")));
}

}  // namespace

SwmmFile::SwmmFile(const std::string& name) {
  InputText file(name);
  std::string beforeSections;
  // Lines ahead of the first header go into a text that is dropped. Later the pointer leads into
  // sections_, and a std::map keeps its elements in place while others are added.
  std::string* section = &beforeSections;
  for (std::string_view line; file->readLine(line);) {
    const std::size_t start = line.find_first_not_of(" \t");
    if (start == std::string_view::npos) continue;
    if (line[start] != '[') {
      // forEachRow relies on this line end after each row, the last included.
      section->append(line) += '\n';
      continue;
    }
    const std::string key = keyOf(headerOf(line));
    if (!std::ranges::count(knownSections, key, keyOf))
      msgWrite(1, joined("WARNING - Unrecognised Section Flag: ", strTrimRight(line)));
    // An unrecognised section is stored all the same, and a repeated header continues the earlier
    // text.
    section = &sections_[key];
  }
  file.close();
  for (auto& [key, text] : sections_) windowsLatin1ToUtf8(text);
}

bool SwmmFile::has(std::string_view section) const { return sections_.contains(keyOf(section)); }

std::string_view SwmmFile::textOf(std::string_view section) const {
  const auto found = sections_.find(keyOf(section));
  return found == sections_.end() ? std::string_view() : found->second;
}

// The line C1 "Main St" 5 ;x gives the words C1, Main St and 5. A quote without its partner runs
// to the end of the data, and a ";" cuts the line even inside quotes.
void SwmmRow::split(std::string_view line) {
  line_ = line;
  words_.clear();
  const std::string_view data = line.substr(0, line.find(';'));
  for (std::size_t at = 0; (at = data.find_first_not_of(" \t", at)) != std::string_view::npos;) {
    const bool isQuoted = data[at] == '"';
    if (isQuoted) ++at;
    const std::size_t end = std::min(data.find_first_of(isQuoted ? "\"" : " \t", at), data.size());
    words_.push_back(data.substr(at, end - at));
    at = end + isQuoted;
  }
}

std::string_view SwmmRow::text(std::size_t column) const {
  if (column >= size())
    refuse(section_.incomplete.empty()
               ? joined("ERROR - Unexpected end of ", section_.row, " line.  Erroneous line is:")
               : section_.incomplete);
  return words_[column];
}

void SwmmRow::refuseValue() const {
  refuse(joined("ERROR - Reading ", section_.row, " line.  Erroneous line is:"));
}

double SwmmRow::real(std::size_t column) const {
  const std::optional<double> value = wholeNumber<double>(text(column));
  if (!value) refuseValue();
  return *value;
}

int SwmmRow::integer(std::size_t column, int otherwise) const {
  const double value = real(column, otherwise);
  // Written as a negation so that NaN is refused too. A fraction is cut off: 2.9 gives 2.
  if (!(std::abs(value) <= std::numeric_limits<int>::max())) refuseValue();
  return static_cast<int>(value);
}

void SwmmRow::refuse(std::string_view message) const {
  failRun(message, strTrimRight(line_), section_.accepted);
}

}  // namespace vortan::drainlay
