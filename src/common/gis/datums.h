// Datums and ellipsoids by the numbers that CoordSys lines use.
#pragma once

#include <span>
#include <string_view>

namespace vortan {

struct Ellipsoid {
  int number;
  std::string_view name;
  double semiMajorAxis;      // metres
  double inverseFlattening;  // 0: a sphere
};

struct Datum {
  int number;
  int ellipsoid;
  std::string_view name;     // as registries of coordinate systems write it
  std::string_view prjName;  // as .prj files do
};

std::span<const Ellipsoid> ellipsoids();
std::span<const Datum> datums();

}  // namespace vortan
