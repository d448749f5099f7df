// What reachlay prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::reachlay {

inline constexpr std::string_view usageText = R"usage(
reachlay description

Converts HECRAS SDF (export format) to GIS format
Outlines Centreline, cross-section locations and cross section in .csv format
Options:

GIS FORMAT:
   -shp for shapefile format
   -mif for MapInfo format
   Note: Only one can be specified.

LEVEE MARKERS:
   -notrim, do not trim cross-sections to levee markers.
EXAMPLES:
   reachlay.exe -shp hecras.sdf
)usage";

}  // namespace vortan::reachlay
