/*
 * Builds a square with one triangle outside and one inside, both touching its lower side, and
 * checks which outer ring each part belongs to. Directions and sizes are random but seeded, so a
 * failure repeats.
 */
#include "common/gis/rings.h"

#include <gtest/gtest.h>

#include <random>

namespace vortan {

// Most points between two vertices miss the line through them by rounding, to either side.
TEST(Rings, NeighboursAndHolesMayBeSnappedToASide) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> fraction(0.01, 0.99);
  for (int i = 0; i < 1000; ++i) {
    const Point corner{3e5, 5.8e6}, along{100 * fraction(random), 100 * fraction(random)};
    const auto at = [&](double forwards, double leftwards) {
      return Point{corner.x + along.x * forwards - along.y * leftwards,
                   corner.y + along.y * forwards + along.x * leftwards};
    };
    GIS_OBJECT_TYPE region;
    region.kind = GisKind::region;
    region.points = {at(0, 0), at(1, 0), at(1, 1), at(0, 1), at(0, 0)};
    region.partStarts = {0};
    const auto addTriangle = [&](double height) {
      // The part starts where the next point will go, so this precedes adding the points.
      region.partStarts.push_back(region.points.size());
      const Point first = at(fraction(random), 0);
      for (const Point p : {first, at(fraction(random), 0), at(fraction(random), height), first})
        region.points.push_back(p);
    };
    addTriangle(-0.5);
    addTriangle(0.5);
    // The outer triangle is a ring of its own; the inner one is a hole of part 0.
    ASSERT_EQ(outerRings(region), (std::vector<std::size_t>{0, 1, 0})) << i;
  }
}

}  // namespace vortan
