#include "library/geometry/crossings.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/segments.h"

namespace vortan {
namespace {

// The crossings within a segment and at its end, in their order, each once. Places that differ by
// no more than rounding are the same.
void findCrossings(Point a, Point b, const Polygon& others, double rounding,
                   std::vector<Point>& found) {
  found.clear();
  for (std::size_t part = 0; part < others.ringCount(); ++part) {
    const auto other = others.ring(part);
    for (std::size_t i = 1; i < other.size(); ++i) {
      const auto crosses = [&](Point from, Point to) {
        return intersect_segments_tol(a, b, from, to) == Crossing::both;
      };
      // A segment doesn't hold its start: it is the end of the one before, but for the first.
      if (!crosses(other[i - 1], other[i]) && (i > 1 || !crosses(other[1], other[0]))) continue;
      const auto place = intersect_lines(a, b, other[i - 1], other[i]);
      if (place && !points_coincide(*place, a, rounding)) found.push_back(*place);
    }
  }
  const auto along = [&](Point p) { return (p.x - a.x) * (b.x - a.x) + (p.y - a.y) * (b.y - a.y); };
  std::ranges::sort(found, {}, along);
  const auto again =
      std::ranges::unique(found, [&](Point p, Point q) { return points_coincide(p, q, rounding); });
  found.erase(again.begin(), again.end());
}

CrossedLine cross(std::span<const Point> line, const Polygon& others) {
  CrossedLine result;
  std::vector<Point> found;
  for (std::size_t v = 0; v < line.size(); ++v) {
    if (v > 0) {
      const Point a = line[v - 1], b = line[v];
      const double rounding =
          1e-12 * std::max({std::abs(a.x), std::abs(a.y), std::abs(b.x), std::abs(b.y)});
      findCrossings(a, b, others, rounding, found);
      for (const Point place : found) {
        const bool isVertex = points_coincide(place, b, rounding);
        if (!isVertex) result.points.push_back(place);
        if (!isVertex || v + 1 < line.size()) result.crossings.push_back(place);
      }
    }
    result.points.push_back(line[v]);
  }
  return result;
}

}  // namespace

std::size_t count_line_crossings(std::span<const Point> line, const Polygon& others) {
  return cross(line, others).crossings.size();
}

CrossedLine insert_line_crossings(std::span<const Point> line, const Polygon& polygon) {
  CrossedLine result = cross(line, polygon);
  // The two tests differ on the boundary only.
  result.startsInside =
      !line.empty() && inside_polygon(line[0], polygon) && insidePolygonHalfOpen(line[0], polygon);
  return result;
}

}  // namespace vortan
