// Cross-sections that the model reads from tables: each gets one, and a line across every channel
// that has it. Those of natural and open channels lie in the layer 1d_xs, those of closed conduits
// in 1d_hw.
#include "common/model/sections.h"

#include <vector>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/earlier_results.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/outputs.h"
#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {
namespace {

// A table with any other is somebody else's.
const std::string transectHeading = "X, Z, N", openHeading = "H, W, N",
                  archHeading = "! ARCH conduit\nH, W, A",
                  rectTriangularHeading = "! RECT_TRIANGULAR conduit\nH, W";

struct Section {
  std::string_view name;  // of the transect or the link
  std::string_view heading;
  std::size_t columns;
  std::vector<SectionRow> rows;
  SectionAttributes attributes;
  std::vector<const SwmmLink*> links;
};

// In the middle between the link's nodes and as long as they are apart. Nothing, with a WARNING,
// where both lie in one place.
std::vector<Point> crossLine(const SwmmModel& model, const SwmmLink& link) {
  const Point from = model.placeOf(link.node1), to = model.placeOf(link.node2);
  if (from == to) {
    msgWrite(1, joined("WARNING: The nodes of ", link.name,
                       " lie in one place. No line is drawn for its cross-section."));
    return {};
  }
  const Point middle = {(from.x + to.x) / 2, (from.y + to.y) / 2};
  const Point half = {(to.y - from.y) / 2, (from.x - to.x) / 2};  // to the right of the link
  return {{middle.x + half.x, middle.y + half.y}, {middle.x - half.x, middle.y - half.y}};
}

// The layer is left to be written.
SectionLayer writeTables(Conversion& conversion, SectionTables& tables,
                         const std::string& layerName, const std::vector<Section>& sections) {
  const std::string folder = conversion.makeSectionFolder();
  SectionLayer layer(layerName);
  for (const Section& section : sections) {
    // Its shape may have changed since the last run.
    const SectionTable table =
        tables.claim(folder, asFileName(section.name),
                     {transectHeading, openHeading, archHeading, rectTriangularHeading});
    writeSectionTable(table.file, section.heading, section.rows.size(),
                      [&](std::string& text, std::size_t i) {
                        for (std::size_t k = 0; k < section.columns; ++k)
                          appendFixed(k > 0 ? text += ',' : text, section.rows[i][k], 15, 7);
                      });
    SectionAttributes attributes = section.attributes;
    attributes.Source = table.source;
    for (const SwmmLink* const link : section.links)
      if (std::vector<Point> line = crossLine(conversion.model, *link); !line.empty())
        layer.add(attributes, std::move(line));
  }
  conversion.hasSections = conversion.hasOutputs = true;
  return layer;
}

// ---- Transects

// SWMM takes the main channel's roughness for a bank without one.
double roughnessOfBank(const SWMM_TRANSECT_TYPE& transect, double n, bool hasPoints,
                       std::string_view bank) {
  if (n > 0) return n;
  if (hasPoints)
    msgWrite(1,
             joined("WARNING - [TRANSECTS] ", bank,
                    " mannings not defined. Transect name:", transect.name),
             "          The main channel's is used.");
  return transect.nChannel;
}

// Positions, elevations and roughness. The model needs points that lie one behind the other: each
// stands at least 0.00001 behind the one before.
std::vector<SectionRow> rowsOf(const SWMM_TRANSECT_TYPE& transect) {
  constexpr double step = 0.00001;
  const std::vector<Point>& points = transect.points;
  if (transect.nChannel <= 0)
    failRun(joined("ERROR - [TRANSECTS] Main channel mannings not defined. Transect name:",
                   transect.name));
  const double nLeft =
      roughnessOfBank(transect, transect.nLeft, transect.xLeft > points.front().x, "Left bank");
  const double nRight = roughnessOfBank(transect, transect.nRight,
                                        points.back().x > transect.xRight, "Right bank channel");
  std::vector<SectionRow> rows;
  for (std::size_t k = 0; k < points.size(); ++k) {
    double x = points[k].x;
    if (k > 0 && x >= points[k - 1].x && x <= rows.back()[0]) {
      msgWrite(1,
               joined("WARNING - VORTAN cannot handle two overapping points in a cross section, "
                      "x added by 0.00001: ",
                      transect.name, ".csv point ", strFromInt(static_cast<std::int64_t>(k) + 1)));
      x = rows.back()[0] + step;
    }
    const double n = transect.xLeft > x ? nLeft : x > transect.xRight ? nRight : transect.nChannel;
    rows.push_back({x, points[k].y, n});
  }
  return rows;
}

const SwmmLink* findChannel(const SwmmModel& model, std::string_view name) {
  if (const SWMM_WEIR_TYPE* const weir = model.weirs.find(name)) return weir;
  return model.conduits.find(name);
}

std::vector<const SwmmLink*> channelsOf(const SwmmModel& model, std::string_view transect,
                                        const std::vector<std::string_view>& names) {
  std::vector<const SwmmLink*> channels;
  for (const std::string_view name : names)
    if (const SwmmLink* const channel = findChannel(model, name))
      channels.push_back(channel);
    else
      msgWrite(1, joined("WARNING: Unable to find the name of coordinates for transect ", transect,
                         " conduit/weir ", name));
  return channels;
}

const SectionAttributes openChannel = {.Flags = "N", .Z_Maximum = -99999};

void addTransects(const SwmmModel& model, std::vector<Section>& sections) {
  for (const SWMM_TRANSECT_TYPE& transect : model.transects) {
    if (transect.points.empty()) continue;
    if (transect.links.empty())
      msgWrite(1, joined("WARNING: Unable to find xsection for transect: ", transect.name));
    sections.push_back({transect.name, transectHeading, 3, rowsOf(transect), openChannel,
                        channelsOf(model, transect.name, transect.links)});
  }
}

// ---- Open channels of a regular shape

void reportTable(const SWMM_XSECTION_TYPE& section) {
  std::string text = joined("CHECK - [", section.shapeName, "] cross section ", section.link,
                            " is converted to VORTAN cross section .csv based on ");
  const auto add = [&](std::string_view label, double value) {
    text.append("\n        ").append(label);
    appendFixed(text, value, 10, 3);
  };
  add("full_height:", section.geom1);
  if (section.shape->sizes == 2) {
    add("top_width  :", section.geom2);
  } else {
    add("base_width :", section.geom2);
    add("left_slope :", section.geom3);
    add("right_slope:", section.geom4);
  }
  printLine(text);
}

void convertSpecialXsections(const SwmmModel& model, std::vector<Section>& sections) {
  printLine("\nConvert special SWMM cross Xsections to Transects");
  SectionAttributes attributes = openChannel;
  attributes.Type = "HW";
  for (const SWMM_XSECTION_TYPE& section : model.xsections) {
    const SWMM_CONDUIT_TYPE* const conduit = model.conduits.find(section.link);
    if (!conduit && !model.weirs.find(section.link) && !model.orifices.find(section.link))
      msgWrite(0, joined("WARNNING - Unable to find CONDUITS data for Xsection: ", section.link));
    if (section.shape->form != SectionForm::open) continue;
    reportTable(section);
    std::vector<SectionRow> rows = section.shape->table(section, model.isMetric);
    for (SectionRow& row : rows) row[2] = conduit ? conduit->roughness : usualRoughness;
    sections.push_back({section.link, openHeading, 3, std::move(rows), attributes,
                        channelsOf(model, section.link, {section.link})});
  }
}

// ---- Closed conduits

struct ClosedShape {
  std::string_view name, shown;
  std::string_view heading;
  std::size_t columns;
  SectionAttributes attributes;
};
const ClosedShape closedShapes[] = {
    {"ARCH", "ARCH", archHeading, 3, {.Type = "HW", .Flags = "A", .Columns = {"H", "W", "A"}}},
    {"RECT_TRIANGULAR",
     "RECT_TRIANGLE",
     rectTriangularHeading,
     2,
     {.Type = "HW", .Columns = {"H", "W"}}}};

// Without sections no layer is needed. But the model's control file may name that of an earlier
// run.
void emptyOlderLayer(const std::string& name) {
  const std::string file = name.ends_with(".shp") ? pathStripExtension(name) + "_L.shp" : name;
  if (hasColumns(file, sectionFields())) SectionLayer(name).write();
}

void writeOpenSections(Conversion& conversion, SectionTables& tables,
                       const std::string& layerName) {
  std::vector<Section> sections;
  addTransects(conversion.model, sections);
  convertSpecialXsections(conversion.model, sections);
  if (sections.empty()) return emptyOlderLayer(layerName);
  printLine("\nOutputting transect data to .csv file.\n");
  const SectionLayer layer = writeTables(conversion, tables, layerName, sections);
  printLine("\nOutputting transect data to 1d_xs file.\n");
  layer.write();
}

void writeClosedSections(Conversion& conversion, SectionTables& tables,
                         const std::string& layerName) {
  const SwmmModel& model = conversion.model;
  std::vector<Section> sections;
  for (const ClosedShape& shape : closedShapes) {
    std::vector<const SWMM_CONDUIT_TYPE*> conduits;
    for (const SWMM_CONDUIT_TYPE& conduit : model.conduits)
      if (model.xsections.find(conduit.name)->shape->name == shape.name)
        conduits.push_back(&conduit);
    if (conduits.empty()) continue;
    printLine("\nOutputting ", shape.shown, " conduit data... found ",
              strFromInt(std::ssize(conduits)), " ", shape.shown, " conduit(s).");
    for (const SWMM_CONDUIT_TYPE* const conduit : conduits) {
      const SWMM_XSECTION_TYPE& section = *model.xsections.find(conduit->name);
      sections.push_back({conduit->name,
                          shape.heading,
                          shape.columns,
                          section.shape->table(section, model.isMetric),
                          shape.attributes,
                          {conduit}});
    }
  }
  if (sections.empty()) return emptyOlderLayer(layerName);
  const SectionLayer layer = writeTables(conversion, tables, layerName, sections);
  printLine("\nWriting 1d_HW file for I type channels\n");
  layer.write();
}

}  // namespace

void writeSections(Conversion& conversion) {
  const std::string open = conversion.layerName("xs/1d_xs_", "_transects"),
                    closed = conversion.layerName("xs/1d_hw_");
  SectionTables tables({open, closed});
  writeOpenSections(conversion, tables, open);
  writeClosedSections(conversion, tables, closed);
  tables.warnOfNumbered();
}

}  // namespace vortan::drainlay
