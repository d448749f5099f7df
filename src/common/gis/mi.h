// MIF/MID layers: their two files, and the line of their projection.
#pragma once

#include <string>
#include <string_view>

#include "common/files/open_file.h"
#include "common/geometry/box.h"
#include "common/gis/layer.h"

namespace vortan {

// Of a name with or without extension.
struct MifFiles {
  OpenFile mif, mid;
};
MifFiles openMifFiles(std::string_view name, LayerMode mode);

// The CoordSys line of a projection or header file. Without one: non-earth coordinates in metres.
std::string miReadCoordSysLine(std::string_view fileName);
// Where the line says that the coordinates lie, if it does. What can't be read ends the run.
void miReadBounds(std::string_view coordSys, Box& bounds);
// The WARNING of the routine that found no such file.
void warnOfMissingHeader(std::string_view name, std::string_view routine);

}  // namespace vortan
