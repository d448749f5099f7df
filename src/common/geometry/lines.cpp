#include "common/geometry/lines.h"

#include <algorithm>
#include <limits>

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

float nearest_chainage(std::span<const Point> line, Point point, bool isClamped) {
  while (line.size() > 2 && line[line.size() - 2] == line.back())
    line = line.first(line.size() - 1);
  double nearest = std::numeric_limits<double>::infinity(), chainage = 0, passed = 0;
  for (std::size_t v = 1; v < line.size(); ++v) {
    const Point a = line[v - 1], way{line[v].x - a.x, line[v].y - a.y};
    const double length = std::hypot(way.x, way.y);
    const double along =
        length > 0 ? ((point.x - a.x) * way.x + (point.y - a.y) * way.y) / length : 0;
    const double within = std::clamp(along, 0.0, length);
    const double part = length > 0 ? within / length : 0;
    const double distance = std::hypot(a.x + way.x * part - point.x, a.y + way.y * part - point.y);
    if (distance < nearest) {
      const bool isOutside = (along < 0 && passed == 0) || (along > length && v + 1 == line.size());
      nearest = distance;
      chainage = passed + (isOutside && !isClamped ? along : within);
    }
    passed += length;
  }
  return static_cast<float>(chainage);
}

}  // namespace vortan
