// Questions about a GeoPackage that need none of its features.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/data_name.h"
#include "common/gpkg/geometry.h"
#include "common/gpkg/metadata.h"

namespace vortan {

// The tables of a file that may be layers; none when it can't be opened.
std::vector<std::string> gpkgListLayers(const std::string& database);

// What a column of texts holds, each once, by the tables that have this column and the other one.
// The file doesn't become an input of the run.
std::map<std::string, std::vector<std::string>> gpkgTextsInColumn(const std::string& database,
                                                                  std::string_view column,
                                                                  std::string_view other);

bool gpkgTableExists(const std::string& database, std::string_view table);

// The system of a layer or grid: "undefined" when the file names none. Throws GpkgError.
GPKG_SRS gpkgReadProjection(const DataName& name);
GPKG_SRS gpkgReadProjection(const GPKG_TABLE& table);

// The others have no answer when the table can't be opened.
GpkgKind gpkgTableDataType(const DataName& name);
std::optional<Box> gpkgReadExtent(const DataName& name);
std::int64_t gpkgLastChange(const DataName& name);  // seconds since 1970, or -1

}  // namespace vortan
