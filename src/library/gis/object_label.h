// Where an object's label stands. Angle in degrees, length of lines along the line.
#pragma once

#include "common/gis/layer.h"

namespace vortan {

struct GisLabel {
  Point position;
  float angle = 0;
  float length = 0;
};
GisLabel gisObjectLabel(const GIS_OBJECT_TYPE& object);

}  // namespace vortan
