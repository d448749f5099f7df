// The tables of GeoPackages that a name means.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/files/data_name.h"

namespace vortan {

// The name with the table's suffix, which is the geometry letter of an output: "x.gpkg >> roads_P".
// `layers`, when given, receives the names in "a && b", or all of the file's for "USE ALL"; without
// it both are refused. Throws GpkgError. A name of another format stays as it is.
DataName gpkgParseLayerReference(DataName name, std::string_view suffix = {},
                                 std::vector<std::string>* layers = nullptr);

}  // namespace vortan
