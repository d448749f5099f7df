// References to the layers of GeoPackages: "results.gpkg >> depth".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/files/layer_reference.h"

namespace vortan {

// The file and the table; no layer when the name means no GeoPackage. The suffix is the geometry
// letter of an output: "roads_P". `layers`, when given, receives the names in "a && b", or all of
// the file's for "USE ALL"; without it both are refused. Throws GpkgError.
LayerReference gpkgParseLayerReference(std::string_view name, std::string_view suffix = {},
                                       std::vector<std::string>* layers = nullptr);

// Where a default database is set, a name without extension is a layer in it: "roads" becomes
// "run.gpkg >> roads". Other names stay as they are.
void gpkgApplyDefaultDatabase(std::string& name, std::string_view database);

}  // namespace vortan
