// Files that GDAL makes and removes as a whole, and the grids inside a GeoPackage.
#pragma once

#include <gdal_priv.h>

#include <span>
#include <string>

#include "grid/grid.h"

namespace vortan {

// A grid in memory as GDAL sees it. The cells aren't copied and must outlive it.
GDALDatasetUniquePtr gdal_grid_memory_dataset(const GridHeader& header,
                                              std::span<const float> cells);

// An empty raster of one band of 32-bit real numbers. In a GeoPackage, it replaces the grid of that
// name. nullptr on failure.
struct GDAL_CREATE_REQUEST {
  std::string file{}, table{}, driver{};
  int columns = 0, rows = 0;
  std::vector<std::string> options{};
};
GDALDatasetUniquePtr gdal_grid_create_dataset(const GDAL_CREATE_REQUEST& request);

// Removes the file and those that belong to it. False when no driver can do it.
bool gdal_grid_delete_dataset(const std::string& path);

// What counts as no data in GDAL's eyes; -9999 where the band doesn't say.
double gdalNoData(GDALRasterBand& band);
// What the band's numbers stand for, as the cells of a grid.
void gdalUnpack(GDALRasterBand& band, std::span<float> numbers);

// Removes a grid if it is there. Throws a GpkgError.
void gdal_grid_drop_gpkg_table(const std::string& file, const std::string& table);
// How GDAL names the grid of a GeoPackage that holds a single one; "" for others.
std::string gdal_grid_gpkg_raster_reference(const std::string& path);

}  // namespace vortan
