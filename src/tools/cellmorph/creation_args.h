// -CO: how outputs are compressed and laid out.
#pragma once

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Fills createOptions and writeOptions, and the settings of the formats.
void readCreationArgs(Settings& settings);

}  // namespace vortan::cellmorph
