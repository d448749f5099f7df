// A .sdf file, as far as it is read. Blank lines and those that begin with "#" say nothing.
//   BEGIN CROSS-SECTIONS:
//     CROSS-SECTION:
//       STREAM ID: Creek
//       REACH ID: Upper
//       STATION: 5300.5*
//       CUT LINE:                 x, y
//         1000.5 , 2000.25
//       NVALUES:                  start of a zone, Manning's n
//         0 , 0.06
//       LEVEE POSITIONS:          name, position, elevation
//         left, 0.25, 12.5
//       SURFACE LINE:             x, y, z
//         1000.5 , 2000.25 , 13.1
//     END:
//   END CROSS-SECTIONS:
#include "tools/reachlay/sections.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/about.h"
#include "common/text/characters.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::reachlay {
namespace {

bool beginsWithNumber(std::string_view line) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t+-."), line.size()));
  return !line.empty() && isDigit(line.front());
}

// All of them have to be there.
template <typename... Numbers>
bool readNumbers(std::string_view text, Numbers&... numbers) {
  ((numbers = std::numeric_limits<Numbers>::quiet_NaN()), ...);
  return readFree(text, numbers...) && !(std::isnan(numbers) || ...);
}

class SdfLines {
 public:
  // The first line only tells which program has written the file.
  explicit SdfLines(FileUnit& file) : file_(file), number_(file.readLine(text_)) {}

  // The next one that says something.
  bool next() {
    while (file_.readLine(text_)) {
      ++number_;
      if (!strIsBlank(text_) && !strTrim(text_).starts_with('#')) return true;
    }
    return false;
  }
  void stepBack() {
    file_.stepBack();
    --number_;
  }
  std::string_view text() const { return text_; }
  std::string number() const { return strFromInt(number_); }
  // Names in the file may hold the words: "NODE NAME:River Bend:".
  bool beginsWith(std::string_view keyword) const {
    const std::size_t start = std::min(text_.find_first_not_of(" \t"), text_.size());
    return strEqualNoCase(text_.substr(start, keyword.size()), keyword);
  }

 private:
  FileUnit& file_;
  std::string_view text_;
  std::int64_t number_;
};

void printFound(const SdfLines& lines, std::string_view what) {
  printLine("\nFound ", what, " on line ", lines.number());
}

[[noreturn]] void failLine(const SdfLines& lines, std::string_view reader) {
  failRun(joined("ERROR - Reading following line in file in sub ", reader),
          joined("\n", strTrimRight(lines.text()), "\n"));
}

// ---- Blocks. Each reader leaves the line behind its block to the next one.

// Rows of numbers. The first line that doesn't begin with one stands behind them.
template <typename Read>
void readRows(SdfLines& lines, std::string_view reader, const Read& read) {
  while (lines.next()) {
    if (!beginsWithNumber(lines.text())) return lines.stepBack();
    if (!read(lines.text())) failLine(lines, reader);
  }
}

void GetSdfCutline(SdfLines& lines, SDF_SECTION& section) {
  constexpr std::size_t mostPoints = 100'000;
  std::vector<Point>& line = section.cutLine;
  line.clear();
  readRows(lines, "GetSdfCutline", [&](std::string_view row) {
    Point& point = line.emplace_back();
    return readNumbers(row, point.x, point.y);
  });
  if (line.size() <= mostPoints) return;
  msgWrite(1, joined("ERROR - Exceeeded limit of 100,000 cut lines. Contact ", supportAddress));
  line.resize(mostPoints);
}

void GetSdfnVals(SdfLines& lines, SDF_SECTION& section) {
  section.roughness.clear();
  readRows(lines, "GetSdfnVals", [&](std::string_view row) {
    RoughnessZone& zone = section.roughness.emplace_back();
    return readNumbers(row, zone.start, zone.n);
  });
}

void GetSdfSurfaceLine(SdfLines& lines, SDF_SECTION& section) {
  printFound(lines, "SURFACE LINE");
  section.surface.clear();
  readRows(lines, "GetSdfSurfaceLine", [&](std::string_view row) {
    SurfacePoint& point = section.surface.emplace_back();
    return readNumbers(row, point.place.x, point.place.y, point.z);
  });
}

