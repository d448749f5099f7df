/*
 * Reads and writes the tables by which a GeoPackage describes itself: reference systems, contents,
 * geometry columns, feature counts and extensions. The metadata tables have to exist before the
 * other functions can add rows to them. A projection is first looked up among the systems in the
 * file and added only if it isn't there; its id then goes into the rows of the tables that use it.
 * Most writes can be repeated, as they replace a row or leave the present one alone.
 */
#include "common/gpkg/metadata.h"

#include <algorithm>
#include <cmath>

#include "common/gis/projection.h"
#include "common/gis/wkt.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// IF NOT EXISTS lets the whole list run on a file that has some of these tables already. Those
// keep the columns they have, which is why gpkgWriteProjection() asks for the optional ones.
constexpr std::string_view tables[] = {
    "CREATE TABLE IF NOT EXISTS gpkg_spatial_ref_sys (srs_name TEXT NOT NULL,srs_id INTEGER NOT "
    "NULL PRIMARY KEY,organization TEXT NOT NULL,organization_coordsys_id INTEGER NOT "
    "NULL,definition  TEXT NOT NULL,description TEXT);",

    "CREATE TABLE IF NOT EXISTS gpkg_contents (table_name TEXT NOT NULL PRIMARY KEY,data_type TEXT "
    "NOT NULL,identifier TEXT UNIQUE,description TEXT DEFAULT '',last_change DATETIME NOT NULL "
    "DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ','now')),min_x DOUBLE,min_y DOUBLE,max_x DOUBLE,max_y "
    "DOUBLE,srs_id INTEGER,CONSTRAINT fk_gc_r_srs_id FOREIGN KEY (srs_id) REFERENCES "
    "gpkg_spatial_ref_sys(srs_id));",

    "CREATE TABLE IF NOT EXISTS gpkg_geometry_columns (table_name TEXT NOT NULL,column_name TEXT "
    "NOT NULL,geometry_type_name TEXT NOT NULL,srs_id INTEGER NOT NULL,z TINYINT NOT NULL,m "
    "TINYINT NOT NULL,CONSTRAINT pk_geom_cols PRIMARY KEY (table_name, column_name),CONSTRAINT "
    "uk_gc_table_name UNIQUE (table_name),CONSTRAINT fk_gc_tn FOREIGN KEY (table_name) REFERENCES "
    "gpkg_contents(table_name),CONSTRAINT fk_gc_srs FOREIGN KEY (srs_id) REFERENCES "
    "gpkg_spatial_ref_sys (srs_id));",

    "CREATE TABLE IF NOT EXISTS gpkg_tile_matrix_set (table_name TEXT NOT NULL PRIMARY KEY,srs_id "
    "INTEGER NOT NULL,min_x DOUBLE NOT NULL,min_y DOUBLE NOT NULL,max_x DOUBLE NOT NULL,max_y "
    "DOUBLE NOT NULL,CONSTRAINT fk_gtms_table_name FOREIGN KEY (table_name) REFERENCES "
    "gpkg_contents(table_name),CONSTRAINT fk_gtms_srs FOREIGN KEY (srs_id) REFERENCES "
    "gpkg_spatial_ref_sys (srs_id));",

    "CREATE TABLE IF NOT EXISTS gpkg_tile_matrix (table_name TEXT NOT NULL,zoom_level INTEGER NOT "
    "NULL,matrix_width INTEGER NOT NULL,matrix_height INTEGER NOT NULL,tile_width INTEGER NOT "
    "NULL,tile_height INTEGER NOT NULL,pixel_x_size DOUBLE NOT NULL,pixel_y_size DOUBLE NOT "
    "NULL,CONSTRAINT pk_ttm PRIMARY KEY (table_name, zoom_level),CONSTRAINT fk_tmm_table_name "
    "FOREIGN KEY (table_name) REFERENCES gpkg_contents(table_name));",

    "CREATE TABLE IF NOT EXISTS gpkg_extensions (table_name TEXT,column_name TEXT,extension_name "
    "TEXT NOT NULL,definition TEXT NOT NULL,scope TEXT NOT NULL,CONSTRAINT ge_tce UNIQUE "
    "(table_name, column_name, extension_name));",

    "CREATE TABLE IF NOT EXISTS gpkg_ogr_contents (table_name TEXT NOT NULL PRIMARY "
    "KEY,feature_count INTEGER DEFAULT NULL);",

    "CREATE TABLE IF NOT EXISTS gpkg_2d_gridded_coverage_ancillary (id INTEGER PRIMARY KEY "
    "AUTOINCREMENT NOT NULL,tile_matrix_set_name TEXT NOT NULL UNIQUE,datatype TEXT NOT NULL "
    "DEFAULT 'integer',scale REAL NOT NULL DEFAULT 1.0,offset REAL NOT NULL DEFAULT 0.0,precision "
    "REAL DEFAULT 1.0,data_null REAL,grid_cell_encoding TEXT DEFAULT 'grid-value-is-center',uom "
    "TEXT,field_name TEXT DEFAULT 'Height',quantity_definition TEXT DEFAULT 'Height',CONSTRAINT "
    "fk_g2dgtct_name FOREIGN KEY(tile_matrix_set_name) REFERENCES gpkg_tile_matrix_set ( "
    "table_name ) CHECK (datatype in ('integer','float')));",

    "CREATE TABLE IF NOT EXISTS 'gpkg_2d_gridded_tile_ancillary' (id INTEGER PRIMARY KEY "
    "AUTOINCREMENT NOT NULL,tpudt_name TEXT NOT NULL,tpudt_id INTEGER NOT NULL,scale REAL NOT NULL "
    "DEFAULT 1.0,offset REAL NOT NULL DEFAULT 0.0,min REAL DEFAULT NULL,max REAL DEFAULT NULL,mean "
    "REAL DEFAULT NULL,std_dev REAL DEFAULT NULL,CONSTRAINT fk_g2dgtat_name FOREIGN KEY "
    "(tpudt_name) REFERENCES gpkg_contents(table_name),UNIQUE (tpudt_name, tpudt_id));"};

