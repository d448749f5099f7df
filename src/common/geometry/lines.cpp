#include "common/geometry/lines.h"

#include <cmath>

#include "common/geometry/measures.h"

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

bool isDuplicateVertex(std::span<const Point> line, std::size_t vertex) {
  return vertex > 0 && vertex + 1 < line.size() &&
         point_distance(line[vertex - 1], line[vertex]) < 0.0001f;
}

std::vector<float> chainagesAlong(std::span<const Point> line) {
  std::vector<float> chainages(line.size());
  for (std::size_t v = 1; v < line.size(); ++v)
    chainages[v] = chainages[v - 1] + point_distance(line[v - 1], line[v]);
  return chainages;
}

double verticesBetween(Point a, Point b, float spacing) {
  const float length = point_distance(a, b);
  return spacing <= 0 || length <= spacing ? 0 : std::floor(static_cast<double>(length) / spacing);
}

std::vector<Point> insertVertices(std::span<const Point> line, float spacing) {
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
