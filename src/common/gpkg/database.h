// Open GeoPackage files. Each is opened once, whatever name leads to it, and shared by all tables
// that are in use.
//
// What is written is one transaction, which ends when the last output is closed. A run that fails
// or is cut off before leaves the file as it was, with every other layer in it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"
#include "common/sqlite/database.h"

namespace vortan {

struct GPKG_TABLE;

class GPKG_DATABASE_TYPE {
 public:
  // Throws SqliteError when the file can't be opened. One that is only read is waited for while
  // another program holds it.
  GPKG_DATABASE_TYPE(std::string fileName, SQLITE_DATABASE::Access access);
  ~GPKG_DATABASE_TYPE();
  GPKG_DATABASE_TYPE(const GPKG_DATABASE_TYPE&) = delete;
  GPKG_DATABASE_TYPE& operator=(const GPKG_DATABASE_TYPE&) = delete;

  const std::string& fileName() const { return fileName_; }
  const SQLITE_DATABASE& connection() const { return connection_; }
  bool isRead(std::string_view table) const;  // by an input that is open
  // After a table was removed: throws SqliteError when an input is a view of it.
  void checkInputs() const;
  void begin();  // nothing happens inside a transaction
  // Keeps what was written so far; waits while another program reads the file.
  void commit();

 private:
  friend struct GPKG_TABLE;
  friend void gpkgCloseTable(GPKG_TABLE&);
  friend std::shared_ptr<GPKG_DATABASE_TYPE> gpkgOpenDatabase(const std::string&,
                                                              SQLITE_DATABASE::Access);
  void open(SQLITE_DATABASE::Access access);
  void keep();  // a new file, which until its first commit vanishes when the run is interrupted

  std::string fileName_;
  bool isNew_ = false;
  bool wasChanged_ = false;
  SQLITE_DATABASE connection_;
  std::vector<const GPKG_TABLE*> tables_;
};

// The open file of that name, else a new connection to it.
std::shared_ptr<GPKG_DATABASE_TYPE> gpkgOpenDatabase(const std::string& fileName,
                                                     SQLITE_DATABASE::Access access);

enum class GPKG_KIND { any, features, raster };

// One table in use.
struct GPKG_TABLE {
  std::shared_ptr<GPKG_DATABASE_TYPE> database;
  std::string name;  // of an input as the file spells it
  GisMode mode;
  bool isRaster = false;
  bool isView = false;
  std::string keyColumn = "fid";
  std::string geometryColumn = "geom";  // of features
  int srsId = -1;

  GPKG_TABLE(std::shared_ptr<GPKG_DATABASE_TYPE> file, std::string tableName, GisMode access);
  ~GPKG_TABLE();  // without gpkgCloseTable(), an output is given up
  GPKG_TABLE(const GPKG_TABLE&) = delete;
  GPKG_TABLE& operator=(const GPKG_TABLE&) = delete;

  const SQLITE_DATABASE& connection() const { return database->connection(); }
  std::string title() const;  // "file | table", for messages
};

// The two ways to keep what was written to the file, with all its tables: a table is closed when it
// is complete, and the last output to be closed ends the transaction.
void gpkgCommit(const GPKG_TABLE& table);
void gpkgCloseTable(GPKG_TABLE& table);

// Opens a table by its reference. An output gets its name with the suffix; the table itself is the
// caller's to create. Null after a message.
std::unique_ptr<GPKG_TABLE> gpkgOpenTable(std::string_view reference, std::string_view suffix,
                                          GisMode mode, GPKG_KIND kind);

// Shows the statement that failed and writes the message, which ends with the library's reason.
void gpkgReport(std::string_view text, const SqliteError& error, std::string_view line2 = {});

}  // namespace vortan
