#include "common/gpkg/database.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/retry.h"
#include "common/gpkg/functions.h"
#include "common/gpkg/metadata.h"
#include "common/gpkg/reference.h"
#include "common/messages/messages.h"
#include "common/text/bytes.h"
#include "common/text/conversion.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/file.h"

namespace vortan {
namespace {

namespace fs = std::filesystem;
using Access = SQLITE_DATABASE::Access;

std::vector<std::weak_ptr<GPKG_DATABASE_TYPE>> openDatabases;

// A step that is tried again as long as another program holds the file.
template <typename Step>
class SQLITEOPENWITHRETRY : public RETRYBASE {
 public:
  SQLITEOPENWITHRETRY(std::string_view name, Step step)
      : RETRYBASE(name, "Make sure that the file is not locked in another program"),
        step_(std::move(step)) {}

  void run() {
    if (runWithRetry() != done) throw error_;
  }

 private:
  Result attempt() override {
    try {
      step_();
      return done;
    } catch (const SqliteError& error) {
      error_ = error;
      return error.isBusy ? failed : givenUp;
    }
  }

  Step step_;
  SqliteError error_;
};

constexpr int applicationId = 0x47504B47, userVersion = 10200;  // "GPKG", 1.2

bool isGeoPackage(std::int64_t id) {
  return id == applicationId || id == 0x47503130 || id == 0x47503131;  // "GP10", "GP11"
}

void checkHeader(const SQLITE_DATABASE& connection) {
  const auto id = static_cast<std::uint32_t>(connection.queryInteger("PRAGMA application_id"));
  if (isGeoPackage(id)) return;
  std::string letters(4, ' ');
  toBytes(letters.data(), id, ByteOrder::big);
  for (char& letter : letters)
    if (!std::isprint(static_cast<unsigned char>(letter))) letter = '.';
  msgWrite(1, "CHECK 0636 - GPKG header information is not correct: " + letters);
}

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
  std::shared_ptr<GPKG_DATABASE_TYPE> database;
  if (!succeeds(
          joined("ERROR 0642 - opening geopackage database: ", file, " - "),
          [&] { database = gpkgOpenDatabase(file, Access::read); },
          strHasNonAscii(file) ? pathHint : std::string_view{}))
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

// Two outputs of one run don't replace each other.
std::string claimTableName(const std::string& file, const std::string& table) {
  const std::string folder = file + pathSeparator;
  const std::string wanted = folder + pathNativeSeparators(table);
  const std::string claimed = claimOutputName(wanted);
  return claimed == wanted ? table : claimed.substr(folder.size());
}

// Gives the file what every GeoPackage has. Files of other versions keep theirs.
void createDefaultTables(const SQLITE_DATABASE& connection) {
  if (!isGeoPackage(connection.queryInteger("PRAGMA application_id"))) {
    connection.execute(joined("PRAGMA application_id = ", std::to_string(applicationId)));
    connection.execute(joined("PRAGMA user_version = ", std::to_string(userVersion)));
  }
  gpkgCreateMetadataTables(connection);
}

std::unique_ptr<GPKG_TABLE> openOutput(const LayerReference& reference, GPKG_KIND kind) {
  const std::string& file = reference.file;
  if (isReserved(reference.layer))
    return fail(joined("ERROR 0636 - ", reference.layer, " can't be the name of a layer: ", file));
  if (!createFolder(file)) return nullptr;
  std::shared_ptr<GPKG_DATABASE_TYPE> database;
  if (!succeeds(joined("ERROR 0642 - opening geopackage database: ", file, " - "), [&] {
        database = gpkgOpenDatabase(file, Access::update);
        database->begin();
      }))
    return nullptr;
  const std::string name = claimTableName(file, reference.layer);
  if (database->isRead(name))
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
               [&] { createDefaultTables(connection); }) &&
      succeeds("ERROR 0636 - creating default geopackage table values: ",
               [&] { gpkgWriteDefaultSrs(connection); });
  return isReady ? std::move(table) : nullptr;
}

}  // namespace

void gpkgReport(std::string_view text, const SqliteError& error, std::string_view line2) {
  if (!error.sql.empty()) printLine(error.sql);
  msgWrite(1, joined(text, error.text), line2);
}

