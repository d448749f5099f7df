// The bounding box of points: of an object, an index entry or a whole layer.
#pragma once

#include <algorithm>
#include <limits>
#include <span>

#include "common/geometry/point.h"

namespace vortan {

struct Box {
  double minX = std::numeric_limits<double>::infinity();
  double maxX = -std::numeric_limits<double>::infinity();
  double minY = std::numeric_limits<double>::infinity();
  double maxY = -std::numeric_limits<double>::infinity();

  void add(Point point) { join({point.x, point.x, point.y, point.y}); }
  void join(const Box& other) {  // NaN widens nothing
    minX = std::min(minX, other.minX);
    maxX = std::max(maxX, other.maxX);
    minY = std::min(minY, other.minY);
    maxY = std::max(maxY, other.maxY);
  }
  bool holds(const Box& other, double margin = 0) const {
    return minX <= other.minX + margin && other.maxX <= maxX + margin &&
           minY <= other.minY + margin && other.maxY <= maxY + margin;
  }
  // Whether they have a point in common, or come as near to one another as that.
  bool touches(const Box& other, double margin = 0) const {
    return minX <= other.maxX + margin && other.minX <= maxX + margin &&
           minY <= other.maxY + margin && other.minY <= maxY + margin;
  }
};

inline Box boxAround(std::span<const Point> points) {
  Box box;
  for (const Point p : points) box.add(p);
  return box;
}

}  // namespace vortan
