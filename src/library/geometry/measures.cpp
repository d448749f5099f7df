/*
 * Computes angles, turns points between two frames and measures the wet part of bed segments, all
 * from the arguments alone. The two directions of turning undo each other for the same angle and
 * shift, apart from rounding. The wet parts build on one function for a whole segment, which the
 * halves call once for each side of the middle.
 */
#include "library/geometry/measures.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/angles.h"
#include "common/geometry/measures.h"

namespace vortan {

float angle_between_lines(Point a, Point b, Point c, Point d) {
  if (std::abs(b.x - a.x) < sameCoordinate || std::abs(d.x - c.x) < sameCoordinate) return 0;
  const float turn =
      std::abs(atan2Degrees(d.y - c.y, d.x - c.x) - atan2Degrees(b.y - a.y, b.x - a.x));
  // The shorter way round: directions that differ by 340 degrees enclose 20.
  return turn > 180 ? 360 - turn : turn;
}

float circle_width_at_depth(float radius, float depth) {
  constexpr float margin = 1e-5f;
  // The margin also takes care of a radius of 0. What passes lies between bottom and top, so the
  // root below isn't taken of a negative number. Radius 1 and depth 0.5 give 2 * sqrt(1 - 0.25),
  // about 1.73.
  if (depth > 2 * radius - margin || depth < margin) return 0;
  const float fromCentre = depth - radius;
  return 2 * std::sqrt(radius * radius - fromCentre * fromCentre);
}

// A positive angle turns counter-clockwise: (1, 0) goes to (0, 1) after a quarter turn, and only
// then is the shift added.
Point rotate_translate_point(Point local, Point shift, float angle) {
  const double cosine = std::cos(static_cast<double>(angle));
  const double sine = std::sin(static_cast<double>(angle));
  return {local.x * cosine - local.y * sine + shift.x, local.x * sine + local.y * cosine + shift.y};
}

std::vector<Point> rotate_translate_coords(std::span<const Point> local, Point shift, float angle) {
  std::vector<Point> world(local.size());
  std::ranges::transform(local, world.begin(),
                         [&](Point p) { return rotate_translate_point(p, shift, angle); });
  return world;
}

// Undoes the shift first and then turns by the opposite angle. The origin is subtracted in double,
// before narrowing to float, so that large world coordinates don't cost the local ones their small
// digits.
std::vector<PointOf<float>> translate_rotate_coords(std::span<const Point> world, Point origin,
                                                    double angle) {
  const double cosine = std::cos(angle);
  const double sine = std::sin(angle);
  std::vector<PointOf<float>> local(world.size());
  std::ranges::transform(world, local.begin(), [&](Point p) {
    const double dx = p.x - origin.x;
    const double dy = p.y - origin.y;
    return PointOf<float>{static_cast<float>(cosine * dx + sine * dy),
                          static_cast<float>(dy * cosine - dx * sine)};
  });
  return local;
}

// Width and area carry the sign of b.x - a.x, so they are negative when b lies to the left of a. A
// vertical segment has neither, but still a wet length.
WetProperties segment_wet_properties(PointOf<float> a, PointOf<float> b, float level,
                                     float factor) {
  const float width = b.x - a.x;
  if (factor <= 0 || (a.y > level && b.y > level)) return {};
  // Has to come before the partly wet case: it takes level segments, whose height difference of 0
  // would be a divisor below.
  if (level >= a.y && level >= b.y)
    return {(level - (a.y + b.y) * 0.5f) * width, width, vector_length(width, b.y - a.y)};

  // One end is now above the level and the other isn't. From (0, 1) to (4, 3) with level 2, the
  // depth is 1, the wet width 4 * 1 / 2 = 2 and the area of the triangle 1.
  const float depth = level - std::min(a.y, b.y);  // at the wet end
  const float wetWidth = width * (depth / std::abs(b.y - a.y));
  return {depth * wetWidth * 0.5f, wetWidth, vector_length(wetWidth, depth)};
}

// The bed is taken as straight, so the middle has the mean height. A factor of 0 at one end dries
// that half only.
std::array<WetProperties, 2> segment_wet_properties_halves(PointOf<float> a, float factorA,
                                                           PointOf<float> b, float factorB,
                                                           float level) {
  const PointOf<float> middle{(a.x + b.x) * 0.5f, (a.y + b.y) * 0.5f};
  return {segment_wet_properties(a, middle, level, factorA),
          segment_wet_properties(middle, b, level, factorB)};
}

}  // namespace vortan
