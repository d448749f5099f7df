// Every operation is one function in a file of its own. To add one: write it, declare it here and
// name it in the table in operations.cpp.
#pragma once

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Runs the one that was asked for.
void runOperation(const Settings& settings);

}  // namespace vortan::cellmorph
