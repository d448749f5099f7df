// Angles, rotation between a world frame and a grid's local frame, and the wet part of a
// cross-section segment.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "common/geometry/point.h"

namespace vortan {

// Between a to b and c to d, 0 to 180 degrees; 0 when either is vertical.
float angle_between_lines(Point a, Point b, Point c, Point d);

// Width of a circle at a height above its lowest point; 0 when it is empty or full there.
float circle_width_at_depth(float radius, float depth);

// From the local frame to the world: rotated about the origin by an angle in radians, then shifted.
Point rotate_translate_point(Point local, Point shift, float angle);
std::vector<Point> rotate_translate_coords(std::span<const Point> local, Point shift, float angle);
// And back.
std::vector<PointOf<float>> translate_rotate_coords(std::span<const Point> world, Point origin,
                                                    double angle);

struct WetProperties {
  float area = 0;
  float width = 0;
  float length = 0;  // along the bed
};
// The part of a cross-section segment that lies under water. Points are (offset, height); a factor
// of 0 or less makes the segment dry.
WetProperties segment_wet_properties(PointOf<float> a, PointOf<float> b, float level, float factor);
// Both halves of a segment, each with the factor of its own end.
std::array<WetProperties, 2> segment_wet_properties_halves(PointOf<float> a, float factorA,
                                                           PointOf<float> b, float factorB,
                                                           float level);

}  // namespace vortan
