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
  const SDF_SECTION* section;
  std::vector<ProfilePoint> points{};  // those between the levees
  std::vector<Point> levees{};         // where the levees stand on the line

  bool isLine() const { return points.size() > 1; }
};

// Of all sections, with a message for each that is no line.
std::vector<Profile> profilesOf(const std::vector<SDF_SECTION>& sections);

}  // namespace vortan::reachlay
