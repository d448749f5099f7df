// The list of layer formats and the choice of one from a file name.
#pragma once

#include "common/gis/backend.h"

namespace vortan {

// Null for a format that can't be opened.
LayerOpener layerOpener(GisFormat format);

// Files that hold several layers or grids under names of their own.
bool gisIsGpkgOrNcFile(std::string_view name);

}  // namespace vortan
