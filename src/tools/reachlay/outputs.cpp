#include "tools/reachlay/outputs.h"

#include <utility>

#include "common/files/paths.h"
#include "common/geometry/lines.h"
#include "common/gis/features.h"
#include "common/model/sections.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::reachlay {
namespace {

using enum GisFieldType;

const std::vector<GisField> streamFields = {{"Stream_ID", character, 100},
                                            {"Reach_ID", character, 100}};

std::vector<GisField> fieldsOfSection(std::initializer_list<GisField> more = {}) {
  std::vector<GisField> fields = streamFields;
  fields.push_back({"Station", character, 100});
  fields.insert(fields.end(), more);
  return fields;
}

GisRecord recordOfSection(const SDF_SECTION& section) {
  return {section.streamId, section.reachId, section.stationText};
}

struct Layers {
  FeatureWriter surfacePoints, endPoints;
  SectionLayer surfaceLines;
  FeatureWriter cutLines, leveePoints;
};

Layers openLayers(const std::string& input, std::string_view extension) {
  std::string project = pathBaseName(input);  // HEC-RAS exports it as "PROJECT.RASexport.sdf"
  if (pathExtension(project) == ".rasexport") project = pathStripExtension(project);
  const auto name = [&](std::string_view before, std::string_view behind) {
    return joined(pathFolder(input), before, project, behind, extension);
  };
  return {{name("", "_surf_pts"), "P", fieldsOfSection({{"Elevation", real}, {"Mannings", real}})},
          {name("2d_zsh_", "_end_pts"),
           "P",
           {{"Z", real},
            {"dZ", real},
            {"Shape_Width_or_dMax", real},
            {"Shape_Options", character, 20}}},
          SectionLayer(name("1d_xs_", "_surf_line"), {.hasComments = true}),
          {name("", "_cut_line"), "L", fieldsOfSection()},
          {name("", "_levee_pts"), "P",
           fieldsOfSection(
               {{"Elevation", real}, {.name = "Levee_ID", .width = 100, .isQuoted = false}})}};
}

// The result is the table's name in the layer of the surface lines.
std::string writeTable(SectionTables& tables, const std::string& folder, const Profile& profile) {
  const std::vector<ProfilePoint>& points = profile.points;
  const std::string plain = R"("X","Z")", withRoughness = R"("X","Z","N")";
  const SectionTable table =
      tables.claim(folder, asFileName(profile.section->name()), {plain, withRoughness});
  std::vector<Point> line;
  for (const ProfilePoint& point : points) line.push_back(point.place);
  const int decimals = decimalsForSteps(averageStep(line), 3);
  const bool hasRoughness = !profile.section->roughness.empty();
  writeSectionTable(table.file, hasRoughness ? withRoughness : plain, points.size(),
                    [&](std::string& row, std::size_t i) {
                      appendFixed(row, points[i].chainage, 10, decimals);
                      appendFixed(row += ',', points[i].z, 8, 4);
                      if (hasRoughness) appendFixed(row += ',', points[i].n, 7, 4);
                    });
  return table.source;
}

void writeSection(Layers& layers, SectionTables& tables, const std::string& folder,
                  const Profile& profile) {
  const SDF_SECTION& section = *profile.section;
  std::vector<Point> line;
  for (const ProfilePoint& point : profile.points) {
    line.push_back(point.place);
    GisRecord record = recordOfSection(section);
    record.add({point.z, 10, 3});
    record.add({point.n, 8, 4});
    layers.surfacePoints.writePoint(point.place, record);
  }
  if (profile.isLine())
    layers.surfaceLines.add({.Source = writeTable(tables, folder, profile),
                             .Type = "xz",
                             .Flags = section.roughness.empty() ? "" : "n"},
                            std::move(line));
  if (!section.surface.empty())
    for (const SurfacePoint& point : {section.surface.front(), section.surface.back()})
      layers.endPoints.writePoint(point.place, {{point.z, 8, 4}, {0.0, 8, 4}, {0.0, 10, 3}, ""});
  for (std::size_t i = 0; i < profile.levees.size(); ++i) {
    GisRecord record = recordOfSection(section);
    record.add({section.levees[i].elevation, 10, 3});
    record.add(section.levees[i].id);
    layers.leveePoints.writePoint(profile.levees[i], record);
  }
  if (!section.cutLine.empty())
    layers.cutLines.write(GisKind::polyline, section.cutLine, recordOfSection(section));
}

}  // namespace

void writeStreams(const std::string& input, std::string_view extension) {
  printLine("\nProcessing Stream Centrelines\n");
  FeatureWriter(joined(input, "_streams", extension), "L", streamFields).close();
}

void writeSections(const std::string& input, std::string_view extension,
                   const std::vector<Profile>& profiles) {
  Layers layers = openLayers(input, extension);
  SectionTables tables({layers.surfaceLines.name()});
  for (const Profile& profile : profiles) writeSection(layers, tables, pathFolder(input), profile);
  tables.warnOfNumbered();
  layers.surfaceLines.write();
  for (FeatureWriter* layer :
       {&layers.surfacePoints, &layers.endPoints, &layers.cutLines, &layers.leveePoints})
    layer->close();
}

}  // namespace vortan::reachlay
