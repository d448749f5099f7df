#include "common/geometry/lines.h"

#include <algorithm>

#include "common/geometry/box.h"

namespace vortan {

std::vector<Neighbours> neighboursAlong(std::span<const Point> line) {
  std::vector<Neighbours> neighbours;
  neighbours.reserve(line.size());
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

double shortestStep(std::span<const Point> places) {
  const Box extent = boxAround(places);
  double shortest = std::hypot(extent.maxX - extent.minX, extent.maxY - extent.minY) / 10;
  for (std::size_t i = 1; i < places.size(); ++i)
    if (const double step = segmentLength(places[i - 1], places[i]); step > 0)
      shortest = std::min(shortest, step);
  return shortest;
}

}  // namespace vortan
