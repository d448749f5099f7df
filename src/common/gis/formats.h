// The list of layer formats and the choice of one from a file name.
#pragma once

#include "common/gis/backend.h"

namespace vortan {

// Null for a format that can't be opened.
LayerOpener layerOpener(GisFormat format);

}  // namespace vortan
