// Which files a run reads. What was typed may stand for many, and earlier runs have left their
// results among them.
#pragma once

#include <vector>

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Fills inputs and missing, from the names that were typed.
void settleInputs(Settings& settings);

// For operations that name their outputs themselves. Leaves out those of an earlier run, with a
// line for each, and notes the others as inputs.
void leaveOutOutputs(std::vector<DataName>& inputs, const std::vector<DataName>& outputs);

}  // namespace vortan::cellmorph