GPKG_DATABASE_TYPE::GPKG_DATABASE_TYPE(std::string fileName, Access access)
    : fileName_(std::move(fileName)) {
  open(access);
}

void GPKG_DATABASE_TYPE::begin() {
  if (connection_.inTransaction()) return;
  connection_.begin();
  // Nobody else can write to the file now. As long as it is empty it belongs to this run alone.
  std::error_code error;
  isNew_ = fs::file_size(fileName_, error) == 0;
  if (!isNew_) return;
  removeWhenInterrupted(fileName_);
  removeWhenInterrupted(fileName_ + "-journal");
}

void GPKG_DATABASE_TYPE::keep() {
  keepWhenInterrupted(fileName_);
  keepWhenInterrupted(fileName_ + "-journal");
}

void GPKG_DATABASE_TYPE::open(Access access) {
  const auto connect = [&] { connection_ = SQLITE_DATABASE(fileName_, access); };
  if (access == Access::update) return connect();
  SQLITEOPENWITHRETRY("Open SQLITE Database", connect).run();
  checkHeader(connection_);
}

GPKG_DATABASE_TYPE::~GPKG_DATABASE_TYPE() {
  try {
    // Others must be able to read the file without leave to write beside it. When a program has it
    // open, that program sees to it.
    if (wasChanged_) connection_.execute("PRAGMA journal_mode = DELETE");
  } catch (const SqliteError&) {
  }
  connection_ = {};
  keep();
  std::error_code error;
  if (isNew_ && fs::file_size(fileName_, error) == 0) fs::remove(fileName_, error);
}

bool GPKG_DATABASE_TYPE::isRead(std::string_view table) const {
  return std::ranges::any_of(tables_, [&](const GPKG_TABLE* other) {
    return other->mode == GisMode::input && strEqualNoCase(other->name, table);
  });
}

void GPKG_DATABASE_TYPE::checkInputs() const {
  for (const GPKG_TABLE* table : tables_) {
    if (table->mode != GisMode::input) continue;
    try {
      SQLITE_STATEMENT(connection_, "SELECT 1 FROM " + sqliteName(table->name));
    } catch (const SqliteError&) {
      throw SqliteError{false, table->name + " is being read and shows its features", {}};
    }
  }
}

void GPKG_DATABASE_TYPE::commit() {
  SQLITEOPENWITHRETRY("Write SQLITE Database", [&] { connection_.commit(); }).run();
  keep();
  wasChanged_ = true;
}

std::shared_ptr<GPKG_DATABASE_TYPE> gpkgOpenDatabase(const std::string& fileName, Access access) {
  std::erase_if(openDatabases, [](const auto& database) { return database.expired(); });
  for (const auto& entry : openDatabases) {
    const std::shared_ptr<GPKG_DATABASE_TYPE> database = entry.lock();
    std::error_code error;
    if (!fs::equivalent(database->fileName(), fileName, error)) continue;
    if (access == Access::update && !database->connection().isWritable()) {
      // The readers go on with the new connection.
      database->connection().stopQueries();
      database->open(access);
    }
    return database;
  }
  auto database = std::make_shared<GPKG_DATABASE_TYPE>(fileName, access);
  openDatabases.push_back(database);
  return database;
}

GPKG_TABLE::GPKG_TABLE(std::shared_ptr<GPKG_DATABASE_TYPE> file, std::string tableName,
                       GisMode access)
    : database(std::move(file)), name(std::move(tableName)), mode(access) {
  database->tables_.push_back(this);
}

GPKG_TABLE::~GPKG_TABLE() {
  if (std::erase(database->tables_, this) == 0 || mode == GisMode::input) return;
  try {
    connection().rollBack();
  } catch (const SqliteError&) {
  }
}

std::string GPKG_TABLE::title() const { return joined(database->fileName(), " | ", name); }

void gpkgCommit(const GPKG_TABLE& table) {
  table.database->commit();
  table.database->begin();
}

void gpkgCloseTable(GPKG_TABLE& table) {
  std::vector<const GPKG_TABLE*>& tables = table.database->tables_;
  std::erase(tables, &table);
  const bool isLastOutput = std::ranges::none_of(
      tables, [](const GPKG_TABLE* other) { return other->mode == GisMode::output; });
  if (table.mode == GisMode::output && isLastOutput) table.database->commit();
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
