// The projection of grids that GDAL writes.
#pragma once

#include <ogr_spatialref.h>

#include <string>
#include <string_view>

#include "grid/formats.h"
#include "grid/grid.h"

namespace vortan {

// Sets the one that grids without their own get: WKT, "EPSG:28356", a PROJ text, the name of a .prj
// file or of a grid. False, and there is none, when the text is nothing of that.
bool gdal_srs_set_from_input(const std::string& text);
const OGRSpatialReference* gdal_srs_handle();  // nullptr when none is set
std::string gdal_srs_wkt(bool pretty);

// Without its database GDAL finds half of a system at best. Then this throws a GridError: the text,
// and what is wrong.
void requireProjections(std::string_view text);
// That of a grid, empty when it has none that GDAL understands.
OGRSpatialReference gdalProjection(const GridProjection& projection);
// As WKT for files with this form of projections.
std::string gdalWkt(const OGRSpatialReference& projection, ProjectionForm form);
// That of a grid in the same way. Throws as requireProjections does.
std::string gdalTranslate(const GridProjection& projection, ProjectionForm form);
// But for what a .prj file can't hold: the order of axes and the shift of a datum.
bool gdalIsSame(const GridProjection& a, const GridProjection& b);

}  // namespace vortan
