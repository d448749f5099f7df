#include "tools/reachlay/profile.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "common/geometry/measures.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan::reachlay {
namespace {

std::vector<ProfilePoint> pointsOf(const SDF_SECTION& section) {
  std::vector<ProfilePoint> points;
  double chainage = 0;
  for (const SurfacePoint& point : section.surface) {
    if (!points.empty()) chainage += segmentLength(points.back().place, point.place);
    points.push_back({point.place, static_cast<float>(chainage), point.z, 0});
  }
  return points;
}

// Positions in the file are rounded: one beside a point is meant for it.
float chainageAt(const std::vector<ProfilePoint>& points, float position) {
  constexpr float rounding = 0.0001F;
  const float length = points.back().chainage, chainage = position * length;
  const auto after = std::ranges::lower_bound(points, chainage, {}, &ProfilePoint::chainage);
  float nearest = (after == points.end() ? points.back() : *after).chainage;
  if (after != points.begin() && chainage - std::prev(after)->chainage < nearest - chainage)
    nearest = std::prev(after)->chainage;
  return std::abs(nearest - chainage) <= rounding * length ? nearest : chainage;
}

void addRoughness(std::vector<ProfilePoint>& points, const std::vector<RoughnessZone>& zones) {
  std::vector<float> starts;
  for (const RoughnessZone& zone : zones) starts.push_back(chainageAt(points, zone.start));
  std::size_t zone = 0;
  for (ProfilePoint& point : points) {
    while (zone + 1 < zones.size() && point.chainage >= starts[zone + 1]) ++zone;
    point.n = zones[zone].n;
  }
}

Point placeAt(const std::vector<ProfilePoint>& points, float chainage) {
  if (chainage <= 0) return points.front().place;
  const auto to = std::ranges::lower_bound(points, chainage, {}, &ProfilePoint::chainage);
  if (to == points.end()) return points.back().place;
  const auto from = std::prev(to);
  const float share = (chainage - from->chainage) / (to->chainage - from->chainage);
  return {from->place.x + (to->place.x - from->place.x) * share,
          from->place.y + (to->place.y - from->place.y) * share};
}

struct Range {
  float from = -std::numeric_limits<float>::infinity();
  float to = std::numeric_limits<float>::infinity();
};

// Between the levees on both sides of the lowest point. One levee bounds the side on which it
// stands.
Range rangeBetween(std::vector<float> levees, float lowest) {
  std::ranges::sort(levees);
  if (levees.size() == 2) return {levees[0], levees[1]};
  if (levees.size() == 1) {
    if (lowest > levees[0]) return {.from = levees[0]};
    return {.to = levees[0]};
  }
  msgWrite(1, "WARNING - More than 2 levee markers found.");
  const auto right = std::lower_bound(levees.begin() + 1, levees.end(), lowest);
  if (lowest >= levees.front() && right != levees.end()) return {*std::prev(right), *right};
  msgWrite(1, "ERROR - Determing which two levee markes to use.",
           "        The section isn't trimmed.");
  return {};
}

Profile profileOf(const SDF_SECTION& section) {
  Profile profile = {&section, pointsOf(section)};
  std::vector<ProfilePoint>& points = profile.points;
  if (points.empty()) return profile;
  if (!section.roughness.empty()) addRoughness(points, section.roughness);
  if (section.levees.empty()) return profile;

  std::vector<float> levees;
  for (const Levee& levee : section.levees) {
    levees.push_back(chainageAt(points, levee.position));
    profile.levees.push_back(placeAt(points, levees.back()));
  }
  const float lowest = std::ranges::min_element(points, {}, &ProfilePoint::z)->chainage;
  const Range range = rangeBetween(levees, lowest);
  std::erase_if(points, [range](const ProfilePoint& point) {
    return point.chainage < range.from || point.chainage > range.to;
  });
  return profile;
}

}  // namespace

std::vector<Profile> profilesOf(const std::vector<SDF_SECTION>& sections) {
  std::vector<Profile> profiles;
  for (const SDF_SECTION& section : sections) {
    profiles.push_back(profileOf(section));
    if (section.surface.empty())
      msgWrite(
          1, "Warning - No surface line for section in sdf, unable to export .csv format section.",
          joined(section.streamId, section.reachId, section.stationText));
    else if (!profiles.back().isLine())
      msgWrite(1, "ERROR - Fewer than two points of a section lie between its levees.",
               joined("        Cross-section ", section.name(), " on line ", section.line,
                      " has no table and no surface line."));
  }
  return profiles;
}

}  // namespace vortan::reachlay
