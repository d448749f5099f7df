// Lines as lists of vertices: their directions, distances along them, and vertices added between.
#pragma once

#include <span>
#include <vector>

#include "common/geometry/angles.h"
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
bool isDuplicateVertex(std::span<const Point> line, std::size_t vertex);

// The distance of each vertex from the first one, along the line.
std::vector<float> chainagesAlong(std::span<const Point> line);

// How many vertices cut the way from a to b into equal parts of no more than `spacing`. None when
// that is 0 or negative. Not finite for coordinates that aren't.
double verticesBetween(Point a, Point b, float spacing);
// The line with all of them.
std::vector<Point> insertVertices(std::span<const Point> line, float spacing);

}  // namespace vortan
