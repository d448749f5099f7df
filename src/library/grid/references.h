// Names of grid files, and references to a layer inside one ("run.nc >> depth").
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/files/data_name.h"

namespace vortan {

bool gridIsGridFileName(std::string_view name);
// The files that belong to a grid file, itself first when `includeName` is set.
std::vector<std::string> gridCompanionFiles(std::string_view name, bool includeName);

enum class SeveralLayers { refused, allowed };  // "a && b", "USE ALL"
// 1: a netCDF reference, also a plain netCDF file name. 0: something else. -1: an error, already
// reported.
int gridParseLayerReference(std::string_view name, DataName& reference,
                            SeveralLayers several = SeveralLayers::refused);
// For names that may be a bare variable of a netCDF file named elsewhere: makes them the full
// reference. False, with the name unchanged, when it is a grid file's or the first of the default
// files that isn't blank is no netCDF file.
bool gridCompleteLayerReference(std::string& name, std::string_view defaultFile1,
                                std::string_view defaultFile2 = {});

}  // namespace vortan
