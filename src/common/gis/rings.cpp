#include "common/gis/rings.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "common/geometry/box.h"

namespace vortan {
namespace {

using Ring = std::span<const Point>;

enum class Place { inside, outside, boundary };

Place placeIn(Ring ring, Point p) {
  bool inside = false;
  for (std::size_t i = 1; i < ring.size(); ++i) {
    const Point a = ring[i - 1], b = ring[i];
    // Positive when the point lies to the left of the side.
    const double side = (b.x - a.x) * (p.y - a.y) - (p.x - a.x) * (b.y - a.y);
    if (side == 0 && std::min(a.x, b.x) <= p.x && p.x <= std::max(a.x, b.x) &&
        std::min(a.y, b.y) <= p.y && p.y <= std::max(a.y, b.y))
      return Place::boundary;
    if ((a.y <= p.y) != (b.y <= p.y) && (side > 0) == (a.y < b.y)) inside = !inside;
  }
  return inside ? Place::inside : Place::outside;
}

// Rings may touch, so the first point that doesn't lie on the outer ring decides, else the first
// middle of a side. One that lies on it everywhere is the same ring, a hole without a rest.
bool holds(Ring outer, Ring inner) {
  for (const Point& point : inner) {
    const Place place = placeIn(outer, point);
    if (place != Place::boundary) return place == Place::inside;
  }
  for (std::size_t i = 1; i < inner.size(); ++i) {
    const Point middle{(inner[i - 1].x + inner[i].x) / 2, (inner[i - 1].y + inner[i].y) / 2};
    const Place place = placeIn(outer, middle);
    if (place != Place::boundary) return place == Place::inside;
  }
  return true;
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
  std::vector<Box> boxes(count);
  std::vector<double> areas;
  for (std::size_t i = 0; i < count; ++i) {
    rings.emplace_back(region.points.data() + region.partBegin(i),
                       region.partEnd(i) - region.partBegin(i));
    for (const Point& point : rings.back()) boxes[i].add(point);
    areas.push_back(std::abs(signedArea(rings.back())));
  }
  std::vector<std::size_t> bySize(count);
  std::iota(bySize.begin(), bySize.end(), std::size_t{0});
  std::stable_sort(bySize.begin(), bySize.end(),
                   [&](std::size_t a, std::size_t b) { return areas[a] > areas[b]; });

  // The smallest larger ring around a ring settles it: in a hole stands a new polygon.
  std::vector<std::size_t> owners(count);
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t ring = bySize[i];
    owners[ring] = ring;
    for (std::size_t j = i; j-- > 0;) {
      const std::size_t larger = bySize[j];
      if (!boxes[larger].holds(boxes[ring]) || !holds(rings[larger], rings[ring])) continue;
      if (owners[larger] == larger) owners[ring] = larger;
      break;
    }
  }
  return owners;
}

}  // namespace vortan
