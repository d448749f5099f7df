#include "tools/stringlay/breakline_points.h"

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

BreaklinePoints::BreaklinePoints(std::vector<BreaklinePoint> points)
    : points_(std::move(points)), index_(placesOf(points_)) {}

bool BreaklinePoints::d12MatchPoint(Point vertex, double reach, double& z) {
  const std::optional<std::size_t> found = index_.nearest(vertex, reach);
  if (!found) return false;
  points_[*found].isUsed = true;
  z = points_[*found].z;
  return true;
}

}  // namespace vortan::stringlay
