#include "common/gis/formats.h"

#include "common/files/layer_reference.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan {
namespace {

struct FormatRow {
  GisFormat format;
  LayerOpener open;
};

constexpr FormatRow formats[] = {
    {GisFormat::mif, openMifLayer},
    {GisFormat::shapefile, openShapefileLayer},
    {GisFormat::csv, openCsvLayer},
    {GisFormat::geopackage, openGeoPackageLayer},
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

LayerReference referenceOf(std::string_view name) {
  constexpr std::string_view withLayers[] = {".gpkg", ".nc"};
  return splitLayerReference(strTrim(name), withLayers);
}

}  // namespace

LayerOpener layerOpener(GisFormat format) {
  for (const FormatRow& row : formats)
    if (row.format == format) return row.open;
  return nullptr;
}

bool gisIsGpkgOrNcFile(std::string_view name) { return !referenceOf(name).layer.empty(); }

GisFormat gisFormatFromFileName(std::string_view fileName, bool acceptTables) {
  const std::string extension = pathExtension(referenceOf(fileName).file);
  if (extension == ".nc")
    failRun("ERROR 0630 NetCDF databases are not yet supported for vector inputs");
  for (const ExtensionRow& row : extensions)
    if (row.extension == extension && (acceptTables || !row.isTable)) return row.format;
  if (extension.empty())
    failRun(joined("ERROR 0631 - no extension on input file: ", strTrim(fileName)));
  failRun(joined("ERROR 0252 - ", extension, " is not a supported GIS file format."));
}

}  // namespace vortan
