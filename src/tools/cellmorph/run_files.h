// What a run settles before its operation starts: which files it reads and where its grids go.
#pragma once

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// For operations that name their outputs themselves, with a line for the user.
void ignoreOutputName(Settings& settings);
// Fills inputs and, for operations that write grids, output and outputFormat.
void settleFiles(Settings& settings);

}  // namespace vortan::cellmorph
