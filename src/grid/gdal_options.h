// How GDAL writes grids: its drivers, their creation options, overviews. What is set
// here holds for all grids from then on. None of it needs GDAL itself.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

// ---- Drivers, by GDAL's names for them

// "GTiff" for "tif" or ".tif"; "" when no driver belongs to the extension.
std::string_view gdal_driver_name_for_extension(std::string_view extension);
// The driver of files whose names don't choose one, by an extension: at first "tif". After "cog",
// all GeoTIFFs are cloud-optimised.
void gdal_set_output_driver(std::string_view extension);
std::string_view gdal_grid_driver_from_path(std::string_view path);  // "a.gpkg >> ground", too
// That of the output driver, with its dot.
std::string gdal_grid_driver_extension();

// ---- Creation options: "COMPRESS=LZW", "PREDICTOR=2"

// Those of a driver, in place of the ones it had.
void setGdalOptions(std::string_view driver, std::vector<std::string> options);
// The same as one text: "COMPRESS=LZW;PREDICTOR=2".
void gdal_store_create_params(std::string_view driver, std::string_view options);
std::string gdal_get_create_params(std::string_view driver);
std::vector<std::string> gdal_list_create_params();  // "GTIFF | COMPRESS=LZW", sorted

// What the driver gets, one option after the other. `table`: that of a grid in a GeoPackage.
std::vector<std::string> gdalCreationOptions(std::string_view driver, std::string_view table);
// Those of them that overviews share with their grid.
std::vector<std::string> gdal_compression_options(std::string_view driver);

// ---- Overviews. What can't be set ends the run.

enum class Overviews { byDriver, on, off };
void gdal_set_overviews(std::string_view option);  // DEFAULT, ON or OFF
Overviews gdal_get_overviews();
void gdal_set_overview_resample(std::string_view method);
std::string gdal_get_overview_resample();
// By how much each of them is coarser than the grid: the last one has 256 rows and columns at most.
std::vector<int> gdal_overview_levels(std::int64_t columns, std::int64_t rows);

// Ends the run: the option is none of the valid ones.
[[noreturn]] void refuseGdalOption(std::string_view what, std::string_view option,
                                   std::span<const std::string> valid);

}  // namespace vortan
