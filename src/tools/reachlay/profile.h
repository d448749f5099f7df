// A section's surface line as a profile across the river.
#pragma once

#include <vector>

#include "tools/reachlay/sections.h"

namespace vortan::reachlay {

struct ProfilePoint {
  Point place;
  float chainage, z, n;
};

struct Profile {
  std::vector<ProfilePoint> points{};  // those between the levees
  std::vector<Point> levees{};         // where the levees stand on the line
};

Profile profileOf(const SDF_SECTION& section);

}  // namespace vortan::reachlay
