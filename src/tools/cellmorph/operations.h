// Every operation is one function in a file of its own. To add one: write it, declare it here and
// name it in the table in operations.cpp.
#pragma once

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

void convertGrids(const Settings& settings);
void cutOff(const Settings& settings);
void difference(const Settings& settings);
void extremes(const Settings& settings);  // -max and -min
void transform(const Settings& settings);

// Runs the one that was asked for.
void runOperation(const Settings& settings);

void convertLayers(const Settings& settings);  // -conv-gis

}  // namespace vortan::cellmorph
