/*
 * Compares vertices of a line with the ones beside them and sums the segments in double precision;
 * vertices that point_distance finds 0 apart count as one place.
 */
#include "common/geometry/lines.h"

#include <algorithm>

namespace vortan {

std::vector<Neighbours> neighboursAlong(std::span<const Point> line) {
  std::vector<Neighbours> neighbours;
  neighbours.reserve(line.size());
  // Each round gives one run of vertices at the same place the same entry: for A, B, B, C the
  // second round covers both B, with A before and C after. The size of the result is where the
  // next run begins.
  for (std::size_t first = 0; first < line.size(); first = neighbours.size()) {
    const Point here = line[first];
    std::size_t end = first + 1;
    while (end < line.size() && point_distance(here, line[end]) == 0) ++end;
    neighbours.resize(end,
                      {first == 0 ? here : line[first - 1], end == line.size() ? here : line[end]});
  }
  return neighbours;
}

bool isDuplicateVertex(std::span<const Point> line, std::size_t vertex, double cellSize) {
  const double closest = std::min<double>(0.0001f, cellSize / 1000);  // cells may be in degrees
  return vertex > 0 && vertex + 1 < line.size() &&
         point_distance(line[vertex - 1], line[vertex]) < closest;
}

std::vector<double> chainagesAlong(std::span<const Point> line) {
  std::vector<double> chainages(line.size());
  for (std::size_t v = 1; v < line.size(); ++v)
    chainages[v] = chainages[v - 1] + segmentLength(line[v - 1], line[v]);
  return chainages;
}

double averageStep(std::span<const Point> line) {
  double length = 0;
  for (std::size_t v = 1; v < line.size(); ++v) length += segmentLength(line[v - 1], line[v]);
  return length / static_cast<double>(line.size() - 1);
}

}  // namespace vortan
