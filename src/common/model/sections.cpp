#include "common/model/sections.h"

#include <algorithm>
#include <filesystem>

#include "common/files/claims.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/earlier_results.h"
#include "common/gis/features.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Its texts are those of the attributes, which have to last as long.
GisRecord recordOf(const SectionAttributes& section, bool hasComments) {
  const int width = hasComments ? 8 : 10;
  GisRecord record = {section.Source, section.Type, section.Flags};
  for (const std::string& column : section.Columns) record.add(column);
  record.add({section.Z_Increment, 10, decimalsFor(section.Z_Increment, 3)});
  record.add({section.Z_Maximum, width, 3});
  record.add({section.Skew, width, 3});
  if (hasComments) record.add(section.Comments);
  return record;
}

// The model finds files in any letter case.
std::string placeOf(std::string_view file) {
  std::error_code failure;
  return strUpper(std::filesystem::absolute(file, failure).lexically_normal().string());
}

// That of a layer once it is written: another program's may stand in its place.
std::string nameToCome(const std::string& stem, std::string_view ending) {
  std::string name = joined(stem, ending);
  for (int number = 2; !isFreeForOutput(name, whyLayerStays); ++number)
    name = joined(stem, "_", strFromInt(number), ending);
  return name;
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

SectionTables::SectionTables(const std::vector<std::string>& layers, std::string_view column)
    : layer_(layers.front()), column_(column) {
  for (const std::string& layer : layers)
    for (const std::string_view ending : {".mif", "_L.shp"})
      ownLayers_.insert(placeOf(nameToCome(pathStripExtension(layer), ending)));
}

void SectionTables::readLayers(const std::string& folder) {
  for (const std::string_view pattern : {"*.mif", "*.shp"})
    for (const std::string& layer : expandWildcards(joined(folder, pattern))) {
      if (ownLayers_.contains(placeOf(layer)) || isInput(layer)) continue;
      for (const std::string& text : textsInColumn(layer, column_))
        for (int i = 1; i <= strCountFields(text, "|"); ++i)  // one of flows and one of areas
          others_.try_emplace(placeOf(pathResolve(folder, strTrim(strField(text, "|", i)))), layer);
    }
}

bool SectionTables::isOfOthers(const std::string& table) {
  for (const std::string& folder : {pathFolder(layer_), pathFolder(table)})
    if (searched_.insert(folder).second) readLayers(folder);
  return others_.contains(placeOf(table));
}

SectionTable SectionTables::claim(std::string_view folder, std::string_view name,
                                  std::vector<std::string> headings) {
  for (std::string& heading : headings) heading += '\n';
  const KeepRule isSurveyed = unlessItBegins({headings.begin(), headings.end()});
  const KeepRule keeps = [&](const std::string& file) {
    if (isOfOthers(file)) return std::string("belongs to another layer");
    return headings.empty() ? "" : isSurveyed(file);
  };
  const std::string wanted =
      pathNativeSeparators(joined(folder, withExtension(strTrim(name), ".csv")));
  SectionTable table = {.source = {}, .file = wanted};
  if (isOfOthers(wanted)) {
    int& number = numbers_.try_emplace(wanted, 1).first->second;
    do {
      table.file = joined(pathStripExtension(wanted), "_", strFromInt(++number), ".csv");
    } while (!isFreeForOutput(table.file, keeps));
    if (!headings.empty()) numbered_.push_back(table.file);
    layerOfOthers_ = others_.at(placeOf(wanted));
  }
  table.file = claimOutputName(table.file, keeps);
  table.source = sourceOf(table.file);
  return table;
}

std::string SectionTables::sourceOf(const std::string& table) const {
  std::string source = pathRelative(layer_, table);
  std::ranges::replace(source, '/', '\\');
  return source;
}

void SectionTables::warnOfNumbered() const {
  if (numbered_.empty()) return;
  msgWrite(1,
           joined("WARNING - ", layerOfOthers_, " names tables of the same names, so they stay."),
           joined("          Writing in their place: ",
                  listNames(std::vector<std::string_view>(numbered_.begin(), numbered_.end()))));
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
