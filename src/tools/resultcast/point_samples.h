// Values of the mesh at points, such as gauges. The elements that hold each point are found once.
#pragma once

#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

#include "common/geometry/triangle.h"
#include "tools/resultcast/mesh.h"

namespace vortan::resultcast {

class PointSamples {
 public:
  PointSamples(const MESH_2DM_TYPE& mesh, std::vector<Point> points);

  // Triangles are the 1D channels and pipes, all else is the ground. Finite-volume models have both
  // shapes on the ground.
  enum class Of { ground, channels };

  // The greatest value among the elements for which isCounted(element) is true. valueAt(node) gives
  // the values between which it is interpolated.
  template <typename ValueAt, typename IsCounted>
  std::optional<float> greatest(std::size_t point, Of of, ValueAt valueAt,
                                IsCounted isCounted) const {
    std::optional<float> result;
    for (const Holder& holder : holders_[point]) {
      const bool isChannel = holder.corners.size() == 3 && !mesh_.isFiniteVolume;
      if (isChannel != (of == Of::channels) || !isCounted(holder.element)) continue;
      const std::optional<float> value = interpolated(points_[point], holder, valueAt);
      if (value && !(result && *value <= *result)) result = value;
    }
    return result;
  }

  // The last one that holds the point; nullptr outside the mesh.
  const MESH_ELEMENT_TYPE* element(std::size_t point) const {
    return holders_[point].empty() ? nullptr : &mesh_.elements[holders_[point].back().element];
  }

 private:
  // A triangle, or the one on a side of a quadrilateral whose third corner is the middle.
  struct Holder {
    std::size_t element;
    std::vector<std::int32_t> corners;
    std::size_t side;
  };
  void find(std::size_t point, std::size_t element);

  Point place(std::int32_t node) const {
    return mesh_.nodes[static_cast<std::size_t>(node)].point();
  }
  Triangle triangleOf(const Holder& holder) const;

  template <typename ValueAt>
  std::optional<float> interpolated(Point point, const Holder& holder, ValueAt valueAt) const {
    Triangle triangle = triangleOf(holder);
    const std::vector<std::int32_t>& corners = holder.corners;
    triangle.valueA = valueAt(corners[holder.side]);
    triangle.valueB = valueAt(corners[(holder.side + 1) % corners.size()]);
    if (corners.size() == 3) {
      triangle.valueC = valueAt(corners[2]);
    } else {
      triangle.valueC = 0;
      for (const std::int32_t corner : corners) triangle.valueC += valueAt(corner);
      triangle.valueC /= 4;
    }
    const std::optional<float> value = interpolate_triangle(point, triangle);
    return value && std::isnan(*value) ? std::nullopt : value;
  }

  const MESH_2DM_TYPE& mesh_;
  std::vector<Point> points_;
  std::vector<std::vector<Holder>> holders_;  // of each point, in the order of the elements
};

}  // namespace vortan::resultcast
