// "Spatial Database == model.gpkg" in a control file: the GeoPackage in which the layers of the
// lines that follow are found by their names alone. "OFF" ends it.
#pragma once

#include "common/control/commands.h"

namespace vortan {

void setSpatialDatabase(const ControlLine& line);

namespace command {

template <typename Settings>
void spatialDatabase(Settings&, ControlLine& line) {
  setSpatialDatabase(line);
}

}  // namespace command

}  // namespace vortan
