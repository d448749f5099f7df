#include "grid/gdal/datasets.h"

#include <cpl_string.h>

#include <algorithm>
#include <filesystem>
#include <limits>

#include "common/files/data_name.h"
#include "common/gpkg/database.h"
#include "common/gpkg/metadata.h"
#include "common/messages/c_string_array.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"
#include "grid/gdal/projection.h"

namespace vortan {

GDALDatasetUniquePtr gdal_grid_memory_dataset(const GridHeader& header,
                                              std::span<const float> cells) {
  constexpr std::int64_t most = std::numeric_limits<int>::max();
  if (std::max(header.rows, header.columns) > most)
    throw GridError("ERROR - GDAL can't hold a grid of that many rows or columns.");
  GDALDatasetUniquePtr grid(GetGDALDriverManager()->GetDriverByName("MEM")->Create(
      "", static_cast<int>(header.columns), static_cast<int>(header.rows), 0, GDT_Float32,
      nullptr));

  // GDAL goes from the northern row to the southern one, which comes first in memory.
  const std::int64_t rowSize = header.columns * static_cast<std::int64_t>(sizeof(float));
  const float* const northernRow = cells.data() + (header.rows - 1) * header.columns;
  char address[32] = {};
  CPLPrintPointer(address, const_cast<float*>(northernRow), sizeof(address) - 1);
  CPLStringList options;
  options.SetNameValue("DATAPOINTER", address);
  options.SetNameValue("LINEOFFSET", strFromInt(-rowSize).c_str());
  grid->AddBand(GDT_Float32, options.List());
  grid->GetRasterBand(1)->SetNoDataValue(static_cast<float>(header.noData));

  const double north = header.yll + static_cast<double>(header.rows) * header.dy;
  double place[6] = {header.xll, header.dx, 0, north, 0, -header.dy};
  grid->SetGeoTransform(place);
  if (const OGRSpatialReference projection = gdalProjection(header.projection);
      !projection.IsEmpty())
    grid->SetSpatialRef(&projection);
  return grid;
}

GDALDatasetUniquePtr gdal_grid_create_dataset(const GDAL_CREATE_REQUEST& request) {
  if (strEqualNoCase(request.driver, "GPKG"))
    gdal_grid_drop_gpkg_table(request.file, request.table);
  GDALDriver* const driver = GetGDALDriverManager()->GetDriverByName(request.driver.c_str());
  if (!driver) return nullptr;
  return GDALDatasetUniquePtr(driver->Create(request.file.c_str(), request.columns, request.rows, 1,
                                             GDT_Float32,
                                             C_STRING_ARRAY(request.options).buildPointers()));
}

bool gdal_grid_delete_dataset(const std::string& path) {
  const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
  return GDALDeleteDataset(nullptr, path.c_str()) == CE_None;
}

double gdalNoData(GDALRasterBand& band) {
  int isThere = 0;
  const double noData = band.GetNoDataValue(&isThere);
  return isThere ? noData : -9999.0;
}

void gdalUnpack(GDALRasterBand& band, std::span<float> numbers) {
  clearNoData(numbers, gdalNoData(band));
  const double scale = band.GetScale(), offset = band.GetOffset();
  if (scale == 1 && offset == 0) return;
  for (float& number : numbers) number = static_cast<float>(number * scale + offset);
}

void gdal_grid_drop_gpkg_table(const std::string& file, const std::string& table) {
  if (!std::filesystem::exists(file)) return;
  try {
    const SQLITE_DATABASE database(file, SQLITE_DATABASE::Access::update);
    const bool isGrid = database.queryInteger(
        "SELECT count(*) FROM gpkg_contents WHERE table_name = ? COLLATE NOCASE "
        "AND data_type = '2d-gridded-coverage'",
        table);
    if (isGrid) gpkgRemoveTable(database, table);
  } catch (const SqliteError& error) {
    throw GpkgError(joined("ERROR - Can't replace ", DataName(file, table).text(), " - "), error);
  }
}

std::string gdal_grid_gpkg_raster_reference(const std::string& path) {
  try {
    const std::string table =
        SQLITE_DATABASE(path, SQLITE_DATABASE::Access::read)
            .queryText(
                "SELECT iif(count(*) = 1, max(table_name), '') FROM gpkg_contents "
                "WHERE data_type IN ('2d-gridded-coverage', 'tiles')");
    return table.empty() ? "" : joined("GPKG:\"", path, "\":\"", table, "\"");
  } catch (const SqliteError&) {
    return "";
  }
}

}  // namespace vortan
