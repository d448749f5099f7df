// The projection of grids that GDAL writes.
#pragma once

#include <ogr_spatialref.h>

#include <string>
#include <string_view>

#include "grid/grid.h"

namespace vortan {

// Sets the one that grids without their own get: WKT, "EPSG:28356", a PROJ text, the name of a .prj
// file or of a grid. False, and there is none, when the text is nothing of that.
bool gdal_srs_set_from_input(const std::string& text);
const OGRSpatialReference* gdal_srs_handle();  // nullptr when none is set
std::string gdal_srs_wkt(bool pretty);

// That of a grid, whichever form it has; empty when it has none that GDAL understands.
OGRSpatialReference gdalProjection(const GridProjection& projection);
// As the text of a .prj file; "" for nullptr.
std::string gdalPrjText(const OGRSpatialReference* projection);

}  // namespace vortan
