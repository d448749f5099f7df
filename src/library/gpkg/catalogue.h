// Further questions about a GeoPackage (common/gpkg/catalogue.h).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "common/files/data_name.h"
#include "common/geometry/box.h"

namespace vortan {

bool gpkgTableExists(const std::string& database, std::string_view table);

// No answer when the table can't be opened.
std::optional<Box> gpkgReadExtent(const DataName& name);
std::int64_t gpkgLastChange(const DataName& name);  // seconds since 1970, or -1

}  // namespace vortan
