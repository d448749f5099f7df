// Projections of layers: finding the text that a format needs.
#pragma once

#include <string>
#include <string_view>

#include "common/geometry/box.h"
#include "common/gis/layer.h"
#include "common/gis/wkt.h"

namespace vortan {

// The text of a .prj file, without lines above the system. WKT stands in one line; the form that
// was in use before it has one for each parameter.
std::string readPrjFile(const std::string& name);
bool describesProjection(std::string_view text);  // as a .prj file should
// The projection as WKT, also from the form before it, which GDAL knows. "", with a WARNING, when
// it doesn't.
std::string newerWktOf(const GisProjection& projection);
using OldProjectionReader = std::string (*)(const std::string& text);  // in GDAL's module

// The projection as WKT, as the text of a .prj file and as a CoordSys line; worked out from the
// other form when needed. "" when there is none.
std::string wktOf(const GisProjection& projection);
std::string prjTextOf(const GisProjection& projection);
std::string coordSysOf(const GisProjection& projection);

// Whether the same coordinates mean other places in one than in the other, as far as both are
// understood. Formats, and the programs that write them, have words of their own for a system.
bool liesElsewhere(const GisProjection& a, const GisProjection& b);
// What the WARNING or ERROR 0305 says of such a layer. Control files may call the command
// otherwise.
std::string otherProjectionText(GisFormat format, std::string_view command = {});

// Whether coordinates are longitudes and latitudes.
bool isGeographic(const GisProjection& projection);

// A projection and its parameters go by several names. This one is that of .prj files: "Albers" for
// "Albers_Conic_Equal_Area"; "" when the WKT has no projection.
std::string prjMethodOf(const WktNode& system);
// A parameter by any of its names: "Latitude_Of_Origin" finds "latitude_of_center", too.
const WktNode* findParameter(const WktNode& system, std::string_view name);

// Of coordinates without a projection. MapInfo wants to know within which bounds they lie.
extern const std::string_view nonEarthCoordSys;
std::string nonEarthCoordSysOf(const Box& bounds);

}  // namespace vortan
