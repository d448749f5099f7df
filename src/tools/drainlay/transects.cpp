// Tables of the sections of natural and open channels, and their lines (1d_xs).
#include <algorithm>
#include <cmath>
#include <vector>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/messages/messages.h"
#include "common/model/sections.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/outputs.h"
#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {
namespace {

// Heights and widths.
std::vector<Point> openTable(const SWMM_XSECTION_TYPE& section) {
  const auto [height, width] = std::pair(section.geom1, section.geom2);
  if (section.shape->name == "TRAPEZOIDAL")
    return {{0, width}, {height, (section.geom3 + section.geom4) * height + width}};
  return {{0, section.shape->name == "TRIANGULAR" ? 0.001 : width}, {height, width}};
}

void reportTable(const SWMM_XSECTION_TYPE& section) {
  std::string text = joined("CHECK - [", section.shapeName, "] cross section ", section.link,
                            " is converted to VORTAN cross section .csv based on ");
  const auto add = [&](std::string_view label, double value) {
    text.append("\n        ").append(label);
    appendFixed(text, value, 10, 3);
  };
  add("full_height:", section.geom1);
  if (section.shape->name == "TRAPEZOIDAL") {
    add("base_width :", section.geom2);
    add("left_slope :", section.geom3);
    add("right_slope:", section.geom4);
  } else {
    add("top_width  :", section.geom2);
  }
  printLine(text);
}

// ---- Table files

struct Row {
  double x, y, n;
};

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

// The model needs points that lie one behind the other: each stands at least 0.00001 behind the one
// before.
std::vector<Row> transectRows(const SWMM_TRANSECT_TYPE& transect, const std::string& file) {
  constexpr double step = 0.00001;
  const std::vector<Point>& points = transect.points;
  std::vector<Row> rows;
  if (transect.nChannel <= 0)
    failRun(joined("ERROR - [TRANSECTS] Main channel mannings not defined. Transect name:",
                   transect.name));
  if (points.empty()) return rows;
  const double nLeft =
      roughnessOfBank(transect, transect.nLeft, transect.xLeft > points.front().x, "Left bank");
  const double nRight = roughnessOfBank(transect, transect.nRight,
                                        points.back().x > transect.xRight, "Right bank channel");
  for (std::size_t k = 0; k < points.size(); ++k) {
    double x = points[k].x;
    if (k > 0 && x >= points[k - 1].x && x <= rows.back().x) {
      msgWrite(1, joined("WARNING - VORTAN cannot handle two overapping points in a cross section, "
                         "x added by 0.00001: ",
                         file, " point ", strFromInt(static_cast<std::int64_t>(k) + 1)));
      x = rows.back().x + step;
    }
    const double n = transect.xLeft > x ? nLeft : x > transect.xRight ? nRight : transect.nChannel;
    rows.push_back({x, points[k].y, n});
  }
  return rows;
}

std::vector<Row> heightWidthRows(const SWMM_TRANSECT_TYPE& table) {
  std::vector<Row> rows;
  for (const Point point : table.points) rows.push_back({point.x, point.y, table.nChannel});
  return rows;
}

SectionTable writeTable(const std::string& folder, const SWMM_TRANSECT_TYPE& transect) {
  const SectionTable table = claimSectionTable(folder, asFileName(transect.name));
  const std::vector<Row> rows =
      transect.isHeightWidth ? heightWidthRows(transect) : transectRows(transect, table.source);
  writeSectionTable(table.file, transect.isHeightWidth ? "H, W, N" : "X, Z, N", rows.size(),
                    [&](std::string& text, std::size_t i) {
                      appendFixed(text, rows[i].x, 15, 7);
                      appendFixed(text += ',', rows[i].y, 15, 7);
                      appendFixed(text += ',', rows[i].n, 15, 7);
                    });
  return table;
}

const SwmmLink* ownerOf(const SwmmModel& model, std::string_view link) {
  if (const SWMM_WEIR_TYPE* const weir = model.weirs.find(link)) return weir;
  return model.conduits.find(link);
}

}  // namespace

std::optional<std::array<Point, 2>> crossLine(const SwmmModel& model, const SwmmLink& link) {
  const Point from = model.placeOf(link.node1), to = model.placeOf(link.node2);
  if (from == to) {
    msgWrite(1, joined("WARNING: The nodes of ", link.name,
                       " lie in one place. No line is drawn for its cross-section."));
    return std::nullopt;
  }
  const Point middle = {(from.x + to.x) / 2, (from.y + to.y) / 2};
  const Point half = {(to.y - from.y) / 2, (from.x - to.x) / 2};  // to the right of the link
  return {{{{middle.x + half.x, middle.y + half.y}, {middle.x - half.x, middle.y - half.y}}}};
}

void convertSpecialXsections(SwmmModel& model) {
  for (const SWMM_XSECTION_TYPE& section : model.xsections) {
    if (!section.shape->isIrregular()) continue;
    if (SWMM_TRANSECT_TYPE* const transect = model.transects.find(section.transect))
      transect->links.push_back(section.link);
  }
  printLine("\nConvert special SWMM cross Xsections to Transects");
  for (const SWMM_XSECTION_TYPE& section : model.xsections) {
    const SWMM_CONDUIT_TYPE* const conduit = model.conduits.find(section.link);
    if (!conduit && !model.weirs.find(section.link) && !model.orifices.find(section.link))
      msgWrite(0, joined("WARNNING - Unable to find CONDUITS data for Xsection: ", section.link));
    if (section.shape->form != SectionForm::openTable) continue;
    reportTable(section);
    model.transects.add(section.link, {.name = section.link,
                                       .isHeightWidth = true,
                                       .nChannel = conduit ? conduit->roughness : usualRoughness,
                                       .points = openTable(section),
                                       .links = {section.link}});
  }
}

void writeTransects(Conversion& conversion) {
  const SwmmModel& model = conversion.model;
  printLine("\nOutputting transect data to .csv file.\n");
  const std::string folder = conversion.makeSectionFolder();
  std::vector<std::string> sources;
  std::size_t sourceWidth = 0;
  for (const SWMM_TRANSECT_TYPE& transect : model.transects) {
    sources.push_back(writeTable(folder, transect).source);
    sourceWidth = std::max(sourceWidth, sources.back().size());
  }

  printLine("\nOutputting transect data to 1d_xs file.\n");
  conversion.hasSections = true;
  FeatureWriter layer(conversion.layerName("xs/1d_xs_", "_transects"), "L",
                      sectionFields({.sourceWidth = sourceWidth}));
  auto source = sources.begin();
  for (const SWMM_TRANSECT_TYPE& transect : model.transects) {
    const SectionAttributes attributes = {.Source = *source++,
                                          .Type = transect.isHeightWidth ? "HW" : "XZ",
                                          .Flags = "N",
                                          .Z_Maximum = -99999};
    if (transect.links.empty())
      msgWrite(1, joined("WARNING: Unable to find xsection for transect: ", transect.name));
    for (const std::string_view name : transect.links) {
      const SwmmLink* const link = ownerOf(model, name);
      if (!link) {
        msgWrite(1, joined("WARNING: Unable to find the name of coordinates for transect ",
                           transect.name, " conduit/weir ", name));
        continue;
      }
      if (const auto line = crossLine(model, *link))
        layer.write(GisKind::polyline, *line, sectionRecord(attributes));
    }
  }
  layer.close();
}

}  // namespace vortan::drainlay
