#include "common/gpkg/table.h"

#include <algorithm>

#include "common/files/claims.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/gpkg/functions.h"
#include "common/gpkg/metadata.h"
#include "common/gpkg/reference.h"
#include "common/text/encodings.h"

namespace vortan {
namespace {

constexpr std::string_view pathHint =
    "If there are special characters in the file path, please ensure you are using UTF-8 encoding "
    "for the control file.";
constexpr std::string_view tableHint =
    "\nIf the table name contains special characters, please ensure you are using UTF-8 encoding "
    "for the control file.";

template <typename Step>
void attempt(std::string_view message, Step step, std::string_view hint = {}) {
  try {
    step();
  } catch (const SqliteError& error) {
    throw GpkgError(message, error, hint);
  }
}

// ---- Inputs

std::unique_ptr<GPKG_TABLE> findTable(const std::shared_ptr<GPKG_DATABASE_TYPE>& database,
                                      std::string_view layer, GpkgKind kind) {
  const SQLITE_DATABASE& connection = database->connection();
  const std::string& file = database->fileName();
  SQLITE_STATEMENT contents(connection,
                            "SELECT table_name, data_type FROM gpkg_contents "
                            "WHERE table_name = ?1 COLLATE NOCASE ORDER BY table_name <> ?1");
  contents.bind(1, layer);
  if (!contents.step()) {
    const std::string layers = connection.queryText(
        "SELECT group_concat(table_name, ', ') FROM "
        "(SELECT table_name FROM gpkg_contents ORDER BY table_name)");
    throw GpkgError(joined("ERROR 0642 - ", layer, " is not in database ", file,
                           "\nIts layers: ", layers.empty() ? "none" : layers,
                           strHasNonAscii(layer) ? tableHint : ""));
  }
  auto table =
      std::make_unique<GPKG_TABLE>(database, std::string(contents.text(0)), LayerMode::input);
  const std::string type(contents.text(1));
  const bool isCoverage = strEqualNoCase(type, "2d-gridded-coverage");
  if (kind == GpkgKind::raster && !isCoverage)
    throw GpkgError(joined("ERROR 0636 - ", table->name,
                           " is not a 2d-gridded_coverage (raster) layer: ", file));
  if (kind == GpkgKind::features && !strEqualNoCase(type, "features"))
    throw GpkgError(
        joined("ERROR 0636 - ", table->name, " is not a features (vector) layer: ", file));
  table->isRaster = isCoverage || strEqualNoCase(type, "tiles") || strEqualNoCase(type, "tile");
  return table;
}

// A whole number that no two rows share. In a view only its name tells.
std::string keyColumnOf(const GPKG_TABLE& table) {
  return table.connection().queryText(
      table.isView ? "SELECT name FROM pragma_table_info(?) WHERE cid = 0 AND type LIKE 'INT%' "
                     "AND name COLLATE NOCASE IN ('fid', 'ogc_fid')"
                   : "SELECT name FROM pragma_table_info(?1) WHERE pk = 1 AND type = 'INTEGER' "
                     "COLLATE NOCASE AND 1 = (SELECT MAX(pk) FROM pragma_table_info(?1))",
      table.name);
}

void findColumns(GPKG_TABLE& table) {
  const SQLITE_DATABASE& connection = table.connection();
  table.geometryColumn = connection.queryText(
      "SELECT column_name FROM gpkg_geometry_columns WHERE table_name = ? COLLATE NOCASE",
      table.name);
  if (table.geometryColumn.empty())
    throw GpkgError(joined("ERROR 0642 - ", table.name, " is not in database [2] ",
                           table.database->fileName()));
  if (connection.queryInteger("SELECT COUNT(*) FROM pragma_table_info(?) WHERE name = ? "
                              "COLLATE NOCASE",
                              table.name, table.geometryColumn) == 0)
    throw GpkgError("ERROR 0636 - finding geometry column in " + table.title());
  table.isView = connection.queryInteger(
      "SELECT COUNT(*) FROM sqlite_master WHERE type = 'view' AND name = ? COLLATE NOCASE",
      table.name);
  table.keyColumn = keyColumnOf(table);
}

std::unique_ptr<GPKG_TABLE> openInput(const DataName& name, GpkgKind kind) {
  const std::string found = findInputFile(name.file());
  const std::string file = found.empty() ? name.file() : found;
  const std::shared_ptr<GPKG_DATABASE_TYPE> database = gpkgDatabase(file);
  attempt(
      joined("ERROR 0642 - opening geopackage database: ", file, " - "),
      [&] { database->beginReading(); }, strHasNonAscii(file) ? pathHint : "");
  std::unique_ptr<GPKG_TABLE> table;
  attempt(joined("ERROR 0636 - selecting ", name.layer, " from gpkg_contents in ", file, ": "),
          [&] {
            table = findTable(database, name.layer, kind);
            if (!table->isRaster) findColumns(*table);
          });
  if (kind != GpkgKind::any) noteInput(table->reference());
  return table;
}

// ---- Outputs

void createFolder(const std::string& file) {
  const std::string folder = pathFolder(file);
  std::string reason;
  if (folder.empty() || pathCreateFolder(folder, true, reason)) return;
  throw GpkgError(
      joined("ERROR 0005 - Could not make the folder below while making a copy of the input files."
             "\n             Check permissions and/or sufficient disk space.\n\"",
             file, "\"\n", reason));
}

// Tables that describe the others: a layer of that name would destroy the file.
bool isReserved(std::string_view table) {
  return std::ranges::any_of(std::initializer_list<std::string_view>{"gpkg_", "rtree_", "sqlite_"},
                             [&](std::string_view prefix) {
                               return strEqualNoCase(table.substr(0, prefix.size()), prefix);
                             });
}

// Why nothing of that name is replaced: it isn't of the output's kind, or the file doesn't list it
// as a layer.
std::string whyTableStays(const GPKG_TABLE& output, const std::string& name) {
  const std::string type = output.connection().queryText(
      "SELECT ifnull((SELECT data_type FROM gpkg_contents WHERE table_name = m.name COLLATE NOCASE "
      "AND m.type = 'table'), m.type) FROM sqlite_master m WHERE m.name = ? COLLATE NOCASE "
      "AND m.type <> 'trigger'",
      name);
  if (type.empty() || strEqualNoCase(type, output.isRaster ? "2d-gridded-coverage" : "features"))
    return "";
  const bool isLayer = type != "table" && type != "view" && type != "index";
  return isLayer ? "is a layer of another kind" : joined("is somebody else's ", type);
}

KeepRule ruleFor(const GPKG_TABLE& output) {
  return [&output](const std::string& name) { return whyTableStays(output, DataName(name).layer); };
}

bool isRead(const GPKG_DATABASE_TYPE& database, std::string_view table) {
  return std::ranges::any_of(database.tables(), [&](const GPKG_TABLE* other) {
    return other->mode == LayerMode::input && strEqualNoCase(other->name, table);
  });
}

// After an output was removed: an input may be a view of it.
void checkInputs(const GPKG_DATABASE_TYPE& database) {
  for (const GPKG_TABLE* table : database.tables()) {
    if (table->mode != LayerMode::input) continue;
    try {
      SQLITE_STATEMENT(table->connection(), "SELECT 1 FROM " + sqliteName(table->name));
    } catch (const SqliteError&) {
      throw SqliteError(table->name + " is being read and shows its features");
    }
  }
}

std::unique_ptr<GPKG_TABLE> openOutput(const DataName& wanted, GpkgKind kind) {
  const std::string file = wanted.file();
  if (isReserved(wanted.layer))
    throw GpkgError(joined("ERROR 0636 - ", wanted.layer, " can't be the name of a layer: ", file));
  createFolder(file);
  const std::shared_ptr<GPKG_DATABASE_TYPE> database = gpkgDatabase(file);
  attempt(joined("ERROR 0642 - opening geopackage database: ", file, " - "),
          [&] { database->beginWriting(); });
  const SQLITE_DATABASE& connection = database->connection();
  connection.stopQueries();
  attempt(joined("ERROR 0636 - creating custom geopackage functions for spatial indexing: ", file,
                 " - "),
          [&] { sqliteRegisterGpkgFunctions(connection); });
  attempt("ERROR 0636 - creating default geopackage tables: ",
          [&] { gpkgCreateMetadataTables(connection); });
  attempt("ERROR 0636 - creating default geopackage table values: ",
          [&] { gpkgWriteDefaultSrs(connection); });

  auto table = std::make_unique<GPKG_TABLE>(database, wanted.layer, LayerMode::output);
  table->isRaster = kind == GpkgKind::raster;
  return table;
}

}  // namespace

GPKG_TABLE::GPKG_TABLE(std::shared_ptr<GPKG_DATABASE_TYPE> file, std::string tableName,
                       LayerMode access)
    : database(std::move(file)), name(std::move(tableName)), mode(access) {
  database->attach(*this);
}

GPKG_TABLE::~GPKG_TABLE() {
  if (database->detach(*this) && mode == LayerMode::output) database->giveUp();
}

std::string GPKG_TABLE::title() const { return joined(database->fileName(), " | ", name); }

void gpkgCloseTable(GPKG_TABLE& table) {
  GPKG_DATABASE_TYPE& database = *table.database;
  if (outputsAreGivenUp() || !database.detach(table) || table.mode == LayerMode::input) return;
  const bool isLastOutput = std::ranges::none_of(
      database.tables(), [](const GPKG_TABLE* other) { return other->mode == LayerMode::output; });
  if (isLastOutput)
    gpkgStep("ERROR 0636 - committing to geopackage: ", table, [&] { database.finishWriting(); });
}

bool gpkgMayReplaceTable(const GPKG_TABLE& table) {
  return isFreeForOutput(table.reference().text(), ruleFor(table));
}

std::vector<std::string> gpkgColumnNames(const GPKG_TABLE& table) {
  SQLITE_STATEMENT rows(table.connection(),
                        "SELECT name FROM pragma_table_xinfo(?) WHERE hidden <> 1");
  rows.bind(1, table.name);
  std::vector<std::string> names;
  while (rows.step()) names.emplace_back(rows.text(0));
  return names;
}

std::vector<std::string> gpkgReplaceTable(GPKG_TABLE& table) {
  gpkgStep("ERROR 0636 - selecting from gpkg_contents: ", table, [&] {
    table.name = DataName(claimOutputName(table.reference().text(), ruleFor(table))).layer;
  });
  if (isRead(*table.database, table.name))
    throw GpkgError(joined("ERROR 0636 - ", table.name,
                           " is being read and can't be replaced: ", table.database->fileName()));
  return gpkgStep("ERROR 0636 - Deleting Table ", table, [&] {
    std::vector<std::string> columns = gpkgColumnNames(table);
    gpkgRemoveTable(table.connection(), table.name);
    checkInputs(*table.database);
    return columns;
  });
}

std::unique_ptr<GPKG_TABLE> gpkgOpenTable(const DataName& name, std::string_view suffix,
                                          LayerMode mode, GpkgKind kind) {
  const bool isInput = mode == LayerMode::input;
  DataName table = gpkgParseLayerReference(name, isInput ? "" : suffix);
  if (table.format() != ".gpkg")
    throw GpkgError("ERROR - Input is not a gpkg database: " + name.text());
  table.stem = pathNativeSeparators(table.stem);
  table.layer = strLatin1ToUtf8(table.layer);
  return isInput ? openInput(table, kind) : openOutput(table, kind);
}

}  // namespace vortan
