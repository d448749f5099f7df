// Lines as lists of vertices: their directions, distances along them, and vertices added between.
#pragma once

#include <cmath>
#include <cstddef>
#include <span>
#include <vector>

#include "common/geometry/angles.h"
#include "common/geometry/measures.h"
#include "common/geometry/point.h"

namespace vortan {

// The nearest vertices before and after one that lie elsewhere. They say where the line goes, also
// where a vertex stands twice. At the ends of the line the vertex takes the place of a missing one.
struct Neighbours {
  Point before, after;

  // In degrees counter-clockwise from east; 0 when the whole line is one place.
  float direction() const { return atan2Degrees(after.y - before.y, after.x - before.x); }
};
std::vector<Neighbours> neighboursAlong(std::span<const Point> line);
// Whether an inner vertex stands where the one before it does, which leaves its direction in doubt.
// The line is compared with a grid of these cells.
bool isDuplicateVertex(std::span<const Point> line, std::size_t vertex, double cellSize);

// The distance of each vertex from the first one, along the line.
std::vector<double> chainagesAlong(std::span<const Point> line);
// From one vertex to the next; it says how many decimals they need (decimalsForSteps).
double averageStep(std::span<const Point> line);

// How many vertices cut the way from a to b into equal parts of no more than `spacing`, divided in
// its precision. None when that is 0 or negative. Not finite for coordinates that aren't.
template <typename Real>
double verticesBetween(Point a, Point b, Real spacing) {
  const Real length = point_distance(a, b);
  return spacing <= 0 || length <= spacing ? 0 : std::floor(length / spacing);
}
// The line with all of them.
template <typename Real>
std::vector<Point> insertVertices(std::span<const Point> line, Real spacing) {
  std::vector<Point> result;
  for (std::size_t i = 0; i + 1 < line.size(); ++i) {
    const Point a = line[i], b = line[i + 1];
    const double parts = verticesBetween(a, b, spacing) + 1;
    for (double n = 0; n < parts; ++n)
      result.push_back({a.x + (b.x - a.x) * (n / parts), a.y + (b.y - a.y) * (n / parts)});
  }
  if (!line.empty()) result.push_back(line.back());
  return result;
}

}  // namespace vortan
