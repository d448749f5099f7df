// Layers in files that hold several, wherever a GIS layer or a grid is named:
//
//   results.gpkg             the layer "results"
//   results.gpkg >> depth    the layer "depth"
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "common/files/data_name.h"

namespace vortan {

struct LayerReference {
  std::string file;
  std::string layer;  // blank when the file's format has no layers, or after an error
  std::string error;  // a message: the layer is named in a way that isn't understood

  bool isOwnLayer() const;   // named as its file
  std::string text() const;  // "file >> layer"
};

// The extensions, in lower case, are those of the formats with layers.
LayerReference splitLayerReference(std::string_view name,
                                   std::span<const std::string_view> extensions);

}  // namespace vortan