// The first entry must stay first: gpkgProjection() takes its definition from there.
const GPKG_SRS defaultSystems[] = {
    {"WGS 84 geodetic", 4326, "EPSG", 4326,
     R"(GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563,)"
     R"(AUTHORITY["EPSG","7030"]],AUTHORITY["EPSG","6326"]],PRIMEM["Greenwich",0,)"
     R"(AUTHORITY["EPSG","8901"]],UNIT["degree",0.0174532925199433,AUTHORITY["EPSG","9122"]],)"
     R"(AXIS["Latitude",NORTH],AXIS["Longitude",EAST],AUTHORITY["EPSG","4326"]])",
     "longitude/latitude coordinates in decimal degrees on the WGS 84 spheroid"},
    // Grids ask for it, whatever their own system is.
    {"WGS 84 3D", 4979, "EPSG", 4979,
     R"(GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563,)"
     R"(AUTHORITY["EPSG","7030"]],AUTHORITY["EPSG","6326"]],PRIMEM["Greenwich",0,)"
     R"(AUTHORITY["EPSG","8901"]],UNIT["degree",0.0174532925199433,AUTHORITY["EPSG","9122"]],)"
     R"(AXIS["Latitude",NORTH],AXIS["Longitude",EAST],AXIS["Ellipsoidal height",UP],)"
     R"(AUTHORITY["EPSG","4979"]])",
     "longitude/latitude/height coordinates on the WGS 84 spheroid"},
    {"Undefined cartesian SRS", -1, "NONE", -1, "undefined",
     "undefined cartesian coordinate reference system"},
    {"Undefined geographic SRS", 0, "NONE", 0, "undefined",
     "undefined geographic coordinate reference system"}};

constexpr std::string_view rtreePage = "http://www.geopackage.org/spec120/#extension_rtree";
constexpr std::string_view coveragePage =
    "http://docs.opengeospatial.org/is/17-066r1/17-066r1.html";

// A table or column that the extension doesn't concern is NULL.
template <typename Table, typename Column>
void registerExtension(const SQLITE_DATABASE& database, const Table& table, const Column& column,
                       std::string_view extension, std::string_view definition,
                       std::string_view scope) {
  // IS, unlike =, finds NULL equal to NULL. The table's UNIQUE constraint treats NULLs as
  // different, so it alone wouldn't keep a row without a column name from being added twice.
  database.execute(
      "INSERT INTO gpkg_extensions (table_name, column_name, extension_name, definition, scope) "
      "SELECT ?1, ?2, ?3, ?4, ?5 WHERE NOT EXISTS (SELECT 1 FROM gpkg_extensions "
      "WHERE table_name IS ?1 AND column_name IS ?2 AND extension_name = ?3)",
      table, column, extension, definition, scope);
}

