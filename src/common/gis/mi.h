// MIF/MID layers on file units: their two files, and the line of their projection.
#pragma once

#include <string>
#include <string_view>

#include "common/geometry/box.h"
#include "common/gis/layer.h"

namespace vortan {

// Opens the .mif and the .mid file of a name with or without extension. A .mif unit of -1 on entry:
// only the file of that very name, as the .mid.
void miOpenLayer(std::string_view name, int& mif, int& mid, GisMode mode);

// The CoordSys line of a projection or header file. Without one: non-earth coordinates in metres.
std::string miReadCoordSysLine(std::string_view fileName);
// Where the line says that the coordinates lie, if it does. What can't be read ends the run.
void miReadBounds(std::string_view coordSys, Box& bounds);
// The WARNING of the routine that found no such file.
void warnOfMissingHeader(std::string_view name, std::string_view routine);

}  // namespace vortan
