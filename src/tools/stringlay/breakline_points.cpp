#include "tools/stringlay/breakline_points.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace vortan::stringlay {
namespace {

constexpr double samePlace = 0.001F;  // in x and in y
constexpr double cellSize = 0.01;

std::int64_t cellOf(double coordinate) {
  return static_cast<std::int64_t>(std::floor(coordinate / cellSize));
}

bool isOn(Point point, Point vertex) {
  return std::abs(point.x - vertex.x) < samePlace && std::abs(point.y - vertex.y) < samePlace;
}

}  // namespace

BreaklinePoints::BreaklinePoints(std::vector<BreaklinePoint> points)
    : points_(std::move(points)),
      slots_(std::bit_ceil(2 * points_.size() + 1), none),
      next_(points_.size()) {
  for (std::size_t i = points_.size(); i-- > 0;) {
    const Point place = points_[i].place;
    std::uint32_t& first = slots_[slotOf(cellOf(place.x), cellOf(place.y))];
    next_[i] = std::exchange(first, static_cast<std::uint32_t>(i));
  }
}

std::size_t BreaklinePoints::slotOf(std::int64_t column, std::int64_t row) const {
  std::uint64_t mixed = static_cast<std::uint64_t>(column) * 0x9E3779B97F4A7C15;
  mixed = (mixed ^ mixed >> 32 ^ static_cast<std::uint64_t>(row)) * 0xD6E8FEB86659FD93;
  return (mixed >> 32) & (slots_.size() - 1);
}

bool BreaklinePoints::d12MatchPoint(Point vertex, double& z) {
  // Of the cells around the vertex only those are near enough: one or two each way.
  constexpr double reach = 1.01 * samePlace;
  std::uint32_t found = none;
  for (std::int64_t column = cellOf(vertex.x - reach); column <= cellOf(vertex.x + reach);
       ++column) {
    for (std::int64_t row = cellOf(vertex.y - reach); row <= cellOf(vertex.y + reach); ++row) {
      std::uint32_t i = slots_[slotOf(column, row)];
      while (i < found && !isOn(points_[i].place, vertex)) i = next_[i];
      found = std::min(found, i);
    }
  }
  if (found == none) return false;
  points_[found].isUsed = true;
  z = points_[found].z;
  return true;
}

}  // namespace vortan::stringlay