// The last AUTHORITY of the outermost node is that of the whole system.
void readAuthority(const WktNode& system, GPKG_SRS& srs) {
  // The loop doesn't stop at a match, so a later AUTHORITY replaces an earlier one. Only direct
  // children are looked at; those of the datum or the unit lie deeper.
  for (const WktNode& child : system.children) {
    if (!strEqualNoCase(child.keyword, "AUTHORITY") || child.values.size() < 2) continue;
    srs.organization = child.values[0];
    strReadInt(child.values[1], srs.organization_coordsys_id);
  }
}

}  // namespace

// Takes a text of five parts such as 'Name|4326|EPSG|4326|definition', with or without the single
// quotes: name, id, organization, its code and the definition. Throws a GpkgError if the number of
// parts is wrong or if the id or the code isn't an integer.
GPKG_SRS gpkgParseSrsText(std::string_view text) {
  text = strTrim(text);
  if (text.starts_with('\'')) text.remove_prefix(1);
  if (text.ends_with('\'')) text.remove_suffix(1);
  // Exactly five, so a definition that itself contains a | is refused.
  const int count = strCountFields(text, "|");
  if (count != 5)
    throw GpkgError(
        joined("ERROR - number of gpkg projection items must equal 5\n"
               "Incorrect number of parts for GPKG projection (require 5, found ",
               strFromInt(count), ")"));
  const auto part = [&](int i) { return std::string(strTrim(strField(text, "|", i))); };
  GPKG_SRS srs{.srs_name = part(1), .organization = part(3), .definition = part(5)};
  if (!strReadInt(part(2), srs.srs_id) || !strReadInt(part(4), srs.organization_coordsys_id))
    throw GpkgError("ERROR - Issue reading GPKG part as integer value");
  return srs;
}

// Prefers the definition and falls back on the newer text when that is "undefined". If both are
// undefined, the projection is empty.
GisProjection gpkgProjection(const GPKG_SRS& srs) {
  // Most layers with heights have it, and files have only the newer text for it.
  constexpr int wgs84WithHeights = 4979;
  GisProjection projection{.wkt = srs.definition};
  // For code 4979 the fallback is the built-in text of WGS 84 without the height axis. The name
  // and the code still come from the file's row.
  if (srs.definition == "undefined")
    projection.wkt = srs.organization_coordsys_id == wgs84WithHeights ? defaultSystems[0].definition
                                                                      : srs.definition_12_063;
  if (projection.wkt == "undefined") return {};
  projection.name = srs.srs_name;
  // NONE marks a system that no organization numbers, so the projection keeps its name and text
  // but gets no code.
  if (srs.organization != "NONE") {
    projection.organization = srs.organization;
    projection.code = srs.organization_coordsys_id;
  }
  return projection;
}

void gpkgCreateMetadataTables(const SQLITE_DATABASE& database) {
  // A file that is already marked keeps its application id and version.
  if (!gpkgIsMarked(database)) {
    database.execute(joined("PRAGMA application_id = ", std::to_string(gpkgApplicationId)));
    database.execute("PRAGMA user_version = 10200");
  }
  for (const std::string_view table : tables) database.execute(table);
}

void gpkgWriteDefaultSrs(const SQLITE_DATABASE& database) {
  // Systems that the file already has stay as they are, because gpkgWriteProjection() ignores an
  // id that is taken.
  for (const GPKG_SRS& srs : defaultSystems) gpkgWriteProjection(database, srs);
  for (const std::string_view table :
       {"gpkg_2d_gridded_coverage_ancillary", "gpkg_2d_gridded_tile_ancillary"})
    registerExtension(database, table, nullptr, "gpkg_2d_gridded_coverage", coveragePage,
                      "read-write");
}

