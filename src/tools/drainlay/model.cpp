/*
 * Builds a SwmmModel from the sections of a SWMM input file and answers for the levels of its
 * nodes. Sections with one item per row go through readItems, which stores each under its name and
 * reports how many came; transects and vertices spread over several rows and have readers of their
 * own. The order in the constructor matters: cross-sections look up conduits, and findTransects
 * needs conduits, cross-sections and transects. The last steps gather what the conversion can't
 * carry over as it stands, such as offsets at junctions.
 */
#include "tools/drainlay/model.h"

#include <algorithm>

#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {
namespace {

// Calls read(row) for every row; the result is false when there is no such section.
template <typename Read>
bool readSection(const SwmmFile& file, const SwmmSection& section, const Read& read) {
  // A section that is there without rows still counts, so that its readers report 0 found.
  if (!file.has(section.name)) return false;
  printLine("\nReading [", section.name, "] data...");
  file.forEachRow(section, read);
  printLine("   Finished.");
  return true;
}

void reportFound(std::size_t count, std::string_view items) {
  printLine("Found ", strFromInt(static_cast<std::int64_t>(count)), " ", items, ".");
}

// The first word of a row for a node or link. One that is there twice, as behind a merge that left
// both versions in the file, would be in the network twice.
std::string_view uniqueName(const SwmmRow& row, std::string_view items, NameSet& names) {
  const std::string_view name = row.text(0);
  // The caller's set decides where a name must be unique: one serves all node sections and another
  // all link sections. A junction and an outfall can't share a name, but a node and a link can.
  if (!names.insert(name).second) failRun(joined("ERROR - Two ", items, " have the name ", name));
  return name;
}

// Each row makes an item, whose name is its first word.
template <typename Item, typename Make>
void readItems(const SwmmFile& file, const SwmmSection& section, NamedItems<Item>& items,
               const Make& make) {
  // Several sections may fill the same list, as OUTFALLS, DIVIDERS and STORAGE do, so only the
  // growth is reported.
  const std::size_t before = items.size();
  if (readSection(file, section, [&](const SwmmRow& row) { items.add(row.text(0), make(row)); }))
    reportFound(items.size() - before, section.items);
}

void readOptions(const SwmmFile& file, SwmmModel& model) {
  file.forEachRow({"OPTIONS"}, [&](const SwmmRow& row) {
    // Later rows override earlier ones. Flow units other than the three below clear isMetric, and
    // so does a missing value.
    const std::string_view value = row.text(1, "");
    if (strEqualNoCase(row.text(0), "FLOW_UNITS"))
      model.isMetric = strEqualNoCase(value, "CMS") || strEqualNoCase(value, "LPS") ||
                       strEqualNoCase(value, "MLD");
    if (strEqualNoCase(row.text(0), "LINK_OFFSETS"))
      model.hasElevationOffsets = strEqualNoCase(value, "ELEVATION");
  });
}

void readNodes(const SwmmFile& file, SwmmModel& model) {
  NameSet names;
  readItems(file,
            {"COORDINATES", "coordinate points", "Coordinates",
             "ERROR - Unexpected End of Coordinates line.  Erroneous line is:"},
            model.coordinates, [](const SwmmRow& row) {
              return Point{row.real(1), row.real(2)};
            });
  readItems(file, {"JUNCTIONS", "junctions", "[junction] block"}, model.junctions,
            [&](const SwmmRow& row) {
              return SWMM_JUNCTION_TYPE{uniqueName(row, "nodes", names), row.number(1)};
            });
  constexpr SwmmSection others[] = {{"OUTFALLS", "outfalls", "[OUTFALLS] block"},
                                    {"DIVIDERS", "dividers", "[DIVIDERS] block"},
                                    {"STORAGE", "storage units", "[STORAGE] block"}};
  for (const SwmmSection& section : others)
    readItems(file, section, model.otherInverts, [&](const SwmmRow& row) {
      // Called for its check alone; readItems stores the invert under the name.
      uniqueName(row, "nodes", names);
      return row.number(1);
    });
}

std::optional<float> offsetOf(const SwmmRow& row, std::size_t column) {
  // A "*" gives nullopt as well, and levelAt then answers with the invert itself.
  return row.has(column) ? std::optional(row.number(column)) : std::nullopt;
}

bool isGated(const SwmmRow& row, std::size_t column) {
  // A missing word means no gate and any word but NO means one, whereas the flap gate in LOSSES
  // needs YES.
  return !strEqualNoCase(row.text(column, "NO"), "NO");
}

void readLinks(const SwmmFile& file, SwmmModel& model) {
  NameSet names;
  const auto linkOf = [&](const SwmmRow& row) {
    return SwmmLink{uniqueName(row, "links", names), row.text(1), row.text(2)};
  };
  readItems(file, {"CONDUITS", "conduits", "[conduits] block"}, model.conduits,
            [&](const SwmmRow& row) {
              return SWMM_CONDUIT_TYPE{linkOf(row), row.number(3), row.number(4), offsetOf(row, 5),
                                       offsetOf(row, 6)};
            });
  readItems(file,
            {"WEIRS", "weirs", "[WEIRS] block",
             "ERROR - Reading [WEIRS] block line.  input data is not complete",
             "accepted formats are:\n"
             "Name Node1 Node2 Type CrestHt Cd\n"
             "Name Node1 Node2 Type CrestHt Cd Gated EC Cd2\n"
             "Name Node1 Node2 Type CrestHt Cd Gated EC Cd2 Sur\n"
             "Name Node1 Node2 Type CrestHt Cd Gated EC Cd2 Sur Width Surface"},
            model.weirs, [&](const SwmmRow& row) {
              return SWMM_WEIR_TYPE{linkOf(row), row.text(3), offsetOf(row, 4), row.number(5),
                                    isGated(row, 6)};
            });
  readItems(file, {"ORIFICES", "orifices", "[ORIFICES] block"}, model.orifices,
            [&](const SwmmRow& row) {
              return SWMM_ORIFICE_TYPE{linkOf(row), row.text(3), offsetOf(row, 4), row.number(5),
                                       isGated(row, 6)};
            });
  for (const std::string_view section : {"PUMPS", "OUTLETS"})
    file.forEachRow({section}, [&](const SwmmRow& row) {
      // Only the names are kept, but they too must differ from those of the other links.
      model.pumpsAndOutlets.push_back(uniqueName(row, "links", names));
    });
}

SWMM_XSECTION_TYPE readXsection(const SwmmRow& row, const SwmmModel& model) {
  const std::string_view link = row.text(0), shapeName = row.text(1);
  const Shape& shape = shapeNamed(shapeName);
  const auto size = [&](int number) {
    // Sizes begin in column 2, so size(1) reads that one. Columns beyond the shape's own number of
    // sizes are not read and give 0, even if they hold text.
    return number <= shape.sizes ? row.real(static_cast<std::size_t>(number) + 1) : 0;
  };
  constexpr std::size_t barrels = 6;
  // Six words mean that columns 0 to 5 are there and just the barrels are lacking. Links other
  // than conduits get 1 without a message.
  if (row.size() == barrels && model.conduits.find(link))
    msgWrite(0, "WARRNING - Reading [xsections] block line.  Barrels is not defined. Use 1:",
             strTrimRight(row.line()));
  return {link,
          &shape,
          shapeName,
          shape.isIrregular() ? row.text(2) : "",
          size(1),
          size(2),
          size(3),
          size(4),
          row.integer(barrels, 1)};
}

// ---- Transects: NC rows with Manning's n, X1 rows that begin a transect, GR rows with its points

class TransectReader {
 public:
  explicit TransectReader(NamedItems<SWMM_TRANSECT_TYPE>& transects) : transects_(transects) {}

