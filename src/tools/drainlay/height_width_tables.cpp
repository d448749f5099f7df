// Closed conduits that the model knows by a table of their widths at each height, and the lines of
// these tables (1d_hw).
#include <algorithm>
#include <vector>

#include "common/files/paths.h"
#include "common/gis/features.h"
#include "common/model/sections.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/arch.h"
#include "tools/drainlay/outputs.h"
#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {
namespace {

// From a point at the invert to the full width, and closed just above the full height.
std::vector<HeightWidthRow> rectTriangularHeightWidthTable(const SWMM_XSECTION_TYPE& section) {
  // With geom1 = 2, geom2 = 1.5 and geom3 = 0.5 the rows are (0, 0), (0.5, 1.5), (2, 1.5) and
  // (2.001, 0). The last lies 0.001 higher so that the heights still rise where the width drops to
  // 0. The areas are fillers that don't get written, since this kind has hasAreas unset.
  const double fullHeight = section.geom1, topWidth = section.geom2, triangleHeight = section.geom3;
  return {{0, 0, 0},
          {triangleHeight, topWidth, 0},
          {fullHeight, topWidth, 0},
          {fullHeight + 0.001, 0, 0}};
}

struct TableKind {
  SectionForm form;
  std::string_view name;
  std::string_view heading;
  // Must agree with the heading: it decides on the third value of each row and on the flag and
  // column name in the layer.
  bool hasAreas;
};
constexpr TableKind kinds[] = {
    {SectionForm::arch, "ARCH", "! ARCH conduit\nH, W, A", true},
    {SectionForm::rectTriangular, "RECT_TRIANGLE", "! RECT_TRIANGULAR conduit\nH, W", false}};

struct ConduitTable {
  // Both references lead into the model, which must outlive the list and keep its items in place.
  const SWMM_CONDUIT_TYPE& conduit;
  const SWMM_XSECTION_TYPE& section;
  SectionTable table;
};

// Claims the tables of all kinds before one is written, because the layer needs the longest source
// name first. Each conduit must have a cross-section here, as convertConduits also demands.
std::vector<ConduitTable> findTables(const Conversion& conversion) {
  const std::string folder = joined(conversion.folder, "xs/");
  std::vector<ConduitTable> tables;
  for (const SWMM_CONDUIT_TYPE& conduit : conversion.model.conduits) {
    const SWMM_XSECTION_TYPE& section = *conversion.model.xsections.find(conduit.name);
    if (std::ranges::find(kinds, section.shape->form, &TableKind::form) != std::end(kinds))
      tables.push_back({conduit, section, claimSectionTable(folder, asFileName(conduit.name))});
  }
  return tables;
}

void writeTable(const ConduitTable& one, const TableKind& kind, bool isMetric) {
  // Every kind but arch takes the second branch, so a new entry in kinds needs its own case here.
  const std::vector<HeightWidthRow> rows = kind.form == SectionForm::arch
                                               ? archHeightWidthTable(one.section, isMetric)
                                               : rectTriangularHeightWidthTable(one.section);
  writeSectionTable(one.table.file, kind.heading, rows.size(),
                    [&](std::string& text, std::size_t i) {
                      appendFixed(text, rows[i].height, 15, 7);
                      appendFixed(text += ',', rows[i].width, 15, 7);
                      if (kind.hasAreas) appendFixed(text += ',', rows[i].area, 15, 7);
                    });
}

}  // namespace

void writeHeightWidthTables(Conversion& conversion) {
  const SwmmModel& model = conversion.model;
  const std::vector<ConduitTable> tables = findTables(conversion);
  // Without such conduits no folder or layer is made, and hasSections stays as it was.
  if (tables.empty()) return;
  printLine("\nWriting 1d_HW file for I type channels\n");
  conversion.hasSections = true;
  conversion.makeSectionFolder();
  // The fields are laid down when the layer is created, so the longest source must be known
  // beforehand.
  std::size_t sourceWidth = 0;
  for (const ConduitTable& one : tables)
    sourceWidth = std::max(sourceWidth, one.table.source.size());
  FeatureWriter layer(conversion.layerName("xs/1d_hw_"), "L",
                      sectionFields({.sourceWidth = sourceWidth}));
  for (const TableKind& kind : kinds) {
    const auto isOfKind = [&](const ConduitTable& one) {
      return one.section.shape->form == kind.form;
    };
    const auto count = std::ranges::count_if(tables, isOfKind);
    if (count == 0) continue;
    printLine("\nOutputting ", kind.name, " conduit data... found ", strFromInt(count), " ",
              kind.name, " conduit(s).");
    const std::string areas = kind.hasAreas ? "A" : "";
    for (const ConduitTable& one : tables) {
      if (!isOfKind(one)) continue;
      writeTable(one, kind, model.isMetric);
      const SectionAttributes attributes = {
          .Source = one.table.source, .Type = "HW", .Flags = areas, .Columns = {"H", "W", areas}};
      // A conduit for which no line is found keeps its table file but gets no feature in the
      // layer.
      if (const auto line = crossLine(model, one.conduit))
        layer.write(GisKind::polyline, *line, sectionRecord(attributes));
    }
  }
  layer.close();
}

}  // namespace vortan::drainlay
