/*
 * Sets the shared units flag through the reference that gridUnitsAreFeet returns.
 */
#include "library/grid/units.h"

#include "grid/compression.h"

namespace vortan {

void gridSetUnitsFeet(bool areFeet) { gridUnitsAreFeet() = areFeet; }

}  // namespace vortan
