// Finds the nearest of many places, whatever their unit is and however densely they lie.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "common/geometry/point.h"

namespace vortan {

class PlaceIndex {
 public:
  PlaceIndex() = default;
  explicit PlaceIndex(std::span<const Point> places);

  // The number of the nearest place among those that are less than `reach` away in x and in y. Of
  // equally near ones it is the first.
  std::optional<std::size_t> nearest(Point p, double reach) const;

 private:
  struct Entry {
    Point place;
    std::size_t number;
  };
  struct Search;

  // The entry in the middle parts the others by x, the one in the middle of each half by y, and so
  // on, down to a few.
  std::vector<Entry> entries_;
};

}  // namespace vortan
