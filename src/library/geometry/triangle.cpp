/*
 * Interpolates inside a triangle, or in a quadrilateral by averaging over the triangles that its
 * corners form.
 */
#include "library/geometry/triangle.h"

#include <array>
#include <cstddef>

#include "common/geometry/polygon.h"
#include "common/geometry/triangle.h"

namespace vortan {

std::optional<float> interpolate_tri_quad(Point p, std::span<const Point> corners,
                                          std::span<const float> values) {
  // Needs a value for each corner, as both lists are read at the same indices. The ring repeats
  // its first corner to close the polygon.
  const auto inTriangle = [&](std::size_t a, std::size_t b, std::size_t c) -> std::optional<float> {
    const std::array ring{corners[a], corners[b], corners[c], corners[a]};
    if (!inside_polygon(p, Polygon{ring})) return std::nullopt;
    return interpolate_triangle(
        p, Triangle{corners[a], corners[b], corners[c], values[a], values[b], values[c]});
  };
  if (corners.size() == 3) return inTriangle(0, 1, 2);
  if (corners.size() != 4) return std::nullopt;

  // Each triangle leaves out one corner. In the unit square from (0, 0), with the value 4 at (1,
  // 1) and 0 elsewhere, the point (0.5, 0.25) lies in two of them, which give 0 and 1: the result
  // is 0.5.
  float sum = 0;
  int count = 0;
  for (const auto& value :
       {inTriangle(1, 2, 3), inTriangle(0, 2, 3), inTriangle(0, 1, 3), inTriangle(0, 1, 2)}) {
    if (!value) continue;
    sum += *value;
    ++count;
  }
  // Also keeps the mean from dividing by 0.
  if (count == 0) return std::nullopt;
  return sum / static_cast<float>(count);
}

}  // namespace vortan
