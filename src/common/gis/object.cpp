// The objects of GIS layers and their kinds.
#include "common/gis/backend.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/threads.h"

namespace vortan {
namespace {

struct KindRow {
  GisKind kind;
  std::string_view name;
  char letter;
};

constexpr KindRow kinds[] = {
    {GisKind::none, "NONE", ' '},
    {GisKind::point, "POINT", 'P'},
    {GisKind::multipoint, "MULTIPOINT", 'P'},
    {GisKind::line, "LINE", 'L'},
    {GisKind::polyline, "PLINE", 'L'},
    {GisKind::multiPolyline, "PLINE MULTIPLE", 'L'},
    {GisKind::region, "REGION", 'R'},
    {GisKind::text, "TEXT", 'P'},
    {GisKind::rectangle, "RECT", ' '},
    {GisKind::roundedRectangle, "ROUNDRECT", ' '},
    {GisKind::ellipse, "ELLIPSE", ' '},
    {GisKind::arc, "ARC", ' '},
};

const KindRow& rowOf(GisKind kind) { return kinds[static_cast<std::size_t>(kind)]; }

}  // namespace

const GIS_OBJECT_TYPE& gisUsableParts(const GIS_OBJECT_TYPE& object, GIS_OBJECT_TYPE& rest,
                                      std::size_t leastRegionVertices) {
  const bool isRegion = object.kind == GisKind::region;
  const std::size_t least = isRegion ? 3 : gisIsLine(object.kind) ? 2 : 0;
  const auto isUsable = [&](std::size_t part) { return object.partPoints(part).size() >= least; };
  const auto hasArea = [&](const GIS_OBJECT_TYPE& shape) {
    return !isRegion || gisVertexCount(shape) >= leastRegionVertices;
  };
  std::size_t usable = 0;
  for (std::size_t part = 0; part < object.partCount(); ++part) usable += isUsable(part);
  if (usable == object.partCount() && hasArea(object)) return object;

  gisInitialiseObject(rest);
  rest.kind = object.kind;
  for (std::size_t part = 0; part < object.partCount(); ++part) {
    if (!isUsable(part)) continue;
    const std::span<const Point> points = object.partPoints(part);
    rest.partStarts.push_back(rest.points.size());
    rest.points.insert(rest.points.end(), points.begin(), points.end());
  }
  const bool hasRest = !rest.points.empty() && hasArea(rest);
  if (!hasRest) gisInitialiseObject(rest);
  const Point place = object.points.empty() ? Point{} : object.points[0];
  inTurn([=] {
    msgWrite(1,
             hasRest ? "WARNING 2089 - Part of object ignored. It has too few points."
             : isRegion
                 ? "WARNING - A region without area is written as an object without geometry."
                 : "WARNING - A line without length is written as an object without geometry.",
             joined("          At ", strFromDouble(place.x), ", ", strFromDouble(place.y)));
  });
  return rest;
}

void gisInitialiseObject(GIS_OBJECT_TYPE& object) {
  object.kind = GisKind::none;
  object.points.clear();
  object.partStarts.clear();
  object.text.clear();
  object.hasCentre = false;
}

bool gisIsLine(GisKind kind) { return rowOf(kind).letter == 'L'; }

std::string_view gisKindName(GisKind kind) { return rowOf(kind).name; }

char gisLetter(GisKind kind) { return rowOf(kind).letter; }

std::size_t gisVertexCount(const GIS_OBJECT_TYPE& object) {
  return object.points.size() + (object.kind == GisKind::region ? object.partCount() : 0);
}

}  // namespace vortan
