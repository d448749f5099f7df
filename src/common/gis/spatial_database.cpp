/*
 * Sets the database path in the shared GIS settings, resolved from the control file's folder.
 */
#include "common/gis/spatial_database.h"

#include "common/files/paths.h"
#include "common/gis/layer.h"

namespace vortan {

void setSpatialDatabase(const ControlLine& line) {
  gisSettings().spatialDatabase =
      line.says("OFF") ? "" : pathResolve(pathFolder(line.file()), line.fileName());
}

}  // namespace vortan
