// A point of the plane, in the units of the layer or grid that it comes from.
#pragma once

namespace vortan {

struct Point {
  double x = 0;
  double y = 0;

  friend bool operator==(const Point&, const Point&) = default;
};

}  // namespace vortan
