// Questions about a GeoPackage that need none of its features.
#pragma once

#include <string>
#include <vector>

#include "common/files/data_name.h"
#include "common/gpkg/geometry.h"
#include "common/gpkg/metadata.h"

namespace vortan {

// The tables of a file that may be layers; none when it can't be opened.
std::vector<std::string> gpkgListLayers(const std::string& database);

// The system of a layer or grid: "undefined" when the file names none. Throws GpkgError.
GPKG_SRS gpkgReadProjection(const DataName& name);
GPKG_SRS gpkgReadProjection(const GPKG_TABLE& table);

// `any` when the table can't be opened.
GPKG_KIND gpkgTableDataType(const DataName& name);

}  // namespace vortan