// Adds a system unless its id is there already; an existing row isn't changed. The two optional
// columns are filled only where the file's table has them.
void gpkgWriteProjection(const SQLITE_DATABASE& database, const GPKG_SRS& srs) {
  std::string columns = "srs_name, srs_id, organization, organization_coordsys_id, definition";
  std::string values = "?, ?, ?, ?, ?";
  for (const auto& [column, text] : {std::pair("description", &srs.description),
                                     {"definition_12_063", &srs.definition_12_063}}) {
    if (database.queryInteger("SELECT COUNT(*) FROM pragma_table_info('gpkg_spatial_ref_sys') "
                              "WHERE name = ?",
                              std::string_view(column)) == 0)
      continue;  // not every file has it
    columns += joined(", ", column);
    // The optional texts go into the statement as quoted literals. So the five bound values stay
    // the same, whichever optional columns there are.
    values += ", " + sqliteText(*text);
  }
  database.execute(
      joined("INSERT OR IGNORE INTO gpkg_spatial_ref_sys (", columns, ") VALUES (", values, ")"),
      srs.srs_name, srs.srs_id, srs.organization, srs.organization_coordsys_id, srs.definition);
}

// Gives the srs_id under which the file knows the projection, adding a row if needed. The search
// goes by organization and code where both are known, else by the exact text of the definition.
int gpkgProjectionId(const SQLITE_DATABASE& database, const GisProjection& projection) {
  GPKG_SRS srs;
  srs.definition = newerWktOf(projection);
  srs.organization = projection.organization;
  srs.organization_coordsys_id = projection.code;
  const std::vector<WktNode> nodes = parseWkt(srs.definition);
  // Without a definition that can be parsed nothing is looked up or written, and the id is the one
  // a new GPKG_SRS starts with.
  if (nodes.empty()) return srs.srs_id;
  srs.srs_name = projection.name;
  // The outermost node's first value serves as the name if the projection has none.
  if (srs.srs_name.empty() && !nodes[0].values.empty()) srs.srs_name = nodes[0].values[0];
  // The text is asked only when the projection brings no code of its own.
  if (srs.organization_coordsys_id == 0) readAuthority(nodes[0], srs);

  const bool hasCode = srs.organization_coordsys_id > 0 && !srs.organization.empty();
  constexpr std::string_view ask = "SELECT srs_id FROM gpkg_spatial_ref_sys WHERE ";
  const std::string known = hasCode
                                ? database.queryText(joined(ask,
                                                            "organization = ? COLLATE NOCASE AND "
                                                            "organization_coordsys_id = ?"),
                                                     srs.organization, srs.organization_coordsys_id)
                                : database.queryText(joined(ask, "definition = ?"), srs.definition);
  // An empty answer isn't a number, so a system that wasn't found goes on to be added.
  if (strReadInt(known, srs.srs_id)) return srs.srs_id;

  // Systems without a number of their own get one above those that organizations give.
  constexpr int firstOwnId = 100'000;
  // The code itself may be taken as an id by a system of another organization, and srs_id is the
  // primary key.
  const bool isFree =
      database.queryText(joined(ask, "srs_id = ?"), srs.organization_coordsys_id).empty();
  // EPSG 25832 gets the id 25832 if that is free. Otherwise, and for systems without a code, the
  // id is 100000 or one more than the highest in the file, whichever is larger: with 4979 as the
  // highest it is 100000, and the next one is 100001.
  srs.srs_id = hasCode && isFree
                   ? srs.organization_coordsys_id
                   : static_cast<int>(database.queryInteger(
                         "SELECT max(?, 1 + max(srs_id)) FROM gpkg_spatial_ref_sys", firstOwnId));
  // Gives the system its own id as code. gpkgProjection() sees NONE and doesn't pass this number
  // on as an official code.
  if (!hasCode) {
    srs.organization = "NONE";
    srs.organization_coordsys_id = srs.srs_id;
  }
  gpkgWriteProjection(database, srs);
  return srs.srs_id;
}

// Adds the table's row or updates it. A new row gets NULL as identifier if another one has the
// name already, since UNIQUE allows several NULLs and the conflict clause covers only table_name.
// An update leaves the identifier and the description as they are.
void gpkgWriteGPKGContents(const GPKG_TABLE& table, const Box& extent) {
  const std::string_view dataType = table.isRaster ? "2d-gridded-coverage" : "features";
  // A layer without usable coordinates has no finite extent; zeros are written in its place.
  const bool isEmpty = !std::isfinite(extent.minX) || !std::isfinite(extent.minY);
  const Box box = isEmpty ? Box{0, 0, 0, 0} : extent;
  // The identifier must be the only one of its kind in the file.
  table.connection().execute(
      "INSERT INTO gpkg_contents "
      "(table_name, data_type, identifier, min_x, min_y, max_x, max_y, srs_id) VALUES (?1, ?2, "
      "iif(EXISTS (SELECT 1 FROM gpkg_contents WHERE identifier = ?1), NULL, ?1), "
      "?3, ?4, ?5, ?6, ?7) ON CONFLICT (table_name) DO UPDATE SET data_type = ?2, "
      "last_change = strftime('%Y-%m-%dT%H:%M:%fZ','now'), "
      "min_x = ?3, min_y = ?4, max_x = ?5, max_y = ?6, srs_id = ?7",
      table.name, dataType, box.minX, box.minY, box.maxX, box.maxY, table.srsId);
}

