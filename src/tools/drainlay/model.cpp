#include "tools/drainlay/model.h"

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
  if (!file.has(section.name)) return false;
  printLine("\nReading [", section.name, "] data...");
  file.forEachRow(section, read);
  printLine("   Finished.");
  return true;
}

void reportFound(std::size_t count, std::string_view items) {
  printLine("Found ", strFromInt(static_cast<std::int64_t>(count)), " ", items, ".");
}

// Each row makes an item, whose name is its first word.
template <typename Item, typename Make>
void readItems(const SwmmFile& file, const SwmmSection& section, NamedItems<Item>& items,
               const Make& make) {
  const std::size_t before = items.size();
  if (readSection(file, section, [&](const SwmmRow& row) { items.add(row.text(0), make(row)); }))
    reportFound(items.size() - before, section.items);
}

void readOptions(const SwmmFile& file, SwmmModel& model) {
  file.forEachRow({"OPTIONS"}, [&](const SwmmRow& row) {
    const std::string_view value = row.text(1, "");
    if (strEqualNoCase(row.text(0), "FLOW_UNITS"))
      model.isMetric = strEqualNoCase(value, "CMS") || strEqualNoCase(value, "LPS") ||
                       strEqualNoCase(value, "MLD");
    if (strEqualNoCase(row.text(0), "LINK_OFFSETS"))
      model.hasElevationOffsets = strEqualNoCase(value, "ELEVATION");
  });
}

void readNodes(const SwmmFile& file, SwmmModel& model) {
  readItems(file,
            {"COORDINATES", "coordinate points", "Coordinates",
             "ERROR - Unexpected End of Coordinates line.  Erroneous line is:"},
            model.coordinates, [](const SwmmRow& row) {
              return Point{row.real(1), row.real(2)};
            });
  readItems(file, {"JUNCTIONS", "junctions", "[junction] block"}, model.junctions,
            [](const SwmmRow& row) {
              return SWMM_JUNCTION_TYPE{row.text(0), row.number(1)};
            });
  constexpr SwmmSection others[] = {{"OUTFALLS", "outfalls", "[OUTFALLS] block"},
                                    {"DIVIDERS", "dividers", "[DIVIDERS] block"},
                                    {"STORAGE", "storage units", "[STORAGE] block"}};
  for (const SwmmSection& section : others)
    readItems(file, section, model.otherInverts, [](const SwmmRow& row) { return row.number(1); });
}

SwmmLink linkOf(const SwmmRow& row) { return {row.text(0), row.text(1), row.text(2)}; }

std::optional<float> offsetOf(const SwmmRow& row, std::size_t column) {
  if (row.text(column) == "*") return std::nullopt;
  return row.number(column);
}

bool isGated(const SwmmRow& row, std::size_t column) {
  return !strEqualNoCase(row.text(column, "NO"), "NO");
}

void readLinks(const SwmmFile& file, SwmmModel& model) {
  readItems(file, {"CONDUITS", "conduits", "[conduits] block"}, model.conduits,
            [](const SwmmRow& row) {
              return SWMM_CONDUIT_TYPE{linkOf(row), row.number(3), row.number(4)};
            });
  readItems(file,
            {"WEIRS", "weirs", "[WEIRS] block",
             "ERROR - Reading [WEIRS] block line.  input data is not complete",
             "accepted formats are:\n"
             "Name Node1 Node2 Type CrestHt Cd\n"
             "Name Node1 Node2 Type CrestHt Cd Gated EC Cd2\n"
             "Name Node1 Node2 Type CrestHt Cd Gated EC Cd2 Sur\n"
             "Name Node1 Node2 Type CrestHt Cd Gated EC Cd2 Sur Width Surface"},
            model.weirs, [](const SwmmRow& row) {
              return SWMM_WEIR_TYPE{linkOf(row), row.text(3), offsetOf(row, 4), row.number(5),
                                    isGated(row, 6)};
            });
  readItems(file, {"ORIFICES", "orifices", "[ORIFICES] block"}, model.orifices,
            [](const SwmmRow& row) {
              return SWMM_ORIFICE_TYPE{linkOf(row), row.text(3), offsetOf(row, 4), row.number(5),
                                       isGated(row, 6)};
            });
  for (const std::string_view section : {"PUMPS", "OUTLETS"})
    file.forEachRow({section},
                    [&](const SwmmRow& row) { model.pumpsAndOutlets.push_back(row.text(0)); });
}

SWMM_XSECTION_TYPE readXsection(const SwmmRow& row, const SwmmModel& model) {
  const std::string_view link = row.text(0), shapeName = row.text(1);
  const Shape& shape = shapeNamed(shapeName);
  const auto size = [&](int number) {
    return number <= shape.sizes ? row.real(static_cast<std::size_t>(number) + 1) : 0;
  };
  constexpr std::size_t barrels = 6;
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
    for (double* const n : {&next_.nLeft, &next_.nRight, &next_.nChannel})
      if (const double value = row.real(++column); value > 0) *n = value;
  }

  void startTransect(const SwmmRow& row) {
    widthFactor_ = row.real(8, 0);
    if (widthFactor_ == 0) widthFactor_ = 1;
    elevationOffset_ = row.real(9, 0);
    next_.name = row.text(1);
    next_.xLeft = row.real(3) * widthFactor_;
    next_.xRight = row.real(4) * widthFactor_;
    current_ = &transects_.add(next_.name, next_);
  }

  void readPoints(const SwmmRow& row) {
    constexpr std::size_t mostPoints = 1500;
    if (!current_ || row.size() % 2 == 0)
      row.refuse("ERROR - Reading [TRANSECTS] block line.  Elev/Station data incomplete. line is:");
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

// Rows of one link that follow each other belong together.
void readVertices(const SwmmFile& file, SwmmModel& model) {
  std::size_t rows = 0;
  std::string_view link;
  std::vector<Point>* points = nullptr;
  const bool isThere =
      readSection(file, {"VERTICES", "", "[VERTICES] block"}, [&](const SwmmRow& row) {
        const Point point = {row.real(1), row.real(2)};
        if (!points || !strEqualNoCase(row.text(0), link)) {
          link = row.text(0);
          points = &model.vertices.add(link, {}).points;
        }
        points->push_back(point);
        ++rows;
      });
  if (isThere)
    reportFound(model.vertices.size(),
                joined("links with a total of ", strFromInt(static_cast<std::int64_t>(rows)),
                       " additional vertices"));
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
    return SWMM_LOSS_TYPE{strEqualNoCase(row.text(4, "NO"), "YES")};
  });
  readVertices(file, *this);
}

Point SwmmModel::placeOf(std::string_view node) const {
  if (const Point* const place = coordinates.find(node)) return *place;
  failRun(joined("ERROR - Unable to find coordinates for node ", node));
}

std::optional<float> SwmmModel::invertOf(std::string_view node) const {
  if (const SWMM_JUNCTION_TYPE* const junction = junctions.find(node)) return junction->invertElev;
  if (const float* const invert = otherInverts.find(node)) return *invert;
  return std::nullopt;
}

std::optional<float> SwmmModel::crestOf(const SwmmLink& link, std::optional<float> offset) const {
  const std::optional<float> invert = invertOf(link.node1);
  if (!invert || !offset) return invert;
  return hasElevationOffsets ? *offset : *invert + *offset;
}

}  // namespace vortan::drainlay
