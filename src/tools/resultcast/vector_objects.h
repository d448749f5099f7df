// Vectors as objects of a layer: regions in the shape of an arrow, or points with a turned symbol.
#pragma once

#include <string>
#include <vector>

#include "common/gis/features.h"
#include "tools/resultcast/options.h"

namespace vortan::resultcast {

class VectorObjects {
 public:
  // `unitLength`: of an arrow for a speed of 1, in map units; 0 when no cell size tells it.
  VectorObjects(const CAST_OPTIONS& options, double unitLength);

  std::vector<GisField> fields(std::string_view ofSpeed) const;
  // The values for these fields, from the components of the vector.
  GisRecord record(float u, float v) const;
  void write(FeatureWriter& layer, Point place, float u, float v) const;

 private:
  std::vector<Point> arrow(Point place, float speed, float angle) const;

  const CAST_OPTIONS& options_;
  float scale_;
  float slant_;
};

}  // namespace vortan::resultcast
