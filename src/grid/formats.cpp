#include "grid/formats.h"

#include <algorithm>

namespace vortan {
namespace {

constexpr GridFormat formats[] = {
    {GRID_FORMAT_ASC, "ASC", "Ascii", ".asc .txt .dem", "Reading ASCII grid...", openAscGrid},
    {GRID_FORMAT_FLT, "FLT", "Float", ".flt", "Reading FLT grid...", openFltGrid},
    {GRID_FORMAT_NC, "NC", "NetCDF", ".nc", "Reading NC grid...", nullptr, true},
    {GRID_FORMAT_GPKG, "GPKG", "GeoPackage", ".gpkg", "Reading GPKG grid...", nullptr, true},
    {GRID_FORMAT_TIF, "TIF", "GeoTIFF", ".tif .tiff .gtif .gtiff .tf8 .btf",
     "Reading GeoTIFF grid...", nullptr},
    {GRID_FORMAT_GDAL, "GDAL Grid", "GDAL Grid", "", "Reading Grid using GDAL...", nullptr},
    {GRID_FORMAT_GIS, "GIS", "Vector File", ".gis", "", nullptr},
    {GRID_FORMAT_WRR, "WRR", "WaterRide Raster", ".wrr", "", nullptr},
    {GRID_FORMAT_VGO, "VGO", "VORTAN Grid Output", ".vgo", "", nullptr},
    {GRID_FORMAT_METDESK, "METDESK", "MetDesk", ".metdesk", "", nullptr},
    {GRID_FORMAT_GRIB, "GRIB", "Grib", ".grib", "", nullptr},
};

}  // namespace

std::span<const GridFormat> gridFormats() { return formats; }

const GridFormat* gridFormat(int code) {
  const auto* found =
      std::ranges::find_if(formats, [code](const GridFormat& row) { return row.code == code; });
  return found == std::end(formats) ? nullptr : found;
}

LayerReference gridLayerReference(std::string_view name) {
  static const std::vector<std::string_view> extensions = [] {
    std::vector<std::string_view> list;
    for (const GridFormat& format : formats)
      if (format.hasLayers) list.push_back(format.extension());
    return list;
  }();
  return splitLayerReference(name, extensions);
}

}  // namespace vortan