// "left, 0.25, 12.5"
bool readLevee(const SdfLines& lines, Levee& levee) {
  const std::string_view row = lines.text();
  const std::size_t position = row.find(',') + 1, elevation = row.find(',', position) + 1;
  if (position == 0 || elevation == 0) return false;
  if (!readFree(row.substr(0, position - 1), levee.id) ||
      !readNumbers(row.substr(position, elevation - 1 - position), levee.position))
    return false;
  if (strCountNumbers(row.substr(elevation)) > 0)
    return readNumbers(row.substr(elevation), levee.elevation);
  msgWrite(1, joined("WARNING - No levee height specified.  Line number: ", lines.number()));
  levee.elevation = noElevation;
  return true;
}

// The next line with a ":" stands behind them.
void GetSdfLevees(SdfLines& lines, SDF_SECTION& section) {
  printFound(lines, "LEVEE POSITIONS");
  section.levees.clear();
  bool isBehind = false;
  while (!isBehind && lines.next()) {
    isBehind = lines.text().find(':') != std::string_view::npos;
    if (!isBehind && !readLevee(lines, section.levees.emplace_back()))
      failLine(lines, "GetSdfLevees");
  }
  const std::size_t count = section.levees.size();
  if (count != 2)
    msgWrite(1, joined("WARNING - ",
                       count == 0   ? "No levee points detected."
                       : count == 1 ? "Only one levee points detected for section."
                                    : "More than two levee points detected for section.",
                       " Line number: ", lines.number()));
  if (isBehind) lines.stepBack();
}

struct Block {
  std::string_view keyword;
  void (*read)(SdfLines& lines, SDF_SECTION& section);
};
constexpr Block blocks[] = {{"CUT LINE", GetSdfCutline},
                            {"NVALUES", GetSdfnVals},
                            {"LEVEE POSITIONS", GetSdfLevees},
                            {"SURFACE LINE", GetSdfSurfaceLine}};

// ---- Sections

// A value that isn't there stays that of the section before.
void readHeader(SdfLines& lines, SDF_SECTION& section) {
  const auto read = [&](std::string_view keyword, std::string_view complaint, std::string& value) {
    if (!lines.next()) return;
    if (lines.beginsWith(keyword))
      value = strTrimRight(lines.text().substr(lines.text().find(':') + 1));
    else
      printLine("\nError Expecting ", complaint, " on ", lines.number());
  };
  read("STREAM ID:", "Stream ID:", section.streamId);
  read("REACH ID:", "REACH ID:", section.reachId);
  read("STATION:", "STATION:", section.stationText);
  std::string& station = section.stationText;
  station = strTrimRight(station.substr(0, station.find('*')));
}

void checkStation(const SDF_SECTION& section) {
  float station = 0;
  if (!strReadReal(section.stationText, station))
    failRun("ERROR - converting station to numeric field", joined("        ", section.name()));
}

void warnUnfinished(const SDF_SECTION& section) {
  msgWrite(1, joined("WARNING - Cross-section ", section.name(), " has no end and isn't written."));
}

}  // namespace

std::vector<SDF_SECTION> readSections(FileUnit& file) {
  SdfLines lines(file);
  std::vector<SDF_SECTION> sections;
  SDF_SECTION section;
  bool isOpen = false;
  while (lines.next()) {
    if (lines.beginsWith("BEGIN CROSS-SECTIONS:")) {
      printFound(lines, "BEGIN CROSS-SECTIONS:");
    } else if (lines.beginsWith("CROSS-SECTION:")) {
      printFound(lines, "new cross-section");
      if (isOpen) warnUnfinished(section);
      isOpen = true;
      section = {section.streamId, section.reachId, section.stationText};
      readHeader(lines, section);
    } else if (isOpen && lines.beginsWith("END:")) {
      printLine("\nEnd of section processing... ");
      checkStation(section);
      sections.push_back(section);
      isOpen = false;
    } else if (lines.beginsWith("END CROSS-SECTIONS") || lines.beginsWith("ENDSTREAMNETWORK")) {
      printFound(lines, lines.beginsWith("END CROSS-SECTIONS") ? "END CROSS-SECTIONS"
                                                               : "ENDSTREAMNETWORK");
      break;
    } else if (isOpen) {
      const auto block = std::ranges::find_if(
          blocks, [&](const Block& each) { return lines.beginsWith(each.keyword); });
      if (block != std::end(blocks)) block->read(lines, section);
    }
  }
  if (isOpen) warnUnfinished(section);
  return sections;
}

}  // namespace vortan::reachlay
