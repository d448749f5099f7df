// The unit of coordinates in grids that are written without a projection.
#pragma once

namespace vortan {

void gridSetUnitsFeet(bool areFeet);  // else metres

}  // namespace vortan
