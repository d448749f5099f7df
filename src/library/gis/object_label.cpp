#include "library/gis/object_label.h"

#include <cmath>
#include <span>
#include <vector>

#include "common/geometry/angles.h"

namespace vortan {
namespace {

float distance(Point a, Point b) { return static_cast<float>(std::hypot(b.x - a.x, b.y - a.y)); }

// Half-way along the line. Lengths are summed in single precision, as the result is.
GisLabel lineLabel(std::span<const Point> points) {
  if (points.empty()) return {};
  GisLabel label{points.front()};
  for (std::size_t i = 1; i < points.size(); ++i)
    label.length += distance(points[i - 1], points[i]);
  const float half = label.length * 0.5f;
  float passed = 0;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const Point a = points[i - 1], b = points[i];
    const float segment = distance(a, b);
    if (segment > 0 && passed + segment >= half) {
      const double share = static_cast<double>(half - passed) / static_cast<double>(segment);
      label.position = {a.x + share * (b.x - a.x), a.y + share * (b.y - a.y)};
      label.angle = atan2Degrees(b.y - a.y, b.x - a.x);
      break;
    }
    passed += segment;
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
