#include "common/gpkg/table.h"

#include <algorithm>
#include <set>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/gpkg/functions.h"
#include "common/gpkg/metadata.h"
#include "common/gpkg/reference.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

constexpr std::string_view pathHint =
    "If there are special characters in the file path, please ensure you are using UTF-8 encoding "
    "for the control file.";
constexpr std::string_view tableHint =
    "If the table name contains special characters, please ensure you are using UTF-8 encoding for "
    "the control file.";

// False after a message that ends with the library's reason.
template <typename Step>
bool succeeds(std::string_view message, Step step, std::string_view hint = {}) {
  try {
    step();
    return true;
  } catch (const SqliteError& error) {
    gpkgReport(message, error, hint);
    return false;
  }
}

std::unique_ptr<GPKG_TABLE> fail(std::string_view text, std::string_view line2 = {},
                                 std::string_view line3 = {}) {
  msgWrite(1, text, line2, line3);
  return nullptr;
}

// ---- Inputs

std::unique_ptr<GPKG_TABLE> findTable(const std::shared_ptr<GPKG_DATABASE_TYPE>& database,
                                      std::string_view layer, GPKG_KIND kind) {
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
    return fail(joined("ERROR 0642 - ", layer, " is not in database ", file),
                joined("Its layers: ", layers.empty() ? "none" : layers),
                strHasNonAscii(layer) ? tableHint : std::string_view{});
  }
  auto table =
      std::make_unique<GPKG_TABLE>(database, std::string(contents.text(0)), GisMode::input);
  const std::string type(contents.text(1));
  const bool isCoverage = strEqualNoCase(type, "2d-gridded-coverage");
  if (kind == GPKG_KIND::raster && !isCoverage)
    return fail(joined("ERROR 0636 - ", table->name,
                       " is not a 2d-gridded_coverage (raster) layer: ", file));
  if (kind == GPKG_KIND::features && !strEqualNoCase(type, "features"))
    return fail(joined("ERROR 0636 - ", table->name, " is not a features (vector) layer: ", file));
  table->isRaster = isCoverage || strEqualNoCase(type, "tiles") || strEqualNoCase(type, "tile");
  return table;
}

// A view has no key, but a whole number that comes first stands for one.
std::string keyColumnOf(const GPKG_TABLE& table) {
  const std::string key = table.connection().queryText(
      table.isView ? "SELECT name FROM pragma_table_info(?) WHERE cid = 0 AND type LIKE 'INT%'"
                   : "SELECT name FROM pragma_table_info(?) WHERE pk = 1 AND type = 'INTEGER' "
                     "COLLATE NOCASE",
      table.name);
  return key.empty() && !table.isView ? "rowid" : key;
}

std::unique_ptr<GPKG_TABLE> findColumns(std::unique_ptr<GPKG_TABLE> table) {
  const SQLITE_DATABASE& connection = table->connection();
  table->geometryColumn = connection.queryText(
      "SELECT column_name FROM gpkg_geometry_columns WHERE table_name = ? COLLATE NOCASE",
      table->name);
  if (table->geometryColumn.empty())
    return fail(joined("ERROR 0642 - ", table->name, " is not in database [2] ",
                       table->database->fileName()));
  if (connection.queryInteger("SELECT COUNT(*) FROM pragma_table_info(?) WHERE name = ? "
                              "COLLATE NOCASE",
                              table->name, table->geometryColumn) == 0)
    return fail("ERROR 0636 - finding geometry column in " + table->title());
  table->isView = connection.queryInteger(
      "SELECT COUNT(*) FROM sqlite_master WHERE type = 'view' AND name = ? COLLATE NOCASE",
      table->name);
  table->keyColumn = keyColumnOf(*table);
  return table;
}

std::unique_ptr<GPKG_TABLE> openInput(const LayerReference& reference, GPKG_KIND kind) {
  const std::string found = findInputFile(reference.file);
  const std::string& file = found.empty() ? reference.file : found;
  const std::shared_ptr<GPKG_DATABASE_TYPE> database = gpkgDatabase(file);
  if (!succeeds(
          joined("ERROR 0642 - opening geopackage database: ", file, " - "),
          [&] { database->beginReading(); }, strHasNonAscii(file) ? pathHint : std::string_view{}))
    return nullptr;
  std::unique_ptr<GPKG_TABLE> table;
  succeeds(
      joined("ERROR 0636 - selecting ", reference.layer, " from gpkg_contents in ", file, ": "),
      [&] {
        table = findTable(database, reference.layer, kind);
        if (table && !table->isRaster) table = findColumns(std::move(table));
      });
  return table;
}

// ---- Outputs

bool createFolder(const std::string& file) {
  const std::string folder = pathFolder(file);
  std::string reason;
  if (folder.empty() || pathCreateFolder(folder, true, reason)) return true;
  printLine("ERROR 0005 - Could not make the folder below while making a copy of the input files.");
  printLine("             Check permissions and/or sufficient disk space.");
  printLine("\"", file, "\"");
  printLine(reason);
  return false;
}

