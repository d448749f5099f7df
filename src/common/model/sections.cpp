#include "common/model/sections.h"

#include <algorithm>

#include "common/files/claims.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Its texts are those of the attributes, which have to last as long.
GisRecord recordOf(const SectionAttributes& section, bool hasComments) {
  const int width = hasComments ? 8 : 10;
  GisRecord record = {section.Source, section.Type, section.Flags};
  for (const std::string& column : section.Columns) record.add(column);
  record.add({section.Z_Increment, 10, 3});
  record.add({section.Z_Maximum, width, 3});
  record.add({section.Skew, width, 3});
  if (hasComments) record.add(section.Comments);
  return record;
}

}  // namespace

std::vector<GisField> sectionFields(const SectionLayout& layout) {
  using enum GisFieldType;
  const int sourceWidth = static_cast<int>(std::max<std::size_t>(50, layout.sourceWidth));
  std::vector<GisField> fields = {
      {"Source", character, sourceWidth}, {"Type", character, 2}, {"Flags", character, 8}};
  for (const char* name : {"Column_1", "Column_2", "Column_3", "Column_4", "Column_5", "Column_6"})
    fields.push_back({name, character, 20});
  for (const char* name : {"Z_Increment", "Z_Maximum", "Skew"}) fields.push_back({name, real});
  if (layout.hasComments) fields.push_back({"Comments", character, 200});
  return fields;
}

void SectionLayer::add(SectionAttributes section, std::vector<Point> line) {
  layout_.sourceWidth = std::max(layout_.sourceWidth, section.Source.size());
  sections_.push_back({std::move(section), std::move(line)});
}

void SectionLayer::write() const {
  FeatureWriter layer(name_, "L", sectionFields(layout_));
  for (const Section& section : sections_)
    layer.write(GisKind::polyline, section.line, recordOf(section.attributes, layout_.hasComments));
  layer.close();
}

SectionTable claimSectionTable(std::string_view folder, std::string_view name,
                               std::vector<std::string_view> beginnings, std::string_view layer) {
  std::string source(strTrim(name));
  if (pathExtension(source) != ".csv") source += ".csv";
  SectionTable table;
  table.file = claimOutputName(joined(folder, source), unlessItBegins(std::move(beginnings)));
  table.source = layer.empty() ? joined(pathFolder(source), pathFileName(table.file))
                               : pathRelative(layer, table.file);
  std::ranges::replace(table.source, '/', '\\');
  return table;
}

void writeSectionTable(const std::string& file, std::string_view heading, std::size_t rows,
                       const AppendRow& append) {
  std::string message;
  const std::string folder = pathFolder(file);
  if (!folder.empty() && !pathCreateFolder(folder, true, message)) failRun(message);
  OpenFile table("O ", file);
  table->writeLine(heading);
  writeRows(*table, rows, append);
  table.close();
}

}  // namespace vortan
