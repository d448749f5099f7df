// The layers in which breaklines are kept: lines and points with the fields Z, dZ, Width, Options.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/gis/features.h"
#include "common/model/breaklines.h"

namespace vortan::cellmorph {

struct BreaklineValues {
  std::optional<float> z;
  float dz = 0;  // spacing of the vertices that -brkline adds
  float width = 0;
  std::string options;
};
BreaklineValues readBreaklineValues(const FeatureReader& layer);
GisRecord breaklinePointRecord(float z, std::string_view options);

// "roads_L.shp" and "_brkline" give "roads_brkline.shp": formats with a file for each kind of
// geometry put the letter behind the name themselves.
std::string breaklineLayerName(std::string_view name, std::string_view ending);

}  // namespace vortan::cellmorph
