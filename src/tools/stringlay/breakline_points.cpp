/*
 * Keeps points with an index of their places and remembers which of them have fixed a vertex. All
 * vertices must have gone through d12MatchPoint before isOnVertex can tell which points were left
 * over.
 */
#include "tools/stringlay/breakline_points.h"

#include <limits>
#include <utility>

namespace vortan::stringlay {
namespace {

std::vector<Point> placesOf(const std::vector<BreaklinePoint>& points) {
  std::vector<Point> places;
  places.reserve(points.size());
  for (const BreaklinePoint& point : points) places.push_back(point.place);
  return places;
}

}  // namespace

// The index is built from `points_`, as the parameter has been moved from by then.
BreaklinePoints::BreaklinePoints(std::vector<BreaklinePoint> points)
    : points_(std::move(points)), index_(placesOf(points_)) {}

bool BreaklinePoints::d12MatchPoint(Point vertex, double reach, double& z) {
  const std::optional<std::size_t> found = index_.nearest(vertex, reach);
  if (!found) return false;
  points_[*found].isUsed = true;
  z = points_[*found].z;
  return true;
}

bool BreaklinePoints::isOnVertex(const BreaklinePoint& point) const {
  if (point.isUsed) return true;
  // The smallest normal double as reach admits only equal coordinates. A point from this
  // collection finds at least itself, so `value()` has something to return.
  constexpr double samePlace = std::numeric_limits<double>::min();
  const BreaklinePoint& first = points_[index_.nearest(point.place, samePlace).value()];
  return first.isUsed && first.z == point.z;
}

}  // namespace vortan::stringlay
