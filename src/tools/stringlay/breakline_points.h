// The points that give a breakline its heights, found by their places.
#pragma once

#include <vector>

#include "common/geometry/place_index.h"

namespace vortan::stringlay {

struct BreaklinePoint {
  Point place;
  double z;
  bool isUsed = false;  // it has fixed a vertex
};

class BreaklinePoints {
 public:
  explicit BreaklinePoints(std::vector<BreaklinePoint> points);

  // The height of the point that lies on the vertex, less than `reach` away in x and in y. Of
  // several it is the nearest. It counts as used from then on. Otherwise false, and `z` stays.
  bool d12MatchPoint(Point vertex, double reach, double& z);
  // Whether the point has fixed a vertex, or one of the same place and height has. Where strings
  // begin, end or meet, there are several.
  bool isOnVertex(const BreaklinePoint& point) const;
  const std::vector<BreaklinePoint>& all() const { return points_; }

 private:
  std::vector<BreaklinePoint> points_;
  PlaceIndex index_;
};

}  // namespace vortan::stringlay
