#include "common/gpkg/spatial_index.h"

#include <algorithm>

#include "common/gpkg/metadata.h"
#include "common/text/text.h"

namespace vortan {
namespace {

struct Trigger {
  std::string_view name;
  std::string_view body;
};

// {T} is the table, {I} its index, {C} the geometry column, {K} the key. The names, also those of
// the last two, are the ones that other programs look for.
constexpr Trigger triggers[] = {
    {"{I}_insert",
     "AFTER INSERT ON '{T}' WHEN (new.{C} NOT NULL AND NOT ST_IsEmpty(NEW.{C})) "
     "BEGIN INSERT OR REPLACE INTO '{I}' VALUES (NEW.{K},ST_MinX(NEW.{C}), ST_MaxX(NEW.{C}),"
     "ST_MinY(NEW.{C}), ST_MaxY(NEW.{C}) ); END;"},
    {"{I}_update1",
     "AFTER UPDATE OF {C} ON '{T}' WHEN OLD.{K} = NEW.{K} AND "
     "(NEW.{C} NOTNULL AND NOT ST_IsEmpty(NEW.{C})) "
     "BEGIN INSERT OR REPLACE INTO '{I}' VALUES (NEW.{K},ST_MinX(NEW.{C}), ST_MaxX(NEW.{C}),"
     "ST_MinY(NEW.{C}), ST_MaxY(NEW.{C})); END;"},
    {"{I}_update2",
     "AFTER UPDATE OF {C} ON '{T}' WHEN OLD.{K} = NEW.{K} AND "
     "(NEW.{C} ISNULL OR ST_IsEmpty(NEW.{C})) BEGIN DELETE FROM '{I}' WHERE id = OLD.{K}; END;"},
    {"{I}_update3",
     "AFTER UPDATE ON '{T}' WHEN OLD.{K} != NEW.{K} AND "
     "(NEW.{C} NOTNULL AND NOT ST_IsEmpty(NEW.{C})) "
     "BEGIN DELETE FROM '{I}' WHERE id = OLD.{K}; INSERT OR REPLACE INTO '{I}' VALUES (NEW.{K},"
     "ST_MinX(NEW.{C}), ST_MaxX(NEW.{C}),ST_MinY(NEW.{C}), ST_MaxY(NEW.{C})); END;"},
    {"{I}_update4",
     "AFTER UPDATE ON '{T}' WHEN OLD.{K} != NEW.{K} AND (NEW.{C} ISNULL OR ST_IsEmpty(NEW.{C})) "
     "BEGIN DELETE FROM '{I}' WHERE id IN (OLD.{K}, NEW.{K}); END;"},
    {"{I}_delete",
     "AFTER DELETE ON '{T}' WHEN old.{C} NOT NULL BEGIN DELETE FROM '{I}' WHERE id = OLD.{K}; "
     "END;"},
    {"trigger_insert_feature_count_{T}",
     "AFTER INSERT ON '{T}' BEGIN UPDATE gpkg_ogr_contents SET feature_count = feature_count + 1 "
     "WHERE table_name = '{T}'; END;"},
    {"trigger_delete_feature_count_{T}",
     "AFTER DELETE ON '{T}' BEGIN UPDATE gpkg_ogr_contents SET feature_count = feature_count - 1 "
     "WHERE table_name = '{T}'; END;"}};

std::string indexName(const GPKG_TABLE& table) {
  return joined("rtree_", table.name, "_", table.geometryColumn);
}

// For use between single quotes.
std::string escaped(std::string_view name) {
  const std::string text = sqliteText(name);
  return text.substr(1, text.size() - 2);
}

std::string columnName(const std::string& name) {
  const bool isPlain = std::ranges::all_of(name, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
  });
  return isPlain && !(name[0] >= '0' && name[0] <= '9') ? name : sqliteName(name);
}

std::string filledIn(std::string_view pattern, const GPKG_TABLE& table) {
  std::string text;
  for (std::size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] != '{') {
      text += pattern[i];
      continue;
    }
    switch (pattern[i + 1]) {
      case 'T':
        text += escaped(table.name);
        break;
      case 'I':
        text += escaped(indexName(table));
        break;
      case 'C':
        text += columnName(table.geometryColumn);
        break;
      case 'K':
        text += columnName(table.keyColumn);
        break;
    }
    i += 2;
  }
  return text;
}

}  // namespace

void gpkgWriteSpatialIndex(const GPKG_TABLE& table, RTreeBuilder& boxes) {
  boxes.write(table.connection(), indexName(table));
  gpkgRegisterRTreeExtension(table);
}

void gpkgCreateFilledSpatialIndex(const GPKG_TABLE& table) {
  RTreeBuilder boxes;
  SQLITE_STATEMENT rows(table.connection(), joined("SELECT ", sqliteName(table.keyColumn), ", ",
                                                   sqliteName(table.geometryColumn), " FROM ",
                                                   sqliteName(table.name), " ORDER BY 1"));
  for (Box box; rows.step(); box = {})
    if (gpkgBlobBox(rows.blob(1), box)) boxes.add(rows.integer(0), box);
  gpkgDropSpatialIndex(table);
  gpkgWriteSpatialIndex(table, boxes);
  gpkgCreateSpatialIndexTriggers(table, true);
}

void gpkgCreateSpatialIndexTriggers(const GPKG_TABLE& table, bool hasIndex) {
  for (const Trigger& trigger : triggers)
    if (hasIndex || !trigger.name.starts_with("{I}"))
      table.connection().execute(filledIn(
          joined("CREATE TRIGGER IF NOT EXISTS '", trigger.name, "' ", trigger.body), table));
}

void gpkgDropSpatialIndex(const GPKG_TABLE& table) {
  const SQLITE_DATABASE& connection = table.connection();
  connection.stopQueries();
  for (const Trigger& trigger : triggers)
    connection.execute(filledIn(joined("DROP TRIGGER IF EXISTS '", trigger.name, "'"), table));
  connection.execute(filledIn("DROP TABLE IF EXISTS '{I}'", table));
  connection.execute(
      "DELETE FROM gpkg_extensions WHERE table_name = ? AND extension_name = 'gpkg_rtree_index'",
      table.name);
}

}  // namespace vortan
