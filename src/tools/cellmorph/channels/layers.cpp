// The layers of the network, of the cross-sections and of their samples.
#include <algorithm>
#include <cmath>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/geometry/measures.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"

namespace vortan::cellmorph {
namespace {

// Names the tables of cross-sections and writes the layers of channels, of sections and of their
// samples. nameTables fills Source and tableFile in the sections, and the section and check layers
// copy Source into their records, so it has to run before them. Channels and sections from several
// input layers share one vector, and file_index picks those that belong in the layer being
// written.
std::string_view nwk_pen_clause(std::string_view type) {
  if (strEqualNoCase(type, "S")) return "   Pen (2,59,255)";
  return strEqualNoCase(type, "X") ? "   Pen (2,3,16711680)" : "";
}

// The extra fields stand last and in the order in which addBendiness adds their values. Change
// both together.
FeatureWriter xs_nwk_template(const std::string& name, const NetworkOutput& output) {
  std::vector<GisField> fields = networkFields(output.layout);
  if (output.bendiness)
    for (const char* field : {"Actual_Len", "Min_Len", "Sinuosity_Index"})
      fields.push_back({field, GisFieldType::real});
  return {name, "L", fields};
}

// Compares the length along the channel with the straight distance between its ends. The line
// (0,0), (3,4), (6,0) has length 10 and distance 6, so an index of 1.667. A closed channel has
// distance 0 and gets no index, which avoids a division by zero.
void addBendiness(GisRecord& record, const XS_CHANNEL_TYPE& channel) {
  const double length = chainagesAlong(channel.line).back();
  const double shortest = segmentLength(channel.line.front(), channel.line.back());
  const int decimals = decimalsForSteps(channel.step, 3);
  record.add({length, 10, decimals});
  record.add({shortest, 10, decimals});
  if (shortest > 0) record.add({length / shortest, 10, 3});
}

// The section's line with the point where it crosses a branch.
std::vector<Point> lineOf(const XS_SECTION_TYPE& section) {
  std::vector<Point> line = section.line;
  if (!section.crossed) return line;
  const Point p = section.crossed->position;
  // The index of the vertex that ends the crossed segment. findCrossing makes it at least 1, so
  // the vertex before it exists. The point goes in between the two, unless it coincides with one
  // of them, which would double a vertex.
  const std::size_t after = section.crossed->sectionVertex;
  if (point_distance(line[after - 1], p) > 0 && point_distance(line[after], p) > 0)
    line.insert(line.begin() + static_cast<std::ptrdiff_t>(after), p);
  return line;
}

// How tables of any run begin. Surveyed ones may have the same heading.
std::vector<std::string> beginningsOfTables() {
  // Two headings with four forms of a first chainage of 0 make eight beginnings. The forms are 8
  // characters wide with 3 to 6 decimals, the width that xs_write_csv uses.
  std::vector<std::string> beginnings;
  for (const char* heading : {R"("Chainage","Z")", R"("Chainage","Z","Mat")"})
    for (const char* chainage : {"   0.000", "  0.0000", " 0.00000", "0.000000"})
      beginnings.push_back(joined(heading, "\n", chainage));
  return beginnings;
}

}  // namespace

// Settles Source and tableFile for each extracted section. A kept table comes first, then the
// section's own Source, then a name made from the branch it meets and the chainage there, such as
// csv\Main_120.5.
void nameTables(RiverLines& lines, const std::vector<std::string>& layers,
                SectionTables::Start start) {
  std::vector<SectionTables> tables;
  for (std::size_t i = 0; i < layers.size(); ++i) {
    std::vector<std::string> own = layers;
    // Each layer's own name goes to the front, with the others behind it: for A, B, C the third
    // entry gets C, B, A. The tables stay in the order of the layers, since file_index selects
    // among them below.
    std::swap(own.front(), own[i]);
    tables.emplace_back(own, "Source", start);
  }
  const std::vector<std::string> beginnings = beginningsOfTables();
  bool areAllNamed = true;
  std::int64_t number = 0;
  for (XS_SECTION_TYPE& section : lines.sections) {
    ++number;
    if (!section.extract) continue;
    SectionTables& beside = tables[section.file_index];
    if (section.keepsTable && !section.tableFile.empty()) {
      section.attributes.Source = beside.sourceOf(section.tableFile);
      continue;
    }
    std::string name = section.attributes.Source;
    if (name.empty() && section.meeting()) {
      const Meeting& meeting = *section.meeting();
      const XS_BRANCH_TYPE& branch = lines.branches[meeting.branch];
      name = joined("csv\\", asFileName(branch.name), "_",
                    strFromRealDp(meeting.chainage, decimalsForSteps(branch.step, 1)));
    } else if (name.empty()) {
      // The loop goes on, so that one run reports all sections without a name before it fails.
      areAllNamed = false;
      msgWrite(1, "ERROR - Cross-section must either have a source specified or cross a branch.",
               "    Cross-section number  = " + strFromInt(number));
      continue;
    }
    if (!section.tableFile.empty()) beside.release(section.tableFile);
    const SectionTable table = beside.claim(beside.folder(), name, beginnings, !section.keepsTable);
    section.attributes.Source = table.source;
    section.tableFile = table.file;
  }
  for (const SectionTables& each : tables) each.warnOfNumbered();
  if (!areAllNamed) failRun("ERRORs found - See above for further information.");
}

void xs_write_network(const std::string& name, const std::vector<XS_CHANNEL_TYPE>& channels,
                      std::size_t file_index, const NetworkOutput& output) {
  FeatureWriter layer = xs_nwk_template(name, output);
  for (const XS_CHANNEL_TYPE& channel : channels) {
    if (channel.file_index != file_index) continue;
    GisRecord record = networkRecord(channel.attributes, output.layout);
    if (output.bendiness) addBendiness(record, channel);
    layer.style(nwk_pen_clause(channel.attributes.Type));
    layer.write(GisKind::polyline, channel.line, record);
  }
  layer.close();
}

// Sections that aren't extracted are left out, as nameTables gives them no table to point to.
void xs_write_sections(const std::string& name, const std::vector<XS_SECTION_TYPE>& sections,
                       std::size_t file_index) {
  SectionLayer layer(name);
  for (const XS_SECTION_TYPE& section : sections)
    if (section.extract && section.file_index == file_index)
      layer.add(section.attributes, lineOf(section));
  layer.write();
}

void xs_write_check(const std::string& name, const std::vector<XS_SECTION_TYPE>& sections,
                    bool withMaterials) {
  printLine("\nWriting GIS check file.");
  // The Source field is made as wide as the longest name in use.
  std::size_t longest = 0;
  for (const XS_SECTION_TYPE& section : sections)
    longest = std::max(longest, section.attributes.Source.size());
  std::vector<GisField> fields{sectionFields({.sourceWidth = longest}).front(),
                               {"Z", GisFieldType::real}};
  if (withMaterials) fields.push_back({"Mat", GisFieldType::integer});
  FeatureWriter layer(name, "P", fields);
  for (const XS_SECTION_TYPE& section : sections)
    for (const Sample& sample : section.samples) {
      const std::string z = strFromReal(sample.z);
      GisRecord record{section.attributes.Source, z};
      // Rounded just as in the csv tables, so that both show the same material.
      if (withMaterials) record.add(std::llround(sample.mat));
      layer.writePoint(sample.position, record);
    }
  layer.close();
  printLine("\nFinished writing check file.");
}

}  // namespace vortan::cellmorph
