// The list of layer formats and the choice of one from a file name.
#pragma once

#include "common/gis/backend.h"

namespace vortan {

struct LayerFormat {
  GisFormat format;
  std::unique_ptr<LayerInput> (*openInput)(const LayerRequest& request);
  std::unique_ptr<LayerOutput> (*openOutput)(const LayerRequest& request);  // null: only read
};
const LayerFormat& layerFormat(GisFormat format);

// Files that hold several layers or grids under names of their own.
bool gisIsGpkgOrNcFile(std::string_view name);

}  // namespace vortan
