#include "grid/formats.h"

#include <algorithm>

namespace vortan {
namespace {

constexpr GridFormat formats[] = {
    {GRID_FORMAT_ASC, ".asc .txt .dem", "Reading ASCII grid...", openAscGrid},
    {GRID_FORMAT_FLT, ".flt", "Reading FLT grid...", openFltGrid},
    {GRID_FORMAT_NC, ".nc", "Reading NC grid...", nullptr},
    {GRID_FORMAT_GPKG, ".gpkg", "Reading GPKG grid...", nullptr},
    {GRID_FORMAT_TIF, ".tif .tiff .gtif .gtiff .tf8 .btf", "Reading GeoTIFF grid...", nullptr},
    {GRID_FORMAT_GDAL, "", "Reading Grid using GDAL...", nullptr},
    {GRID_FORMAT_GIS, ".gis", "", nullptr},
    {GRID_FORMAT_WRR, ".wrr", "", nullptr},
    {GRID_FORMAT_VGO, ".vgo", "", nullptr},
    {GRID_FORMAT_METDESK, ".metdesk", "", nullptr},
    {GRID_FORMAT_GRIB, ".grib", "", nullptr},
};

}  // namespace

std::span<const GridFormat> gridFormats() { return formats; }

const GridFormat* gridFormat(int code) {
  const auto* found =
      std::ranges::find_if(formats, [code](const GridFormat& row) { return row.code == code; });
  return found == std::end(formats) ? nullptr : found;
}

}  // namespace vortan
