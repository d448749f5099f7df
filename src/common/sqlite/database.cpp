#include "common/sqlite/database.h"

#include <sqlite3.h>

#include <filesystem>
#include <system_error>
#include <utility>

#include "common/files/run.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

// Milliseconds: most programs hold a file for a moment only.
constexpr int patience = 5000, shortPatience = 1000;

[[noreturn]] void fail(sqlite3* connection, std::string_view sql = {}) {
  const int code = sqlite3_errcode(connection) & 0xff;
  std::string text = sqlite3_errmsg(connection);
  const int systemCode = sqlite3_system_errno(connection);
  if (code == SQLITE_CANTOPEN && systemCode != 0)
    text += ": " + std::generic_category().message(systemCode);
  throw SqliteError(text, code == SQLITE_BUSY || code == SQLITE_LOCKED, sql);
}

std::string quoted(std::string_view text, char quote) {
  std::string result(1, quote);
  for (const char character : text) {
    result += character;
    if (character == quote) result += quote;
  }
  return result += quote;
}

// A file name as the library's address form, in which "?" and "%" have a meaning.
std::string fileAddress(const std::string& fileName, std::string_view parameters) {
  constexpr std::string_view digits = "0123456789ABCDEF";
  // What follows two slashes would be a host.
  std::string address = fileName.starts_with('/') ? "file://" : "file:";
  for (const char character : fileName) {
    if (character == '%' || character == '?' || character == '#') {
      const auto byte = static_cast<unsigned char>(character);
      address += {'%', digits[byte >> 4], digits[byte & 15]};
    } else {
      address += character;
    }
  }
  return address.append(parameters);
}

// Byte 19 of the file says whether it is read through a write-ahead log. It is read through the
// library's own handle: closing another one would drop the library's locks on the file.
bool usesLog(sqlite3* connection) {
  sqlite3_file* file = nullptr;
  unsigned char readVersion = 0;
  return sqlite3_file_control(connection, "main", SQLITE_FCNTL_FILE_POINTER, &file) == SQLITE_OK &&
         file && file->pMethods && file->pMethods->xRead(file, &readVersion, 1, 19) == SQLITE_OK &&
         readVersion == 2;
}

}  // namespace

std::string sqliteName(std::string_view name) { return quoted(name, '"'); }

std::string sqliteText(std::string_view text) { return quoted(text, '\''); }

std::string_view sqliteFindStatementKeyword(std::string_view sql) {
  for (const std::string_view keyword :
       {"drop", "replace", "truncate", "database", "update", "select"})
    if (strContainsNoCase(sql, keyword)) return keyword;
  return {};
}

int sqliteLibraryVersion() { return sqlite3_libversion_number(); }

SqliteSettings& sqliteSettings() {
  static SqliteSettings settings;
  static const RunSettings ofRun(settings);
  return settings;
}

void SQLITE_STATEMENT::Finalise::operator()(sqlite3_stmt* statement) const noexcept {
  sqlite3_finalize(statement);
}

SQLITE_STATEMENT::SQLITE_STATEMENT(const SQLITE_DATABASE& database, std::string_view sql) {
  sqlite3_stmt* statement = nullptr;
  const int result = sqlite3_prepare_v2(database.connection(), sql.data(),
                                        static_cast<int>(sql.size()), &statement, nullptr);
  statement_.reset(statement);
  if (result != SQLITE_OK) fail(database.connection(), sql);
}

void SQLITE_STATEMENT::check(int result) const {
  if (result != SQLITE_OK && result != SQLITE_ROW && result != SQLITE_DONE)
    fail(sqlite3_db_handle(statement_.get()), sqlite3_sql(statement_.get()));
}

void SQLITE_STATEMENT::bindInteger(int parameter, std::int64_t value) {
  check(sqlite3_bind_int64(statement_.get(), parameter, value));
}

void SQLITE_STATEMENT::bind(int parameter, double value) {
  check(sqlite3_bind_double(statement_.get(), parameter, value));
}

void SQLITE_STATEMENT::bind(int parameter, std::string_view text) {
  // Without an address the library would bind NULL, not the empty text.
  check(sqlite3_bind_text64(statement_.get(), parameter, text.data() ? text.data() : "",
                            text.size(), SQLITE_STATIC, SQLITE_UTF8));
}

void SQLITE_STATEMENT::bind(int parameter, Blob blob) {
  check(sqlite3_bind_blob64(statement_.get(), parameter, blob.data(), blob.size(), SQLITE_STATIC));
}

void SQLITE_STATEMENT::bind(int parameter, std::nullptr_t) {
  check(sqlite3_bind_null(statement_.get(), parameter));
}

bool SQLITE_STATEMENT::step() {
  const int result = sqlite3_step(statement_.get());
  check(result);
  return result == SQLITE_ROW;
}

void SQLITE_STATEMENT::reset() { sqlite3_reset(statement_.get()); }

