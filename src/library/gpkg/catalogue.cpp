/*
 * Answers questions about the tables of a GeoPackage and turns failures to open them into plain
 * answers: false, no box or -1. Extent and time come from the table's row in gpkg_contents, once
 * openIfThere has opened the table.
 */
#include "library/gpkg/catalogue.h"

#include "common/gpkg/metadata.h"
#include "library/text/clock.h"

namespace vortan {
namespace {

// Null stands for a GpkgError; other exceptions pass on to the caller.
std::unique_ptr<GPKG_TABLE> openIfThere(const DataName& name) {
  try {
    return gpkgOpenTable(name, {}, LayerMode::input, GPKG_KIND::any);
  } catch (const GpkgError&) {
    return nullptr;
  }
}

}  // namespace

bool gpkgTableExists(const std::string& database, std::string_view table) {
  try {
    const auto file = gpkgDatabase(database);
    file->beginReading();
    return file->connection().tableExists(table);
  } catch (const SqliteError&) {
    return false;
  }
}

std::optional<Box> gpkgReadExtent(const DataName& name) {
  const auto table = openIfThere(name);
  if (!table) return std::nullopt;
  // SQLite reads NULL as 0, so a row without an extent is left out here; it would otherwise look
  // like a box at the origin.
  SQLITE_STATEMENT rows(table->connection(),
                        "SELECT min_x, max_x, min_y, max_y FROM gpkg_contents "
                        "WHERE table_name = ? AND min_x IS NOT NULL");
  rows.bind(1, table->name);
  if (!rows.step()) return std::nullopt;
  return Box{rows.real(0), rows.real(1), rows.real(2), rows.real(3)};
}

std::int64_t gpkgLastChange(const DataName& name) {
  std::int64_t seconds = -1;
  if (const auto table = openIfThere(name))
    UTC2Seconds(table->connection().queryText(
                    "SELECT last_change FROM gpkg_contents WHERE table_name = ?", table->name),
                seconds);
  return seconds;
}

}  // namespace vortan
