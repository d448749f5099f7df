// What all operations need before they start: the input files, the options of output files and a
// projection to carry over.
#pragma once

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

void expandInputNames(Settings& settings);
void readCreationArgs(Settings& settings);
void findProjection(Settings& settings);

}  // namespace vortan::cellmorph