bool SQLITE_STATEMENT::isRunning() const { return sqlite3_stmt_busy(statement_.get()) != 0; }

int SQLITE_STATEMENT::columnCount() const { return sqlite3_column_count(statement_.get()); }

std::string SQLITE_STATEMENT::columnName(int column) const {
  return sqlite3_column_name(statement_.get(), column);
}

SQLITE_STATEMENT::Type SQLITE_STATEMENT::type(int column) const {
  return static_cast<Type>(sqlite3_column_type(statement_.get(), column));
}

SQLITE_STATEMENT::Type SQLITE_STATEMENT::declaredType(int column) const {
  constexpr std::pair<std::string_view, Type> parts[] = {
      {"INT", Type::integer}, {"LONG", Type::integer}, {"REAL", Type::real}, {"DOUBLE", Type::real},
      {"FLOAT", Type::real},  {"TEXT", Type::text},    {"CHAR", Type::text}, {"CLOB", Type::text}};
  const char* declared = sqlite3_column_decltype(statement_.get(), column);
  if (declared)
    for (const auto& [part, type] : parts)
      if (strContainsNoCase(declared, part)) return type;
  return Type::null;
}

std::int64_t SQLITE_STATEMENT::integer(int column) const {
  return sqlite3_column_int64(statement_.get(), column);
}

double SQLITE_STATEMENT::real(int column) const {
  return sqlite3_column_double(statement_.get(), column);
}

std::string_view SQLITE_STATEMENT::text(int column) const {
  const unsigned char* text = sqlite3_column_text(statement_.get(), column);
  if (!text) return {};
  return {reinterpret_cast<const char*>(text),
          static_cast<std::size_t>(sqlite3_column_bytes(statement_.get(), column))};
}

SQLITE_STATEMENT::Blob SQLITE_STATEMENT::blob(int column) const {
  const void* bytes = sqlite3_column_blob(statement_.get(), column);
  if (!bytes) return {};
  return {static_cast<const std::byte*>(bytes),
          static_cast<std::size_t>(sqlite3_column_bytes(statement_.get(), column))};
}

void SQLITE_DATABASE::Close::operator()(sqlite3* connection) const noexcept {
  // This form waits for statements that still exist.
  sqlite3_close_v2(connection);
}

SQLITE_DATABASE::SQLITE_DATABASE(const std::string& fileName, Access access)
    : isWritable_(access == Access::update) {
  if (isWritable_)
    openForUpdate(fileName);
  else
    openForReading(fileName);
  applySettings();
}

void SQLITE_DATABASE::applySettings() const {
  const std::string& statements =
      isWritable_ ? sqliteSettings().extraWritePragmas : sqliteSettings().extraReadPragmas;
  for (int i = 1; i <= strCountFields(statements, ";"); ++i) {
    const std::string statement(strTrim(strField(statements, ";", i)));
    if (statement.empty()) continue;
    try {
      if (strContainsNoCase(statement, "PRAGMA"))
        setPragma(statement);
      else
        execute(statement);
    } catch (const SqliteError&) {
      printLine("Unable to initialise Pragma Commands");
    }
  }
}

void SQLITE_DATABASE::setPragma(std::string_view text) const {
  const std::size_t sign = text.find('=');
  if (sign != std::string_view::npos) {
    std::string_view wanted = strTrim(text.substr(sign + 1));
    if (wanted.ends_with(';')) wanted = strTrim(wanted.substr(0, wanted.size() - 1));
    if (strEqualNoCase(queryText(text.substr(0, sign)), wanted)) return;
  }
  execute(text);
}

void SQLITE_DATABASE::open(const std::string& name, int flags) {
  sqlite3* connection = nullptr;
  const int result =
      sqlite3_open_v2(name.c_str(), &connection, flags | SQLITE_OPEN_NOMUTEX, nullptr);
  connection_.reset(connection);
  if (result != SQLITE_OK) fail(connection);
  sqlite3_busy_timeout(connection, patience);
}

