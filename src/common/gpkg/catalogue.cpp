#include "common/gpkg/catalogue.h"

#include "common/text/clock.h"
#include "common/text/text.h"

namespace vortan {
namespace {

std::unique_ptr<GPKG_TABLE> open(const DataName& name) {
  return gpkgOpenTable(name, {}, LayerMode::input, GpkgKind::any);
}

std::unique_ptr<GPKG_TABLE> openIfThere(const DataName& name) {
  try {
    return open(name);
  } catch (const GpkgError&) {
    return nullptr;
  }
}

bool isLayer(std::string_view table) {
  return !strEqualNoCase(table.substr(0, 5), "gpkg_") &&
         !strEqualNoCase(table.substr(0, 6), "rtree_");
}

}  // namespace

std::vector<std::string> gpkgListLayers(const std::string& database) {
  try {
    const auto file = gpkgDatabase(database);
    file->beginReading();
    std::vector<std::string> names = file->connection().tableNames();
    std::erase_if(names, [](const std::string& name) { return !isLayer(name); });
    return names;
  } catch (const SqliteError&) {
    return {};
  }
}

std::map<std::string, std::vector<std::string>> gpkgTextsInColumn(const std::string& database,
                                                                  std::string_view column,
                                                                  std::string_view other) {
  std::map<std::string, std::vector<std::string>> texts;
  try {
    const SQLITE_DATABASE file(database, SQLITE_DATABASE::Access::read);
    SQLITE_STATEMENT tables(file,
                            "SELECT name FROM sqlite_master m WHERE type = 'table' AND (SELECT "
                            "count(*) FROM pragma_table_info(m.name) WHERE name COLLATE NOCASE IN "
                            "(?, ?)) = 2");
    tables.bindAll(column, other);
    while (tables.step()) {
      const std::string table(tables.text(0));
      SQLITE_STATEMENT rows(
          file, joined("SELECT DISTINCT ", sqliteName(column), " FROM ", sqliteName(table)));
      while (rows.step()) texts[table].emplace_back(rows.text(0));
    }
  } catch (const SqliteError&) {  // texts of a file that can't be read are as good as none
  }
  return texts;
}

bool gpkgTableExists(const std::string& database, std::string_view table) {
  try {
    const auto file = gpkgDatabase(database);
    file->beginReading();
    return file->connection().tableExists(table);
  } catch (const SqliteError&) {
    return false;
  }
}

GPKG_SRS gpkgReadProjection(const GPKG_TABLE& table) {
  return gpkgStep("ERROR 0643 - extracting projection from ", table, [&] {
    // The contents may leave it to the table that describes the layer.
    const std::string_view details =
        table.isRaster ? "gpkg_tile_matrix_set" : "gpkg_geometry_columns";
    SQLITE_STATEMENT rows(
        table.connection(),
        joined("SELECT s.srs_name, s.srs_id, s.organization, s.organization_coordsys_id, "
               "s.definition, s.* FROM gpkg_contents c JOIN gpkg_spatial_ref_sys s ON s.srs_id = "
               "ifnull(c.srs_id, (SELECT srs_id FROM ",
               details, " WHERE table_name = ?1 COLLATE NOCASE)) WHERE c.table_name = ?1"));
    rows.bind(1, table.name);
    GPKG_SRS srs;
    if (!rows.step()) return srs;
    srs = {std::string(rows.text(0)), static_cast<int>(rows.integer(1)), std::string(rows.text(2)),
           static_cast<int>(rows.integer(3)), std::string(rows.text(4))};
    // Not every file has the columns of these.
    for (int column = 5; column < rows.columnCount(); ++column) {
      const std::string name = rows.columnName(column);
      if (name == "description") srs.description = rows.text(column);
      if (name == "definition_12_063" && !rows.text(column).empty())
        srs.definition_12_063 = rows.text(column);
    }
    return srs;
  });
}

GPKG_SRS gpkgReadProjection(const DataName& name) { return gpkgReadProjection(*open(name)); }

GpkgKind gpkgTableDataType(const DataName& name) {
  const auto table = openIfThere(name);
  return !table ? GpkgKind::any : table->isRaster ? GpkgKind::raster : GpkgKind::features;
}

std::optional<Box> gpkgReadExtent(const DataName& name) {
  const auto table = openIfThere(name);
  if (!table) return std::nullopt;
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
