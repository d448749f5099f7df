#include "common/gis/formats.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gpkg/reference.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr LayerFormat formats[] = {
    {GisFormat::mif, openMifInput, openMifOutput},
    {GisFormat::shapefile, openShapefileInput, openShapefileOutput},
    {GisFormat::csv, openCsvInput, nullptr},
    {GisFormat::geopackage, openGeoPackageInput, openGeoPackageOutput},
};

struct ExtensionRow {
  std::string_view extension;
  GisFormat format;
  bool isTable;  // only where the caller can do without geometry
};

constexpr ExtensionRow extensions[] = {
    {".mif", GisFormat::mif, false},       {".mid", GisFormat::mif, false},
    {".shp", GisFormat::shapefile, false}, {".dbf", GisFormat::shapefile, true},
    {".csv", GisFormat::csv, true},        {".gpkg", GisFormat::geopackage, false},
};

}  // namespace

const LayerFormat& layerFormat(GisFormat format) {
  return *std::ranges::find(formats, format, &LayerFormat::format);
}

std::string withSpatialDatabase(std::string_view name) {
  std::string whole(strTrimRight(name));
  gpkgApplyDefaultDatabase(whole, gisSettings().spatialDatabase);
  return whole;
}

LayerReference gisLayerReference(std::string_view name) {
  constexpr std::string_view withLayers[] = {".gpkg", ".nc"};
  return splitLayerReference(strTrimRight(name), withLayers);
}

bool gisIsGpkgOrNcFile(std::string_view name) { return !gisLayerReference(name).layer.empty(); }

GisFormat gisFormatFromFileName(std::string_view fileName, bool acceptTables) {
  const std::string extension = pathExtension(gisLayerReference(fileName).file);
  if (extension == ".nc")
    failRun("ERROR 0630 NetCDF databases are not yet supported for vector inputs");
  for (const ExtensionRow& row : extensions)
    if (row.extension == extension && (acceptTables || !row.isTable)) return row.format;
  if (extension.empty())
    failRun(joined("ERROR 0631 - no extension on input file: ", strTrim(fileName)));
  failRun(joined("ERROR 0252 - ", extension, " is not a supported GIS file format."));
}

}  // namespace vortan
