// A value at a point from the values at the corners of a triangle or quadrilateral.
#pragma once

#include <optional>
#include <span>

#include "common/geometry/point.h"

namespace vortan {

// As interpolate_triangle, for a shape of three or four corners, in order around it. Nothing when
// the point lies outside. In a quadrilateral the result is the mean over the corner triangles that
// hold the point.
std::optional<float> interpolate_tri_quad(Point p, std::span<const Point> corners,
                                          std::span<const float> values);

}  // namespace vortan
