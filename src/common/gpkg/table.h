// Tables of GeoPackage files: found, or made ready, by their references.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/data_name.h"
#include "common/gis/layer.h"
#include "common/gpkg/database.h"
#include "common/text/text.h"

namespace vortan {

enum class GpkgKind { any, features, raster };

// One table in use.
struct GPKG_TABLE {
  std::shared_ptr<GPKG_DATABASE_TYPE> database;
  std::string name;  // of an input as the file spells it
  LayerMode mode;
  bool isRaster = false;
  bool isView = false;
  std::string keyColumn = "fid";
  std::string geometryColumn = "geom";  // of features
  int srsId = -1;

  GPKG_TABLE(std::shared_ptr<GPKG_DATABASE_TYPE> file, std::string tableName, LayerMode access);
  ~GPKG_TABLE();  // without gpkgCloseTable(), an output is given up
  GPKG_TABLE(const GPKG_TABLE&) = delete;
  GPKG_TABLE& operator=(const GPKG_TABLE&) = delete;

  const SQLITE_DATABASE& connection() const { return database->connection(); }
  DataName reference() const { return {database->fileName(), name}; }
  std::string title() const;  // "file | table", for messages
};

// Opens a table by its name. An output gets its name with the suffix; the table itself is the
// caller's to create, with its rows in the tables of metadata.h. Opening an output ends the queries
// that run in its file: a reader goes on with a new one behind the last key. Throws GpkgError.
std::unique_ptr<GPKG_TABLE> gpkgOpenTable(const DataName& name, std::string_view suffix,
                                          LayerMode mode, GpkgKind kind);

// A table is closed when it is complete. The last output to be closed keeps what was written to the
// file, with all its tables, unless the run is being given up. Throws GpkgError.
void gpkgCloseTable(GPKG_TABLE& table);

// An output takes the place of an older table of its name, which is removed, or another name where
// that one has to stay. The caller creates it then. The result is what the older one had for
// columns. Throws GpkgError.
std::vector<std::string> gpkgReplaceTable(GPKG_TABLE& table);
std::vector<std::string> gpkgColumnNames(const GPKG_TABLE& table);  // none: there is no such table
// Whether it would keep its name.
bool gpkgMayReplaceTable(const GPKG_TABLE& table);

// Does a step with a table. A failure is thrown with the message, the table and the library's
// reason.
template <typename Step>
auto gpkgStep(std::string_view message, const GPKG_TABLE& table, Step step) {
  try {
    return step();
  } catch (const SqliteError& error) {
    throw GpkgError(joined(message, table.title(), " - "), error);
  }
}

}  // namespace vortan
