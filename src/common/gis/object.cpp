// The objects of GIS layers and their kinds.
#include "common/gis/layer.h"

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
