/*
 * Holds the choices for grids that GDAL writes: the driver, its creation options and the
 * overviews. The setters change settings shared by the whole program, and the writer asks for them
 * when it makes a file. Drivers are found by extension in one fixed table, while options are
 * stored by the driver's name in lower case, so either case finds them.
 */
#include "grid/gdal_options.h"

#include <algorithm>
#include <map>
#include <optional>

#include "common/files/data_name.h"
#include "common/files/run.h"
#include "common/text/dictionary.h"
#include "common/text/text.h"

namespace vortan {
namespace {

struct Driver {
  std::string_view name;
  std::string_view extensions;  // new files take the first
};
// The names are GDAL's own and are compared exactly elsewhere, so their case matters. No extension
// may appear twice, since the search stops at the first driver that has it.
constexpr Driver drivers[] = {{"GTiff", "tif,tiff,gtif,gtiff,tf8,btf"},
                              {"COG", "cog"},
                              {"GPKG", "gpkg"},
                              {"NETCDF", "nc"},
                              {"AAIGrid", "asc,txt,dem"},
                              {"EHdr", "flt"},
                              {"GRIB", "grib"}};

// Points into the table above, so it is never null. It is used for files whose extension says
// nothing.
const Driver* outputDriver = &drivers[0];

// By the driver's name in lower case.
std::map<std::string, std::vector<std::string>> createOptions = {
    {"gtiff", {"COMPRESS=DEFLATE", "PREDICTOR=2", "ZLEVEL=9"}}, {"gpkg", {}}};

Overviews overviews = Overviews::byDriver;
std::string overviewResample = "NEAREST";

const RunSettings ofRun(outputDriver, createOptions, overviews, overviewResample);

// Returns a copy, so callers can add to it without changing the settings. A driver without an
// entry has no options.
std::vector<std::string> optionsOf(std::string_view driver) {
  const auto found = createOptions.find(strLower(driver));
  return found == createOptions.end() ? std::vector<std::string>() : found->second;
}

std::string asOneText(const std::vector<std::string>& options) {
  std::string text;
  for (const std::string& option : options) text += joined(text.empty() ? "" : ";", option);
  return text;
}

const Driver* findDriver(std::string_view extension) {
  if (extension.starts_with('.')) extension.remove_prefix(1);
  const auto* found = std::ranges::find_if(drivers, [&](const Driver& driver) {
    // strListIndex counts from 1 and gives 0 when the extension isn't in the list.
    return !extension.empty() && strListIndex(driver.extensions, extension, 0) > 0;
  });
  return found == std::end(drivers) ? nullptr : found;
}

}  // namespace

// ---- Drivers

std::string_view gdal_driver_name_for_extension(std::string_view extension) {
  const Driver* driver = findDriver(extension);
  return driver ? driver->name : "";
}

void gdal_set_output_driver(std::string_view extension) {
  // An unknown extension leaves the former driver in place.
  if (const Driver* driver = findDriver(extension)) outputDriver = driver;
}

std::string_view gdal_grid_driver_from_path(std::string_view path) {
  const Driver* driver = findDriver(DataName(path).format());
  if (!driver) return outputDriver->name;
  // With COG chosen, a.tif becomes a cloud-optimised file, but a.asc stays AAIGrid: the extension
  // wins except between the two kinds of TIFF.
  return driver->name == "GTiff" && outputDriver->name == "COG" ? "COG" : driver->name;
}

std::string gdal_grid_driver_extension() {
  // Its files are named like other TIFFs; gdal_grid_driver_from_path turns that extension back
  // into COG while it is the chosen driver.
  if (outputDriver->name == "COG") return ".tif";
  const std::string_view extensions = outputDriver->extensions;
  // Takes the text before the first comma: ".tif" for GTiff. Without a comma, find gives npos and
  // the whole text is taken, as in ".gpkg".
  return joined(".", extensions.substr(0, extensions.find(',')));
}

// ---- Creation options

void setGdalOptions(std::string_view driver, std::vector<std::string> options) {
  // Replaces the whole list, defaults included; an empty one leaves the driver without options.
  createOptions[strLower(driver)] = std::move(options);
}

void gdal_store_create_params(std::string_view driver, std::string_view options) {
  const std::string text = strRemoveQuotes(options);
  std::vector<std::string> list;
  // Fields count from 1, and empty ones are skipped: "COMPRESS=LZW;;TILED=YES" gives two options.
  for (int i = 1; i <= strCountFields(text, ";"); ++i)
    if (!strField(text, ";", i).empty()) list.emplace_back(strField(text, ";", i));
  setGdalOptions(driver, std::move(list));
}

std::string gdal_get_create_params(std::string_view driver) { return asOneText(optionsOf(driver)); }

std::vector<std::string> gdal_list_create_params() {
  std::vector<std::string> list;
  for (const auto& [driver, options] : createOptions)
    list.push_back(joined(strUpper(driver), " | ", asOneText(options)));
  return list;
}

std::vector<std::string> gdalCreationOptions(std::string_view driver, std::string_view table) {
  std::vector<std::string> options = optionsOf(driver);
  if (driver == "GPKG") {
    // The grid is added to a file that may hold others, so APPEND_SUBDATASET is needed to keep
    // GDAL from making the file anew. These come after the user's options.
    options.insert(options.end(),
                   {"TILE_FORMAT=TIFF", "APPEND_SUBDATASET=YES", joined("RASTER_TABLE=", table)});
  } else if (driver == "COG" && overviews == Overviews::off) {
    options.emplace_back("OVERVIEWS=NONE");
  } else if (driver == "COG") {
    // The driver's own way would mix the cells, classes too.
    options.push_back(joined("OVERVIEW_RESAMPLING=", overviewResample));
  }
  return options;
}

std::vector<std::string> gdal_compression_options(std::string_view driver) {
  constexpr std::string_view compression =
      "COMPRESS,PREDICTOR,ZLEVEL,ZSTD_LEVEL,JPEG_QUALITY,WEBP_LEVEL,WEBP_LOSSLESS,MAX_Z_ERROR";
  std::vector<std::string> options = gdalCreationOptions(driver, "");
  // Keeps the options whose name, before the "=", is in the list. With COMPRESS=LZW and TILED=YES,
  // only the first is left, as the other concerns the layout of the file and not its overviews.
  std::erase_if(options, [&](const std::string& option) {
    return strListIndex(compression, strField(option, "=", 1), 0) == 0;
  });
  return options;
}

// ---- Overviews

void gdal_set_overviews(std::string_view option) {
  // The numbers are cast to Overviews below, so they must match the order of its values.
  const MAP_STRING_INT values = {{"DEFAULT", 0}, {"ON", 1}, {"TRUE", 1}, {"OFF", 2}, {"FALSE", 2}};
  const std::vector<std::string> names = {"DEFAULT", "ON", "OFF"};
  const std::optional<int> value = values.dictGet(option);
  // Mustn't return for a wrong option, because the next line reads the value.
  if (!value) refuseGdalOption("0358 - Invalid GDAL Raster Overviews option", option, names);
  overviews = static_cast<Overviews>(*value);
}
Overviews gdal_get_overviews() { return overviews; }

void gdal_set_overview_resample(std::string_view method) {
  const std::vector<std::string> methods = {
      "NEAREST", "AVERAGE", "RMS", "GAUSS", "BILINEAR", "CUBIC", "CUBICSPLINE", "LANCZOS", "MODE"};
  if (!strInList(method, methods))
    refuseGdalOption("0359 - Invalid GDAL Raster Overview Resample Approach", method, methods);
  // Stored trimmed and in capitals, as it is handed to GDAL unchanged.
  overviewResample = strUpper(strTrim(method));
}
std::string gdal_get_overview_resample() { return overviewResample; }

// Each level halves the grid again until its longer side is at most 256 cells. For 1000 by 600,
// 1000 > 256 gives 2 and 1000 > 512 gives 4, but 1000 > 1024 fails, so the result is 2 and 4.
// Grids of up to 256 cells a side get none.
std::vector<int> gdal_overview_levels(std::int64_t columns, std::int64_t rows) {
  constexpr std::int64_t smallEnough = 256;
  std::vector<int> levels;
  for (std::int64_t size = std::max(columns, rows), level = 2; size > smallEnough * level / 2;
       level *= 2)
    levels.push_back(static_cast<int>(level));
  return levels;
}

// The first text brings the number of the error with it, as in "0358 - Invalid ...".
void refuseGdalOption(std::string_view what, std::string_view option,
                      std::span<const std::string> valid) {
  failRun(joined("ERROR ", what, ". Specified option = ", strTrim(option),
                 ". Valid Options are: ", joinStrings(valid), "."));
}

}  // namespace vortan
