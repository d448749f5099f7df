// Open GeoPackage files. Each is opened once, whatever name leads to it, and shared by all tables
// that are in use.
//
// What is written is one transaction, from the first output that is opened to the last one that is
// closed. Until then other programs see an existing file as it was, and of a new one nothing: it
// has a hidden name. A run that fails or is cut off leaves it at that.
#pragma once

#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "common/sqlite/database.h"

namespace vortan {

constexpr std::int64_t gpkgApplicationId = 0x47504B47;  // "GPKG"
// Whether the file's header says that it is a GeoPackage, of any version.
bool gpkgIsMarked(const SQLITE_DATABASE& connection);

// What went wrong, as the whole message for the user. Nobody needs to catch it: it ends the run.
struct GpkgError : std::runtime_error {
  using std::runtime_error::runtime_error;
  // The message ends with the library's reason.
  GpkgError(std::string_view message, const SqliteError& reason, std::string_view hint = {});
};

struct GPKG_TABLE;

// Every failure is thrown as SqliteError.
class GPKG_DATABASE_TYPE {
 public:
  explicit GPKG_DATABASE_TYPE(std::string fileName) { setName(std::move(fileName)); }
  ~GPKG_DATABASE_TYPE() { giveUp(); }
  GPKG_DATABASE_TYPE(const GPKG_DATABASE_TYPE&) = delete;
  GPKG_DATABASE_TYPE& operator=(const GPKG_DATABASE_TYPE&) = delete;

  const std::string& fileName() const { return fileName_; }
  // Whether that is this file, by one of the two: its path is always known, its identity not before
  // it exists.
  bool isAt(std::string_view place, std::string_view identity);
  const SQLITE_DATABASE& connection() const { return connection_; }

  void beginReading();  // waits while another program holds the file
  void beginWriting();
  // Keeps what was written to an existing file so far, and goes on.
  void commit();
  // The two ends of the transaction; the second has nothing to do after the first.
  void finishWriting();
  void giveUp() noexcept;

  void attach(const GPKG_TABLE& table) { tables_.push_back(&table); }
  bool detach(const GPKG_TABLE& table) { return std::erase(tables_, &table) > 0; }
  const std::vector<const GPKG_TABLE*>& tables() const { return tables_; }  // in use

 private:
  void setName(std::string fileName);
  bool create();
  void takeName();
  void keep();

  std::string fileName_, place_, identity_;
  std::string hiddenName_;  // of a new file until it is whole
  SQLITE_DATABASE connection_;
  std::vector<const GPKG_TABLE*> tables_;
};

// The open file of that name, else a new one, which isn't connected yet.
std::shared_ptr<GPKG_DATABASE_TYPE> gpkgDatabase(const std::string& fileName);

}  // namespace vortan