  // Each row works on the state that earlier ones left: NC values hold for later transects until
  // replaced, X1 copies them into a new transect, and GR adds points to the latest one. Rows with
  // other keywords are passed over.
  void read(const SwmmRow& row) {
    const std::string_view keyword = row.text(0);
    if (strEqualNoCase(keyword, "NC")) readRoughness(row);
    if (strEqualNoCase(keyword, "X1")) startTransect(row);
    if (strEqualNoCase(keyword, "GR")) readPoints(row);
  }

 private:
  // 0 leaves a value as it was.
  void readRoughness(const SwmmRow& row) {
    std::size_t column = 0;
    // Columns 1 to 3 hold left, right and channel in this order, and all three must be there.
    for (double* const n : {&next_.nLeft, &next_.nRight, &next_.nChannel})
      if (const double value = row.real(++column); value > 0) *n = value;
  }

  void startTransect(const SwmmRow& row) {
    widthFactor_ = row.real(8, 0);
    // A factor of 0 or none means no scaling. It is kept as a member because the GR rows that
    // follow scale their stations by it too.
    if (widthFactor_ == 0) widthFactor_ = 1;
    elevationOffset_ = row.real(9, 0);
    next_.name = row.text(1);
    next_.xLeft = row.real(3) * widthFactor_;
    next_.xRight = row.real(4) * widthFactor_;
    // The copy begins without points, since next_ never gets any. current_ is set anew with each
    // transect, before points are added to it.
    current_ = &transects_.add(next_.name, next_);
  }

  void readPoints(const SwmmRow& row) {
    constexpr std::size_t mostPoints = 1500;
    // A keyword and complete pairs make an odd number of words. A GR row ahead of the first X1 is
    // refused as well.
    if (!current_ || row.size() % 2 == 0)
      row.refuse("ERROR - Reading [TRANSECTS] block line.  Elev/Station data incomplete. line is:");
    // Pairs give the elevation first, but points take the station first: with a factor of 2 and an
    // offset of 1, GR 10 0 8 5 adds (0, 11) and (10, 9).
    for (std::size_t i = 1; i < row.size(); i += 2)
      current_->points.push_back({row.real(i + 1) * widthFactor_, row.real(i) + elevationOffset_});
    if (current_->points.size() > mostPoints)
      failRun(
          joined("ERROR - Number of XZ of a TRANSECTS exceeds maximum: ", strFromInt(mostPoints)));
  }