// Tables that describe the others: a layer of that name would destroy the file.
bool isReserved(std::string_view table) {
  return std::ranges::any_of(std::initializer_list<std::string_view>{"gpkg_", "rtree_", "sqlite_"},
                             [&](std::string_view prefix) {
                               return strEqualNoCase(table.substr(0, prefix.size()), prefix);
                             });
}

// Two outputs of one run don't replace each other. Letter case makes no second table.
std::string claimTableName(const std::string& file, const std::string& table) {
  static std::set<std::string> claimed;
  const std::string folder = pathCanonical(file) + " >> ";
  std::string free = table;
  for (int number = 2; !claimed.insert(folder + strLower(free)).second; ++number)
    free = joined(table, "_", std::to_string(number));
  if (free != table)
    msgWrite(1, joined("WARNING - This run has already written \"", file, " >> ", table, "\"."),
             joined("          Writing \"", file, " >> ", free, "\" in its place."));
  return free;
}

bool isRead(const GPKG_DATABASE_TYPE& database, std::string_view table) {
  return std::ranges::any_of(database.tables(), [&](const GPKG_TABLE* other) {
    return other->mode == GisMode::input && strEqualNoCase(other->name, table);
  });
}

std::unique_ptr<GPKG_TABLE> openOutput(const LayerReference& reference, GPKG_KIND kind) {
  const std::string& file = reference.file;
  if (isReserved(reference.layer))
    return fail(joined("ERROR 0636 - ", reference.layer, " can't be the name of a layer: ", file));
  if (!createFolder(file)) return nullptr;
  const std::shared_ptr<GPKG_DATABASE_TYPE> database = gpkgDatabase(file);
  if (!succeeds(joined("ERROR 0642 - opening geopackage database: ", file, " - "),
                [&] { database->beginWriting(); }))
    return nullptr;
  const std::string name = claimTableName(file, reference.layer);
  if (isRead(*database, name))
    return fail(joined("ERROR 0636 - ", name, " is being read and can't be replaced: ", file));
  auto table = std::make_unique<GPKG_TABLE>(database, name, GisMode::output);
  table->isRaster = kind == GPKG_KIND::raster;

  const SQLITE_DATABASE& connection = database->connection();
  const bool isReady =
      succeeds(joined("ERROR 0636 - creating custom geopackage functions for spatial indexing: ",
                      file, " - "),
               [&] {
                 connection.stopQueries();
                 sqliteRegisterGpkgFunctions(connection);
               }) &&
      succeeds("ERROR 0636 - creating default geopackage tables: ",
               [&] { gpkgCreateMetadataTables(connection); }) &&
      succeeds("ERROR 0636 - creating default geopackage table values: ",
               [&] { gpkgWriteDefaultSrs(connection); });
  return isReady ? std::move(table) : nullptr;
}

}  // namespace

void gpkgReport(std::string_view text, const SqliteError& error, std::string_view line2) {
  if (!error.sql.empty()) printLine(error.sql);
  msgWrite(1, joined(text, error.text), line2);
}

GPKG_TABLE::GPKG_TABLE(std::shared_ptr<GPKG_DATABASE_TYPE> file, std::string tableName,
                       GisMode access)
    : database(std::move(file)), name(std::move(tableName)), mode(access) {
  database->attach(*this);
}

GPKG_TABLE::~GPKG_TABLE() {
  if (database->detach(*this) && mode == GisMode::output) database->giveUp();
}

std::string GPKG_TABLE::title() const { return joined(database->fileName(), " | ", name); }

void gpkgCloseTable(GPKG_TABLE& table) {
  GPKG_DATABASE_TYPE& database = *table.database;
  if (outputsAreGivenUp() || !database.detach(table) || table.mode == GisMode::input) return;
  const bool isLastOutput = std::ranges::none_of(
      database.tables(), [](const GPKG_TABLE* other) { return other->mode == GisMode::output; });
  if (isLastOutput) database.finishWriting();
}

void gpkgCheckInputs(const GPKG_DATABASE_TYPE& database) {
  for (const GPKG_TABLE* table : database.tables()) {
    if (table->mode != GisMode::input) continue;
    try {
      SQLITE_STATEMENT(table->connection(), "SELECT 1 FROM " + sqliteName(table->name));
    } catch (const SqliteError&) {
      throw SqliteError{false, table->name + " is being read and shows its features", {}};
    }
  }
}

std::unique_ptr<GPKG_TABLE> gpkgOpenTable(std::string_view reference, std::string_view suffix,
                                          GisMode mode, GPKG_KIND kind) {
  LayerReference parts;
  const bool isInput = mode == GisMode::input;
  switch (gpkgParseLayerReference(reference, parts, isInput ? std::string_view{} : suffix)) {
    case GPKG_NAME::other:
      printLine("Input is not a gpkg database: ", strTrim(reference));
      return nullptr;
    case GPKG_NAME::erroneous:
      return nullptr;
    case GPKG_NAME::reference:
      break;
  }
  parts.file = pathNativeSeparators(parts.file);
  parts.layer = strLatin1ToUtf8(parts.layer);
  return isInput ? openInput(parts, kind) : openOutput(parts, kind);
}

}  // namespace vortan
