// The points that give a breakline its heights, found by their places.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/geometry/point.h"

namespace vortan::stringlay {

struct BreaklinePoint {
  Point place;
  double z;
  bool isUsed = false;  // it has fixed a vertex
};

class BreaklinePoints {
 public:
  explicit BreaklinePoints(std::vector<BreaklinePoint> points);

  // The height of the first point that lies on the vertex, which counts as used from then on.
  // Otherwise false, and `z` stays.
  bool d12MatchPoint(Point vertex, double& z);
  const std::vector<BreaklinePoint>& all() const { return points_; }

 private:
  static constexpr std::uint32_t none = ~std::uint32_t{0};

  std::size_t slotOf(std::int64_t column, std::int64_t row) const;

  std::vector<BreaklinePoint> points_;
  // Points lie in small square cells. The numbers of those in one cell, and of some in others, form
  // a chain in rising order, which begins in the cell's slot.
  std::vector<std::uint32_t> slots_, next_;
};

}  // namespace vortan::stringlay