void SQLITE_DATABASE::openForReading(const std::string& fileName) {
  open(fileName, SQLITE_OPEN_READONLY);
  if (usesLog(connection())) {
    // Reading needs log files, too, and only a connection that may write removes them at the end,
    // also those that a run has left when it was killed.
    open(fileName, SQLITE_OPEN_READWRITE);
    try {
      if (!sqlite3_db_readonly(connection(), "main")) return execute("PRAGMA schema_version");
    } catch (const SqliteError& error) {
      if (error.isBusy) throw;
    }
    // Without leave to create them the file can only be read as one that nobody changes.
    std::error_code ignored;
    if (std::filesystem::exists(fileName + "-wal", ignored))
      open(fileName, SQLITE_OPEN_READONLY);
    else
      open(fileAddress(fileName, "?immutable=1"), SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
  }
  try {
    execute("PRAGMA schema_version");
  } catch (const SqliteError&) {
    // A run that was cut off left a journal, which only a writer can clear.
    if ((sqlite3_errcode(connection()) & 0xff) != SQLITE_READONLY) throw;
    open(fileName, SQLITE_OPEN_READWRITE);
    execute("PRAGMA schema_version");
  }
}

void SQLITE_DATABASE::openForUpdate(const std::string& fileName) {
  open(fileName, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
  if (sqlite3_db_readonly(connection(), "main"))
    throw SqliteError("attempt to write a readonly database");
}

std::uintmax_t SQLITE_DATABASE::roomOnDisk() const {
  std::error_code ignored;
  return std::filesystem::space(sqlite3_db_filename(connection(), "main"), ignored).available;
}

// Between a log and none only the file's first bytes change. They are written without a journal: a
// run that is killed just then would leave one, and with it a file that only a writer can read.
void SQLITE_DATABASE::letOthersRead() const {
  bool hasLog = strEqualNoCase(queryText("PRAGMA journal_mode"), "wal");
  if (!hasLog) {
    sqlite3_busy_timeout(connection(), shortPatience);
    execute("PRAGMA journal_mode = MEMORY");
    constexpr std::uintmax_t roomForLog = 1 << 20;  // a file whose log has none can't be read
    try {
      hasLog = roomOnDisk() >= roomForLog &&
               strEqualNoCase(queryText("PRAGMA journal_mode = WAL"), "wal");
    } catch (const SqliteError&) {
    }
    if (!hasLog) execute("PRAGMA journal_mode = DELETE");
    sqlite3_busy_timeout(connection(), patience);
  }
  execute(hasLog ? "PRAGMA cache_spill = ON" : "PRAGMA cache_spill = OFF");
}

void SQLITE_DATABASE::removeLog() const {
  sqlite3_busy_timeout(connection(), 0);
  try {
    execute("PRAGMA journal_mode = MEMORY");
    execute("PRAGMA journal_mode = DELETE");
  } catch (const SqliteError& error) {
    if (!error.isBusy) throw;
  }
  sqlite3_busy_timeout(connection(), patience);
}

void SQLITE_DATABASE::beginAlone() const {
  execute("PRAGMA journal_mode = MEMORY");
  execute("PRAGMA synchronous = OFF");
  begin();
  execute("PRAGMA locking_mode = EXCLUSIVE");
}

void SQLITE_DATABASE::unlock() const {
  execute("PRAGMA locking_mode = NORMAL");
  execute("PRAGMA schema_version");  // the lock goes with the next access
}

bool SQLITE_DATABASE::wasMoved() const {
  int isGone = 0;
  sqlite3_file_control(connection(), "main", SQLITE_FCNTL_HAS_MOVED, &isGone);
  return isGone != 0;
}

bool SQLITE_DATABASE::inTransaction() const { return !sqlite3_get_autocommit(connection()); }

void SQLITE_DATABASE::begin() const {
  if (!inTransaction()) execute("BEGIN IMMEDIATE");
}

void SQLITE_DATABASE::commit() const {
  if (!inTransaction()) return;
  if (wasMoved()) throw SqliteError("the file was removed or replaced while it was written");
  // What waits in a log is copied into the file afterwards: too late to find that it has no room.
  const auto size = static_cast<std::uintmax_t>(queryInteger("PRAGMA page_count") *
                                                queryInteger("PRAGMA page_size"));
  std::error_code ignored;
  const char* const file = sqlite3_db_filename(connection(), "main");
  if (size > std::filesystem::file_size(file, ignored) + roomOnDisk())
    throw SqliteError("the disk has no room for the file");
  execute("COMMIT");
}

void SQLITE_DATABASE::rollBack() const {
  if (inTransaction()) execute("ROLLBACK");
  // After a full disk the library itself has ended the transaction, but restores the file only when
  // it is read again.
  execute("PRAGMA schema_version");
}

void SQLITE_DATABASE::stopQueries() const {
  for (sqlite3_stmt* statement = sqlite3_next_stmt(connection(), nullptr); statement;
       statement = sqlite3_next_stmt(connection(), statement))
    sqlite3_reset(statement);
}

void SQLITE_DATABASE::reportStatements() const {
  int number = 0;
  for (sqlite3_stmt* statement = sqlite3_next_stmt(connection(), nullptr); statement;
       statement = sqlite3_next_stmt(connection(), statement))
    printLine(std::to_string(++number), " ", sqlite3_sql(statement));
}

std::vector<std::string> SQLITE_DATABASE::tableNames() const {
  SQLITE_STATEMENT query(
      *this, "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'");
  std::vector<std::string> names;
  while (query.step()) names.emplace_back(query.text(0));
  return names;
}

bool SQLITE_DATABASE::tableExists(std::string_view name) const {
  return strInList(name, tableNames());
}

}  // namespace vortan
