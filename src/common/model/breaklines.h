// The attributes of the model's 3D breaklines and of the points on them.
#pragma once

#include <vector>

#include "common/gis/layer.h"

namespace vortan {

inline std::vector<GisField> breaklineFields() {
  using enum GisFieldType;
  return {{"Z", real}, {"dZ", real}, {"Width", real}, {"Options", character, 20}};
}

}  // namespace vortan
