/*
 * Walks a line segment by segment and collects where it meets the parts of `others`. findCrossings
 * gives the crossings of one segment, sorted and without repeats; cross strings them together with
 * the line's vertices. Both public functions use cross, one for the count and one for the whole
 * result.
 */
#include "library/geometry/crossings.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/geometry/box.h"
#include "common/geometry/segments.h"

namespace vortan {
namespace {

// The crossings within a segment and at its end, in their order, each once. Places that differ by
// no more than rounding are the same.
void findCrossings(Point a, Point b, const Polygon& others, double rounding,
                   std::vector<Point>& found) {
  found.clear();
  const auto holds = [=](Point from, Point to, Point place) {
    return boxAround(std::array{from, to}).touches(boxAround({&place, 1}), rounding);
  };
  const auto isBeside = [=](Point p) { return distance_to_line(a, b, p) > rounding; };
  for (std::size_t part = 0; part < others.ringCount(); ++part) {
    const auto other = others.ring(part);
    for (std::size_t i = 1; i < other.size(); ++i) {
      const Point from = other[i - 1], to = other[i];
      if (!isBeside(from) && !isBeside(to)) continue;  // it runs along the line
      const auto place = intersect_lines(a, b, from, to);
      // A place at `a` belongs to the end of the segment before, or is the line's start, which
      // doesn't count.
      if (place && holds(a, b, *place) && holds(from, to, *place) &&
          !points_coincide(*place, a, rounding))
        found.push_back(*place);
    }
  }
  const auto along = [&](Point p) { return (p.x - a.x) * (b.x - a.x) + (p.y - a.y) * (b.y - a.y); };
  // unique compares neighbours, hence the sort along the segment first.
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
      // Grows with the coordinates: 500000 gives 5e-7.
      const double rounding =
          1e-12 * std::max({std::abs(a.x), std::abs(a.y), std::abs(b.x), std::abs(b.y)});
      findCrossings(a, b, others, rounding, found);
      for (const Point place : found) {
        // A crossing at `b` adds no point, since line[v] follows below. It still counts as a
        // crossing, except at the line's last vertex.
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
  // An empty line has no line[0] to test and leaves this false.
  result.startsInside =
      !line.empty() && inside_polygon(line[0], polygon) && !isOnBoundary(line[0], polygon);
  return result;
}

}  // namespace vortan