  NamedItems<SWMM_TRANSECT_TYPE>& transects_;
  SWMM_TRANSECT_TYPE next_;
  SWMM_TRANSECT_TYPE* current_ = nullptr;
  double widthFactor_ = 1, elevationOffset_ = 0;
};

void readTransects(const SwmmFile& file, SwmmModel& model) {
  TransectReader reader(model.transects);
  const SwmmSection section = {"TRANSECTS", "TRANSECTS", "[TRANSECTS] block"};
  if (readSection(file, section, [&](const SwmmRow& row) { reader.read(row); }))
    reportFound(model.transects.size(), section.items);
}

void readVertices(const SwmmFile& file, SwmmModel& model) {
  std::int64_t rows = 0;
  const bool isThere =
      readSection(file, {"VERTICES", "", "[VERTICES] block"}, [&](const SwmmRow& row) {
        // Each row adds one vertex in the order of the file; the rows of a link need not be
        // adjacent.
        SWMM_LINK_VERTICES_TYPE* link = model.vertices.find(row.text(0));
        if (!link) link = &model.vertices.add(row.text(0), {});
        link->points.push_back({row.real(1), row.real(2)});
        ++rows;
      });
  if (isThere)
    reportFound(model.vertices.size(),
                joined("links with a total of ", strFromInt(rows), " additional vertices"));
}

void findTransects(SwmmModel& model) {
  for (const SWMM_XSECTION_TYPE& section : model.xsections) {
    if (!section.shape->isIrregular()) continue;
    SWMM_TRANSECT_TYPE* const transect = model.transects.find(section.transect);
    // A transect without points counts as missing.
    const bool isUsable = transect && !transect->points.empty();
    (isUsable ? transect->links : model.withoutTransect).push_back(section.link);
    // Only the section of a conduit sets this, not that of a weir or orifice.
    model.usesTransects |= isUsable && model.conduits.find(section.link);
  }
}

}  // namespace

SwmmModel::SwmmModel(const SwmmFile& file) {
  readOptions(file, *this);
  readNodes(file, *this);
  readLinks(file, *this);
  readItems(file, {"XSECTIONS", "xsections", "[xsections] block"}, xsections,
            [&](const SwmmRow& row) { return readXsection(row, *this); });
  readTransects(file, *this);
  readItems(file, {"LOSSES", "LOSSES", "[LOSSES] block"}, losses, [](const SwmmRow& row) {
    const bool hasCoefficient = row.real(1, 0) != 0 || row.real(2, 0) != 0 || row.real(3, 0) != 0;
    return SWMM_LOSS_TYPE{hasCoefficient, strEqualNoCase(row.text(4, "NO"), "YES")};
  });
  readVertices(file, *this);

  findTransects(*this);
  for (const SWMM_XSECTION_TYPE& section : xsections)
    if (!hasSize(section)) withoutSize.push_back(section.link);
  const auto isAboveJunction = [&](std::string_view node, std::optional<float> offset) {
    // A junction has both levels, so the optionals compare by value. An invert of 10 and a depth
    // offset of 0.5 give 10.5 > 10; without an offset both are 10 and the result is false.
    return junctions.find(node) && levelAt(node, offset) > invertOf(node);
  };
  for (const SWMM_CONDUIT_TYPE& conduit : conduits) {
    if (isAboveJunction(conduit.node1, conduit.inOffset) ||
        isAboveJunction(conduit.node2, conduit.outOffset))
      withOffsets.push_back(conduit.name);
    const SWMM_LOSS_TYPE* const loss = losses.find(conduit.name);
    // Adds 1 or 0. Going by conduits leaves out losses under names that belong to none.
    conduitsWithLosses += loss && loss->hasCoefficient;
  }
}

std::optional<float> SwmmModel::invertOf(std::string_view node) const {
  if (const SWMM_JUNCTION_TYPE* const junction = junctions.find(node)) return junction->invertElev;
  if (const float* const invert = otherInverts.find(node)) return *invert;
  return std::nullopt;
}

std::optional<float> SwmmModel::levelAt(std::string_view node, std::optional<float> offset) const {
  // An unknown node gives nullopt, and a known one without an offset its invert. With an invert of
  // 10, an offset of 12 means level 12 as an elevation and 22 as a depth; an elevation of 0
  // becomes 10.
  const std::optional<float> invert = invertOf(node);
  if (!invert || !offset) return invert;
  // SWMM ignores elevations below the invert: 0 stands for none.
  return hasElevationOffsets ? std::max(*offset, *invert) : *invert + *offset;
}

}  // namespace vortan::drainlay
