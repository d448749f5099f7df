// Strings as cross-sections of the model (conversions.h).
#include <algorithm>
#include <filesystem>
#include <set>

#include "common/files/data_name.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/gis/features.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/model/network.h"
#include "common/model/sections.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stringlay/conversions.h"

namespace vortan::stringlay {
namespace {

// A name may begin with folders, unless they lead out of that of the tables. It ends with none.
std::string tableName(std::string_view given) {
  std::string name(given);
  const std::size_t end = name.find_last_not_of("/\\") + 1;
  name.replace(end, name.npos, name.size() - end, '_');
  const std::filesystem::path path(pathNativeSeparators(name)), below = path.lexically_normal();
  if (pathIsAbsolute(name) || *below.begin() == "..") return asFileName(pathFileName(name));
  std::filesystem::path table;
  for (const std::filesystem::path& part : below) table /= asFileName(part.string());
  return table.string();
}

// Vertices without a height have no row.
std::string writeTable(const D12Strings& strings, const D12_OBJECT_TYPE& string,
                       std::string_view name, SectionTables& tables) {
  std::string heading;
  appendQuoted(heading, joined("!", name));
  heading += "\n\"X\",\"Z\"";
  const SectionTable table = tables.claim(pathFolder(strings.fileName), tableName(name), {heading});
  const std::vector<double> chainages = chainagesAlong(strings.placesOf(string));
  const int decimals = decimalsForSteps(averageStep(strings.placesOf(string)), 3);
  std::vector<std::size_t> rows;
  for (std::size_t i = 0; i < chainages.size(); ++i)
    if (strings.hasHeight(string.begin + i)) rows.push_back(i);
  writeSectionTable(table.file, heading, rows.size(), [&](std::string& row, std::size_t i) {
    appendFixed(row, chainages[rows[i]], 12, decimals);
    appendFixed(row += ',', strings.heights[string.begin + rows[i]], 10, 3);
  });
  return table.source;
}

// Waits for Enter at the first string of each kind.
void ignore(const D12_OBJECT_TYPE& string, std::set<std::string>& kinds) {
  const std::string text =
      joined("WARNING - Ignored invalid or unsupported string object: ", string.dataLine);
  const bool isNew = kinds.insert(joined(string.stringType, string.dataLine)).second;
  isNew ? warnAndPause(text) : msgWrite(1, text);
}

void writePoints(const D12Strings& strings, const D12_OBJECT_TYPE& string, std::string_view id,
                 FeatureWriter& layer) {
  std::string_view position = "L";  // the first point is at the left end
  for (std::size_t i = string.begin; i < string.end; ++i) {
    if (!strings.hasHeight(i)) continue;
    layer.writePoint(strings.places[i],
                     {inFull(strings.heights[i], 16, 3), {-1.0, 3, 0}, position, id});
    position = "C";
  }
}

}  // namespace

std::vector<GisField> sectionPointFields() {
  using enum GisFieldType;
  return {{"Z", real},
          {"MNR", real},
          {"LCR", character, 1},
          {"XS_ID", character, static_cast<int>(longestId)}};
}

void convert_12da_to_xs(const D12Strings& strings, const std::string& output) {
  printLine("\nConverting .12da breaklines to gis format...");
  OutputSet files;
  SectionLayer lines(output, {.hasComments = true});
  SectionTables sectionTables({output});
  std::vector<const D12_OBJECT_TYPE*> sections;
  std::vector<std::string> tables;
  std::set<std::string> ignoredKinds;
  int unnamed = 0;
  for (const D12_OBJECT_TYPE& string : strings.objects) {
    const std::string name =
        strIsBlank(string.name) ? joined("xs", strFromIntPadded(++unnamed, 6)) : string.name;
    print(name, ", ");
    if (strings.heightCount(string) < 2) {
      ignore(string, ignoredKinds);
      continue;
    }
    const std::string source = writeTable(strings, string, name, sectionTables);
    const std::span<const Point> places = strings.placesOf(string);
    lines.add({.Source = source, .Type = "xz"}, {places.begin(), places.end()});
    sections.push_back(&string);
    tables.push_back(pathBaseName(source));
  }
  printLine("\nConverted ", strFromInt(std::ssize(sections)),
            " string objects to VORTAN cross-sections and ignored ",
            strFromInt(std::ssize(strings.objects) - std::ssize(sections)), "\n");
  if (sections.empty()) failWithoutStrings(strings);
  sectionTables.warnOfNumbered();
  lines.write();

  // The files of a shapefile are named after their geometry already.
  const bool isMif = pathExtension(output) == ".mif";
  FeatureWriter points(isMif ? DataName(output).beside("_Pts").text() : output, "P",
                       sectionPointFields());
  const std::vector<std::string> ids = networkIds(tables);
  std::vector<std::string_view> incomplete;
  for (std::size_t k = 0; k < ids.size(); ++k) {
    writePoints(strings, *sections[k], ids[k], points);
    if (strings.heightCount(*sections[k]) < strings.placesOf(*sections[k]).size())
      incomplete.push_back(tables[k]);
  }
  points.close();
  if (!incomplete.empty())
    msgWrite(1, joined("WARNING - Vertices without a height are left out of the tables of: ",
                       listNames(incomplete)));
  files.takeNames();
}

}  // namespace vortan::stringlay
