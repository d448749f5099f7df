// Names of the copies that are kept of GeoPackage layers (library/model/table_cache.h), made from
// the references of the layers.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// "bc/a.gpkg >> north && south" becomes "bc/a.gpkg_north_south"; a name for all joined layers may
// take the place of theirs. Folders of further files are left out.
std::string gpkgFlattenLayerName(std::string_view name, std::string_view joinedName = {});

// The same with a checksum in place of the layers' names, which may be long: "bc/a.gpkg_0A1B2C3D".
// What says how the copy was made stays behind it: ".d5.0m.xf4".
std::string gpkgXfFileName(std::string_view name, std::string_view joinedName = {});

}  // namespace vortan
