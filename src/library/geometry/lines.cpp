/*
 * Projects a point on each segment of a polyline in turn and keeps the distance along the line to
 * the nearest spot.
 */
#include "library/geometry/lines.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>

namespace vortan {

float nearest_chainage(std::span<const Point> line, Point point, bool isClamped) {
  // A repeated last vertex would leave a last segment without length. The one before it would no
  // longer count as the last and couldn't run on past the end.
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
      // For a line from (0, 0) to (10, 0) and the point (13, 4), along is 13 and within 10: the
      // distance is 5 and the chainage 13, or 10 when clamped.
      const bool isOutside = (along < 0 && passed == 0) || (along > length && v + 1 == line.size());
      nearest = distance;
      chainage = passed + (isOutside && !isClamped ? along : within);
    }
    passed += length;
  }
  // An empty line or a single vertex skips the loop and gives 0.
  return static_cast<float>(chainage);
}

}  // namespace vortan
