#include "common/gpkg/catalogue.h"

#include "common/text/text.h"

namespace vortan {
namespace {

std::unique_ptr<GPKG_TABLE> open(const DataName& name) {
  return gpkgOpenTable(name, {}, LayerMode::input, GPKG_KIND::any);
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

GPKG_SRS gpkgReadProjection(const GPKG_TABLE& table) {
  return gpkgStep("ERROR 0643 - extracting projection from ", table, [&] {
    SQLITE_STATEMENT rows(table.connection(),
                          "SELECT s.srs_name, s.srs_id, s.organization, s.organization_coordsys_id,"
                          " s.definition, s.* FROM gpkg_contents c "
                          "JOIN gpkg_spatial_ref_sys s USING (srs_id) WHERE c.table_name = ?");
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

GPKG_KIND gpkgTableDataType(const DataName& name) {
  try {
    return open(name)->isRaster ? GPKG_KIND::raster : GPKG_KIND::features;
  } catch (const GpkgError&) {
    return GPKG_KIND::any;
  }
}

}  // namespace vortan
