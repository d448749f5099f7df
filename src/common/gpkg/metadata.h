// The tables that describe the contents of a GeoPackage. Rows of other layers and rows that other
// programs wrote are never changed.
#pragma once

#include <string>
#include <string_view>

#include "common/gis/layer.h"
#include "common/gpkg/geometry.h"
#include "common/gpkg/table.h"

namespace vortan {

// One row of gpkg_spatial_ref_sys.
struct GPKG_SRS {
  std::string srs_name = "Undefined cartesian SRS";
  int srs_id = -1;
  std::string organization = "NONE";
  int organization_coordsys_id = -1;
  std::string definition = "undefined";  // WKT
  std::string description{};
  std::string definition_12_063 = "undefined";  // WKT of 2015, in files that have the column
};

// "name|id|organization|id there|definition", also in single quotes. Throws GpkgError.
GPKG_SRS gpkgParseSrsText(std::string_view text);
GisProjection gpkgProjection(const GPKG_SRS& srs);  // empty when it is undefined

// Creates what is missing of the header, the tables and the rows that every GeoPackage has. Files
// of other versions keep theirs.
void gpkgCreateMetadataTables(const SQLITE_DATABASE& database);
void gpkgWriteDefaultSrs(const SQLITE_DATABASE& database);

// Adds the row unless there is one with its id.
void gpkgWriteProjection(const SQLITE_DATABASE& database, const GPKG_SRS& srs);
// The id under which the file has a projection. It is added when it isn't there.
int gpkgProjectionId(const SQLITE_DATABASE& database, const GisProjection& projection);

// The table's row in gpkg_contents, with its true extent.
void gpkgWriteGPKGContents(const GPKG_TABLE& table, const Box& extent);
void gpkgWriteGeometryColumns(const GPKG_TABLE& table, std::string_view geometryType);
void gpkgWriteOgrContents(const GPKG_TABLE& table, std::int64_t featureCount);
void gpkgRegisterRTreeExtension(const GPKG_TABLE& table);
void gpkgWriteGriddedCoverageExtension(const GPKG_TABLE& table);

// Removes a table with its index and its rows in the tables above, in any letter case.
void gpkgRemoveTable(const SQLITE_DATABASE& database, const std::string& name);

}  // namespace vortan
