// The cross-sections of a HEC-RAS spatial data file (.sdf).
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"
#include "common/geometry/point.h"

namespace vortan::reachlay {

// Positions are fractions of the length of the surface line.
struct RoughnessZone {
  float start = 0, n = 0;
};
inline constexpr float noElevation = 9999;
struct Levee {
  std::string id{};
  float position = 0, elevation = 0;
};
struct SurfacePoint {
  Point place{};
  float z = 0;
};

// A block that the file doesn't have is empty.
struct SDF_SECTION {
  std::string streamId{}, reachId{}, stationText{};
  std::string line{};  // the number of its first one
  std::vector<Point> cutLine{};
  std::vector<RoughnessZone> roughness{};
  std::vector<Levee> levees{};
  std::vector<SurfacePoint> surface{};

  std::string name() const { return streamId + "_" + reachId + "_" + stationText; }
};

// Those without a station or an end are left out, with an ERROR.
std::vector<SDF_SECTION> readSections(FileUnit& file);

}  // namespace vortan::reachlay
