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

struct Sections {
  std::vector<const D12_OBJECT_TYPE*> strings{};
  std::vector<std::string> sources{};  // the names of their tables in the layer
  std::vector<std::string> names{};    // the same without folder and extension
};

// A name may begin with folders, unless they lead out of that of the tables.
std::string tableName(std::string_view name) {
  std::string path = std::filesystem::path(pathNativeSeparators(name)).lexically_normal().string();
  if (pathIsAbsolute(name) || path.starts_with("..")) return asFileName(pathFileName(name));
  std::ranges::replace(path, ':', '_');
  return path;
}

std::string writeTable(const D12_STRINGS& strings, const D12_OBJECT_TYPE& string,
                       std::string_view name, const std::string& layer) {
  const SectionTable table =
      claimSectionTable(pathFolder(strings.fileName), tableName(name), layer);
  const std::vector<double> chainages = chainagesAlong(strings.placesOf(string));
  std::string heading;
  appendQuoted(heading, joined("!", name));
  writeSectionTable(table.file, heading + "\n\"X\",\"Z\"", chainages.size(),
                    [&](std::string& row, std::size_t i) {
                      appendFixed(row, chainages[i], 12, 3);
                      appendFixed(row += ',', strings.heights[string.begin + i], 10, 3);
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

Sections writeTables(const D12_STRINGS& strings, const std::string& layer) {
  Sections sections;
  std::set<std::string> ignoredKinds;
  int unnamed = 0;
  for (const D12_OBJECT_TYPE& string : strings.objects) {
    const std::string name =
        strIsBlank(string.name) ? joined("xs", strFromIntPadded(++unnamed, 6)) : string.name;
    print(name, ", ");
    if (!string.isData3d || string.end - string.begin < 2) {
      ignore(string, ignoredKinds);
      continue;
    }
    sections.strings.push_back(&string);
    sections.sources.push_back(writeTable(strings, string, name, layer));
    sections.names.push_back(pathBaseName(sections.sources.back()));
  }
  return sections;
}

}  // namespace

std::vector<GisField> sectionPointFields() {
  using enum GisFieldType;
  return {{"Z", real},
          {"MNR", real},
          {"LCR", character, 1},
          {"XS_ID", character, static_cast<int>(longestId)}};
}

void convert_12da_to_xs(const D12_STRINGS& strings, const std::string& output) {
  printLine("\nConverting .12da breaklines to gis format...");
  OutputSet files;
  const Sections sections = writeTables(strings, output);
  const std::vector<std::string> ids = networkIds(sections.names);
  std::size_t sourceWidth = 0;
  for (const std::string& source : sections.sources)
    sourceWidth = std::max(sourceWidth, source.size());

  FeatureWriter lines(output, "L",
                      sectionFields({.sourceWidth = sourceWidth, .hasComments = true}));
  // The files of a shapefile are named after their geometry already.
  const bool isMif = pathExtension(output) == ".mif";
  FeatureWriter points(isMif ? DataName(output).beside("_Pts").text() : output, "P",
                       sectionPointFields());
  for (std::size_t k = 0; k < ids.size(); ++k) {
    const D12_OBJECT_TYPE& string = *sections.strings[k];
    const SectionAttributes attributes = {.Source = sections.sources[k], .Type = "xz"};
    lines.write(GisKind::polyline, strings.placesOf(string),
                sectionRecord(attributes, {.hasComments = true}));
    std::string_view position = "L";  // the first point is at the left end
    for (std::size_t i = string.begin; i < string.end; ++i) {
      if (!strings.hasHeight(i)) continue;
      points.writePoint(strings.places[i],
                        {inFull(strings.heights[i], 16, 3), {-1.0, 3, 0}, position, ids[k]});
      position = "C";
    }
  }
  const auto ignored = std::ssize(strings.objects) - std::ssize(ids);
  printLine("\nConverted ", strFromInt(std::ssize(ids)),
            " string objects to VORTAN cross-sections and ignored ", strFromInt(ignored), "\n");
  lines.close();
  points.close();
  files.takeNames();
}

}  // namespace vortan::stringlay