void gpkgWriteGeometryColumns(const GPKG_TABLE& table, std::string_view geometryType) {
  // A table may have only one row here, so REPLACE also removes one that names another geometry
  // column. The zeros for z and m fit the encoder, which writes x and y only.
  table.connection().execute(
      "INSERT OR REPLACE INTO gpkg_geometry_columns "
      "(table_name, column_name, geometry_type_name, srs_id, z, m) VALUES (?, ?, ?, ?, 0, 0)",
      table.name, table.geometryColumn, geometryType, table.srsId);
}

// Stores the number that the caller counted; the rows themselves aren't counted here.
void gpkgWriteOgrContents(const GPKG_TABLE& table, std::int64_t featureCount) {
  table.connection().execute(
      "INSERT OR REPLACE INTO gpkg_ogr_contents (table_name, feature_count) VALUES (?, ?)",
      table.name, featureCount);
}

// The scope "write-only" tells other programs that they can read the table without knowing the
// extension, but not change it.
void gpkgRegisterRTreeExtension(const GPKG_TABLE& table) {
  registerExtension(table.connection(), table.name, table.geometryColumn, "gpkg_rtree_index",
                    rtreePage, "write-only");
}

void gpkgWriteGriddedCoverageExtension(const GPKG_TABLE& table) {
  registerExtension(table.connection(), table.name, std::string_view("tile_data"),
                    "gpkg_2d_gridded_coverage", coveragePage, "read-write");
}

// Removes a table or view with its spatial index and the rows about it in the gpkg tables. Names
// are compared without regard to case, and a name that isn't there is no error.
void gpkgRemoveTable(const SQLITE_DATABASE& database, const std::string& name) {
  // SQLite refuses to drop a table while a query is still reading.
  database.stopQueries();
  std::vector<std::string> statements;
  // Runs a query whose rows are themselves SQL statements and keeps their texts. They are carried
  // out only after the last query has ended, because they change the tables that the queries read.
  // In the queries, %w doubles quotation marks within a name and %Q makes a quoted literal.
  const auto collect = [&](std::string_view query) {
    SQLITE_STATEMENT rows(database, query);
    rows.bind(1, name);
    while (rows.step()) statements.emplace_back(rows.text(0));
  };
  // The index goes first: it is found through the tables' rows.
  collect(
      "SELECT printf('DROP TABLE IF EXISTS \"%w\"', 'rtree_' || table_name || '_' || column_name) "
      "FROM gpkg_geometry_columns WHERE table_name = ? COLLATE NOCASE");
  // The type found in the schema completes the DROP, so the same query serves tables and views.
  collect(
      "SELECT printf('DROP %s \"%w\"', type, name) FROM sqlite_master "
      "WHERE type IN ('table', 'view') AND name = ? COLLATE NOCASE");
  // Pairs the gpkg tables with those of their columns that hold a table's name. For "roads" one
  // result is DELETE FROM "gpkg_contents" WHERE "table_name" = 'roads' COLLATE NOCASE. Tables that
  // the file lacks give no statement.
  collect(
      "SELECT printf('DELETE FROM \"%w\" WHERE \"%w\" = %Q COLLATE NOCASE', t.name, c.name, ?1) "
      "FROM sqlite_master t, pragma_table_info(t.name) c "
      "WHERE t.type = 'table' AND t.name LIKE 'gpkg%' "
      "AND c.name IN ('table_name', 'tile_matrix_set_name', 'tpudt_name')");
  // The order of collecting is kept: the index, the table itself, then the rows about it.
  for (const std::string& statement : statements) database.execute(statement);
}

}  // namespace vortan
