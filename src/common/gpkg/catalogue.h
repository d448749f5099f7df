// Questions about a GeoPackage that need none of its features.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/gpkg/geometry.h"
#include "common/gpkg/metadata.h"

namespace vortan {

// The tables of a file that may be layers; none when it can't be opened.
std::vector<std::string> gpkgListLayers(const std::string& database);

bool gpkgTableExists(const std::string& database, std::string_view table);

// The projection of a layer or grid. Nothing after a message.
std::optional<GPKG_SRS> gpkgReadProjection(std::string_view reference);
std::optional<GPKG_SRS> gpkgReadProjection(const GPKG_TABLE& table);

// What a reference names: `any` when it is neither, or can't be opened.
GPKG_KIND gpkgTableDataType(std::string_view reference);

std::optional<GPKG_BOX> gpkgReadExtent(std::string_view reference);
// Seconds since 1970; -1 when the file doesn't say.
std::int64_t gpkgLastChange(std::string_view reference);

}  // namespace vortan
