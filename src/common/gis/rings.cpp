#include "common/gis/rings.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "common/geometry/box.h"

namespace vortan {
namespace {

using Ring = std::span<const Point>;

// Rings may touch or overlap by a trifle, so a point well inside tells where one lies: the middle
// of the widest piece that it cuts out of a level line. The line runs near half its height, between
// two vertices.
Point pointWithin(Ring ring, const Box& box) {
  const double half = (box.minY + box.maxY) / 2;
  double below = box.minY, above = box.maxY;
  for (const Point& point : ring)
    if (point.y < half)
      below = std::max(below, point.y);
    else
      above = std::min(above, point.y);
  const double y = (below + above) / 2;

  std::vector<double> crossings;
  for (std::size_t i = 1; i < ring.size(); ++i) {
    const Point a = ring[i - 1], b = ring[i];
    if ((a.y < y) == (b.y < y)) continue;
    const double x = a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x);
    if (std::isfinite(x)) crossings.push_back(x);
  }
  std::ranges::sort(crossings);
  double widest = -1, x = box.minX;
  for (std::size_t i = 1; i < crossings.size(); i += 2) {
    const double width = crossings[i] - crossings[i - 1];
    if (width <= widest) continue;
    widest = width;
    x = crossings[i - 1] + width / 2;
  }
  return {x, std::isfinite(y) ? y : 0};
}

// Finds which of many points lie in a ring, in one walk around it: each point is met where the ring
// passes its height.
class PointsByHeight {
 public:
  explicit PointsByHeight(std::span<const Point> points) : isInside_(points.size()) {
    for (std::size_t i = 0; i < points.size(); ++i)
      points_.push_back({points[i].x, points[i].y, i});
    std::ranges::sort(points_, {}, &Numbered::y);
  }

  template <typename Visit>
  void forEachIn(Ring ring, Visit visit) {
    if (ring.empty()) return;
    met_.clear();
    // The points that don't lie above the vertex.
    auto passed = static_cast<std::size_t>(
        std::ranges::upper_bound(points_, ring.front().y, {}, &Numbered::y) - points_.begin());
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const Point a = ring[i - 1], b = ring[i];
      while (passed < points_.size() && points_[passed].y <= b.y) meet(passed++, a, b);
      while (passed > 0 && points_[passed - 1].y > b.y) meet(--passed, b, a);
    }
    for (const std::size_t i : met_) {
      if (isInside_[i]) visit(points_[i].number);
      isInside_[i] = false;
    }
  }

 private:
  struct Numbered {
    double x, y;
    std::size_t number;
  };

  // A point with an odd number of sides to its left is inside.
  void meet(std::size_t i, Point low, Point high) {
    const auto [x, y, number] = points_[i];
    if ((high.x - low.x) * (y - low.y) >= (x - low.x) * (high.y - low.y)) return;
    isInside_[i] = !isInside_[i];
    met_.push_back(i);
  }

  std::vector<Numbered> points_;
  std::vector<char> isInside_;
  std::vector<std::size_t> met_;
};

// Rounding may push a hole a little out of its ring.
bool mayHold(const Box& ring, const Box& hole) {
  const double margin = 0.001 * std::max(hole.maxX - hole.minX, hole.maxY - hole.minY);
  return ring.holds(
      {hole.minX + margin, hole.maxX - margin, hole.minY + margin, hole.maxY - margin});
}

}  // namespace

// Seen from the first point, so that large coordinates lose no digits.
double signedArea(std::span<const Point> ring) {
  double twice = 0;
  for (std::size_t i = 1; i < ring.size(); ++i)
    twice += (ring[i - 1].x - ring[0].x) * (ring[i].y - ring[0].y) -
             (ring[i].x - ring[0].x) * (ring[i - 1].y - ring[0].y);
  return twice / 2;
}

std::vector<std::size_t> outerRings(const GIS_OBJECT_TYPE& region) {
  const std::size_t count = region.partCount();
  if (count == 1) return {0};

  std::vector<Ring> rings;
  std::vector<Box> boxes;
  std::vector<double> areas;
  std::vector<Point> inner;
  for (std::size_t i = 0; i < count; ++i) {
    const Ring ring = rings.emplace_back(region.partPoints(i));
    boxes.push_back(boxAround(ring));
    areas.push_back(std::abs(signedArea(ring)));
    inner.push_back(pointWithin(ring, boxes[i]));
  }
  std::vector<std::size_t> bySize(count);
  std::iota(bySize.begin(), bySize.end(), std::size_t{0});
  std::vector<std::size_t> around = bySize;  // the smallest ring around each, if there is one
  std::ranges::stable_sort(bySize, std::ranges::greater{}, [&](std::size_t i) { return areas[i]; });

  const std::size_t unsettled = count;
  std::vector<std::size_t> owners(count, unsettled);
  PointsByHeight points(inner);
  for (const std::size_t ring : bySize) {
    // In a hole stands a new polygon.
    owners[ring] = owners[around[ring]] == around[ring] ? around[ring] : ring;
    points.forEachIn(rings[ring], [&](std::size_t smaller) {
      if (owners[smaller] == unsettled && mayHold(boxes[ring], boxes[smaller]))
        around[smaller] = ring;
    });
  }
  return owners;
}

}  // namespace vortan
