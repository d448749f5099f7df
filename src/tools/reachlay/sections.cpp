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
#include <cstdint>
#include <set>

#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/about.h"
#include "common/text/characters.h"
#include "common/text/encodings.h"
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

bool isHeading(const SdfLines& lines);

// Rows of numbers, up to the next heading.
template <typename Read>
void readRows(SdfLines& lines, std::string_view reader, const Read& read) {
  while (lines.next()) {
    if (!beginsWithNumber(lines.text()) && isHeading(lines)) return lines.stepBack();
    if (!read(lines.text())) failLine(lines, reader);
  }
}

void GetSdfCutline(SdfLines& lines, SDF_SECTION& section) {
  constexpr std::size_t mostPoints = 100'000;
  std::vector<Point>& line = section.cutLine;
  line.clear();
  readRows(lines, "GetSdfCutline", [&](std::string_view row) {
    Point& point = line.emplace_back();
    return readMeasures(row, point.x, point.y);
  });
  if (line.size() <= mostPoints) return;
  msgWrite(1, joined("ERROR - Exceeeded limit of 100,000 cut lines. Contact ", supportAddress));
  line.resize(mostPoints);
}

void GetSdfnVals(SdfLines& lines, SDF_SECTION& section) {
  section.roughness.clear();
  readRows(lines, "GetSdfnVals", [&](std::string_view row) {
    RoughnessZone& zone = section.roughness.emplace_back();
    return readMeasures(row, zone.start, zone.n);
  });
}

void GetSdfSurfaceLine(SdfLines& lines, SDF_SECTION& section) {
  printFound(lines, "SURFACE LINE");
  section.surface.clear();
  readRows(lines, "GetSdfSurfaceLine", [&](std::string_view row) {
    SurfacePoint& point = section.surface.emplace_back();
    return readMeasures(row, point.place.x, point.place.y, point.z);
  });
}

// "left, 0.25, 12.5"
bool readLevee(const SdfLines& lines, Levee& levee) {
  const std::string_view row = lines.text();
  const std::size_t position = row.find(',') + 1, elevation = row.find(',', position) + 1;
  if (position == 0 || elevation == 0) return false;
  readFree(row.substr(0, position - 1), levee.id);  // it may have none
  if (!readMeasures(row.substr(position, elevation - 1 - position), levee.position)) return false;
  windowsLatin1ToUtf8(levee.id);
  if (strCountNumbers(row.substr(elevation)) > 0)
    return readMeasures(row.substr(elevation), levee.elevation);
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

// "STREAM ID: Creek"
template <std::string SDF_SECTION::*id>
void readId(SdfLines& lines, SDF_SECTION& section) {
  const std::string_view line = lines.text();
  section.*id = strTrim(strTabsToBlanks(line.substr(line.find(':') + 1)));
  windowsLatin1ToUtf8(section.*id);
}

struct Block {
  std::string_view keyword;
  void (*read)(SdfLines& lines, SDF_SECTION& section);
};
constexpr Block blocks[] = {{"STREAM ID:", readId<&SDF_SECTION::streamId>},
                            {"REACH ID:", readId<&SDF_SECTION::reachId>},
                            {"STATION:", readId<&SDF_SECTION::stationText>},
                            {"CUT LINE", GetSdfCutline},
                            {"NVALUES", GetSdfnVals},
                            {"LEVEE POSITIONS", GetSdfLevees},
                            {"SURFACE LINE", GetSdfSurfaceLine}};

const Block* blockAt(const SdfLines& lines) {
  const auto block = std::ranges::find_if(
      blocks, [&](const Block& each) { return lines.beginsWith(each.keyword); });
  return block == std::end(blocks) ? nullptr : block;
}

// Most have a ":".
bool isHeading(const SdfLines& lines) {
  return lines.text().find(':') != std::string_view::npos || lines.beginsWith("END") ||
         blockAt(lines);
}

// ---- Sections

// What a section doesn't say of itself is that of the section before.
void warnOfMissingIds(const SDF_SECTION& section, const std::set<std::string_view>& found) {
  for (const std::string_view id : {"STREAM ID:", "REACH ID:"})
    if (!found.contains(id))
      msgWrite(1, joined("WARNING - Expecting ", id, " on ", section.line),
               joined("          The cross-section is taken for ", section.name(), "."));
}

void reportUnwritten(const SDF_SECTION& section, std::string_view why) {
  msgWrite(1, joined("ERROR - ", why),
           joined("        Cross-section ", section.name(), " on line ", section.line,
                  " isn't written."));
}

bool hasStation(SDF_SECTION& section) {
  std::string& text = section.stationText;
  text = strTrimRight(text.substr(0, text.find('*')));  // "5300.5*" was interpolated
  float station = 0;
  return strReadReal(text, station);
}

}  // namespace

std::vector<SDF_SECTION> readSections(FileUnit& file) {
  SdfLines lines(file);
  std::vector<SDF_SECTION> sections;
  SDF_SECTION section;
  std::set<std::string_view> found;  // blocks of the section
  bool isOpen = false;
  const auto giveUpOpenOne = [&] {
    if (isOpen) reportUnwritten(section, "A cross-section has no end.");
  };
  while (lines.next()) {
    if (lines.beginsWith("BEGIN CROSS-SECTIONS:")) {
      printFound(lines, "BEGIN CROSS-SECTIONS:");
    } else if (lines.beginsWith("CROSS-SECTION:")) {
      printFound(lines, "new cross-section");
      giveUpOpenOne();
      isOpen = true;
      found.clear();
      section = {.streamId = section.streamId, .reachId = section.reachId, .line = lines.number()};
    } else if (isOpen && lines.beginsWith("END:")) {
      printLine("\nEnd of section processing... ");
      isOpen = false;
      warnOfMissingIds(section, found);
      if (hasStation(section))
        sections.push_back(section);
      else
        reportUnwritten(section, "converting station to numeric field");
    } else if (lines.beginsWith("END CROSS-SECTIONS")) {
      printFound(lines, "END CROSS-SECTIONS");
      break;
    } else if (lines.beginsWith("ENDSTREAMNETWORK")) {
      printFound(lines, "ENDSTREAMNETWORK");
    } else if (const Block* block = isOpen ? blockAt(lines) : nullptr) {
      found.insert(block->keyword);
      block->read(lines, section);
    }
  }
  giveUpOpenOne();
  return sections;
}

}  // namespace vortan::reachlay
