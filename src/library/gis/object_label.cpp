#include "library/gis/object_label.h"

#include <span>
#include <vector>

#include "common/geometry/lines.h"

namespace vortan {
namespace {

// Half-way along the line.
GisLabel lineLabel(std::span<const Point> points) {
  if (points.empty()) return {};
  const std::vector<double> along = chainagesAlong(points);
  GisLabel label{.position = points.front(), .length = static_cast<float>(along.back())};
  const double half = 0.5 * along.back();
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double segment = along[i] - along[i - 1];
    if (segment == 0 || along[i] < half) continue;
    const Point a = points[i - 1], b = points[i];
    const double share = (half - along[i - 1]) / segment;
    label.position = {a.x + share * (b.x - a.x), a.y + share * (b.y - a.y)};
    label.angle = atan2Degrees(b.y - a.y, b.x - a.x);
    break;
  }
  return label;
}

// The mean of the vertices. Every ring but the last counts whole, with its second vertex once more.
Point regionCentre(const GIS_OBJECT_TYPE& object) {
  Point sum;
  double count = 0;
  const auto add = [&](Point point) {
    sum = {sum.x + point.x, sum.y + point.y};
    ++count;
  };
  for (std::size_t part = 0; part < object.partCount(); ++part) {
    const std::size_t begin = object.partBegin(part), end = object.partEnd(part);
    const bool last = part + 1 == object.partCount();
    for (std::size_t i = begin; i + (last ? 1 : 0) < end; ++i) add(object.points[i]);
    if (!last && end - begin > 1) add(object.points[begin + 1]);
  }
  return count > 0 ? Point{sum.x / count, sum.y / count} : Point{};
}

}  // namespace

GisLabel gisObjectLabel(const GIS_OBJECT_TYPE& object) {
  const std::vector<Point>& points = object.points;
  switch (object.kind) {
    case GisKind::none:
    case GisKind::ellipse:
    case GisKind::arc:
      return {};
    case GisKind::line:
    case GisKind::polyline:
    case GisKind::multiPolyline:
    case GisKind::rectangle:
    case GisKind::roundedRectangle:
      return lineLabel(std::span(points).first(object.partEnd(0)));
    case GisKind::region:
      return {object.hasCentre ? object.centre : regionCentre(object)};
    case GisKind::point:
    case GisKind::multipoint:
    case GisKind::text:
      return {points.empty() ? Point{} : points.front()};
  }
  return {};
}

}  // namespace vortan
