// The network's links as lines and its junctions as points (1d_nwk).
#include <algorithm>
#include <cmath>
#include <vector>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/outputs.h"

namespace vortan::drainlay {
namespace {

// "ds node X7" when that end of an orifice has no coordinates, "" when both have.
std::string missingEnd(const SwmmModel& model, const SwmmLink& link) {
  // The upstream end is looked up first, so when both lack coordinates only that one is named.
  if (!model.coordinates.find(link.node1)) return joined("us node ", link.node1);
  if (!model.coordinates.find(link.node2)) return joined("ds node ", link.node2);
  return "";
}

// Other links can't be left out.
void checkPlaces(const SwmmModel& model) {
  // Several links can share a node without coordinates. The set takes its name once, in any letter
  // case, so the message lists it once, in the order in which the links meet it.
  NameSet known;
  std::vector<std::string_view> missing;
  const auto check = [&](const SwmmLink& link) {
    for (const std::string_view node : {link.node1, link.node2})
      if (!model.coordinates.find(node) && known.insert(node).second) missing.push_back(node);
  };
  // Orifices are not looked at here, since writeLinks leaves out those without a place and warns.
  // For conduits and weirs this has to pass before followLink runs, because placeOf dereferences
  // what it finds without a test.
  for (const SWMM_CONDUIT_TYPE& conduit : model.conduits) check(conduit);
  for (const SWMM_WEIR_TYPE& weir : model.weirs) check(weir);
  if (!missing.empty())
    failRun(joined("ERROR - Unable to find coordinates for node ", listNames(missing, 100)));
}

// ---- The way of a link on the map

void reportOverlap(const SwmmLink& link, std::string_view kind, Point kept, Point skipped) {
  const auto place = [](std::string_view label, Point point) {
    std::string line(label);
    appendFixed(line, point.x, 16, 3);
    line += ',';
    appendFixed(line, point.y, 16, 3);
    return line;
  };
  printLine("\nWARNNING - vertices overlapping, skip vertex2 for ", kind, ": ", link.name);
  printLine("Please check [VERTICES] and [COORDINATES] block for the following vertices: ");
  // The point called vertex2 is the dropped one, though it comes earlier in the line than vertex1.
  printLine(place("vertex1: ", kept), "\n", place("vertex2: ", skipped));
}

// From node to node through its vertices. Of points in one place the last is kept.
void followLink(const SwmmModel& model, const SwmmLink& link, std::string_view kind,
                std::vector<Point>& line) {
  constexpr double samePlace = 1e-6;
  // The caller hands in the same vector for each link, so assign clears the points of the link
  // before.
  line.assign(1, model.placeOf(link.node1));
  if (const SWMM_LINK_VERTICES_TYPE* const vertices = model.vertices.find(link.name))
    line.insert(line.end(), vertices->points.begin(), vertices->points.end());
  line.push_back(model.placeOf(link.node2));
  // Going backwards lets an erase at k - 1 shift the kept point into that place, where the next
  // step compares it with its new predecessor. With A, B, B', C and B on B', k = 2 drops B, and k
  // = 1 then compares B' with A. Two points always stay, so a link whose ends coincide is still a
  // line.
  for (std::size_t k = line.size() - 1; k > 0 && line.size() > 2; --k) {
    const Point kept = line[k], before = line[k - 1];
    if (std::hypot(kept.x - before.x, kept.y - before.y) >= samePlace) continue;
    reportOverlap(link, kind, kept, before);
    line.erase(line.begin() + static_cast<std::ptrdiff_t>(k) - 1);
  }
}

// The result is the longest text that names them.
std::size_t nameMatrices(const Conversion& conversion, const std::string& layerName) {
  std::size_t longest = 0;
  SectionTables tables({layerName}, "Inlet_Type");
  for (SWMM_ORIFICE_TYPE& orifice : conversion.model.orifices) {
    // Only bottom orifices with both ends on the map get table names. These names are what
    // hasMatrices tests, so writeOrificeMatrices later writes tables for just the same ones.
    // Conversion is const here, but its model is a reference and can be changed.
    if (!orifice.isBottom() || !missingEnd(conversion.model, orifice).empty()) continue;
    const std::string stem = joined("matrix_flow/", asFileName(orifice.name));
    orifice.flows = tables.claim(conversion.folder, stem + "_Q", {orifice.heading("Flow")});
    orifice.areas = tables.claim(conversion.folder, stem + "_A", {orifice.heading("Area")});
    longest = std::max(longest, orifice.inletType().size());
  }
  tables.warnOfNumbered();
  return longest;
}

}  // namespace

void giveIds(SwmmModel& model) {
  std::vector<std::string> names;
  // Both passes go through this one walk, so the n-th name and the n-th ID belong to the same
  // item. A kind added to the walk is covered in both passes; with separate loops, a different
  // order would hand IDs to the wrong items.
  const auto forEachOne = [&](const auto& use) {
    for (auto& conduit : model.conduits) use(conduit);
    for (auto& weir : model.weirs) use(weir);
    for (auto& orifice : model.orifices) use(orifice);
    for (auto& junction : model.junctions) use(junction);
  };
  forEachOne([&](const auto& item) { names.emplace_back(item.name); });
  std::vector<std::string> ids = networkIds(names);
  auto id = ids.begin();
  // This counts on networkIds returning an ID for each name, in the order of the names.
  forEachOne([&](auto& item) { item.id = std::move(*id++); });
}

void writeLinks(Conversion& conversion) {
  SwmmModel& model = conversion.model;
  // Comes before the layer is opened, as missing coordinates of a conduit or weir end the run.
  checkPlaces(model);
  const std::string name = conversion.layerName("1d_nwk_");
  // The matrix names have to be settled before the layer's fields are laid out, because the
  // longest one sets the width of the inlet type: 30 characters or none give 50, and 72 give 72.
  const int inletTypeWidth = std::max(50, static_cast<int>(nameMatrices(conversion, name)));
  const NetworkLayout layout = {.inletTypeWidth = inletTypeWidth, .hasComment = true};
  FeatureWriter layer(name, "L", networkFields(layout));
  std::vector<Point> line;
  // The fields and each record are built from the same layout and have to stay that way, or the
  // values would not fit the columns. The flag is set only after a link is written, so an empty
  // layer does not count as output.
  const auto write = [&](const SwmmLink& link, std::string_view kind,
                         const NetworkAttributes& channel) {
    followLink(model, link, kind, line);
    layer.write(GisKind::polyline, line, networkRecord(channel, layout));
    conversion.hasOutputs = true;
  };

  if (model.conduits.size() > 0) printLine("\nOutputting conduit data to 1d_nwk file.");
  if (model.losses.size() > 0) printLine("\nProcessing information from [LOSSES] block");
  for (const SWMM_CONDUIT_TYPE& conduit : model.conduits)
    write(conduit, "conduit", convertConduits(conversion, conduit));
  if (model.weirs.size() > 0)
    printLine(
        "\nOutputting weir data to 1d_nwk file - some SWMM weir types do not have a direct "
        "coversion to VORTAN yet.");
  for (const SWMM_WEIR_TYPE& weir : model.weirs)
    write(weir, "weir", convertWeirs(conversion, weir));
  if (model.orifices.size() > 0)
    printLine(
        "\nOutputting orifice data to 1d_nwk file - some SWMM orifice types do not have a direct "
        "conversion to VORTAN yet.");
  for (const SWMM_ORIFICE_TYPE& orifice : model.orifices) {
    // This is the test that nameMatrices made, so an orifice skipped here has no tables either.
    const std::string missing = missingEnd(model, orifice);
    if (!missing.empty())
      msgWrite(1, joined("WARNING: Unable to find coordinates for ", missing, " orifice ",
                         orifice.name));
    else
      write(orifice, "orifice", convertOrifices(conversion, orifice));
  }
  layer.close();
}

void writeJunctions(Conversion& conversion) {
  const SwmmModel& model = conversion.model;
  printLine("\nOutputting junction data to 1d_nwk file.\n");
  const NetworkLayout layout = {.hasComment = true};
  FeatureWriter layer(conversion.layerName("1d_nwk_", "_junctions"), "P", networkFields(layout));
  std::vector<std::string_view> missing;
  for (const SWMM_JUNCTION_TYPE& junction : model.junctions) {
    // A junction without coordinates is no reason to stop: its name is collected for one warning
    // after the layer is closed, and the others are still written.
    const Point* const place = model.coordinates.find(junction.name);
    if (!place) {
      missing.push_back(junction.name);
      continue;
    }
    layer.writePoint(*place, networkRecord(convertJunction(junction), layout));
    conversion.hasOutputs = true;
  }
  layer.close();
  if (!missing.empty())
    msgWrite(1,
             joined("WARNING - Junctions without coordinates are left out: ", listNames(missing)));
}

}  // namespace vortan::drainlay
