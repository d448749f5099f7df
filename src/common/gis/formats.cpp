#include "common/gis/formats.h"

#include "common/files/paths.h"
#include "common/gis/exits.h"
#include "common/gpkg/reference.h"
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
    {".csv", GisFormat::csv, true},
};

// "results.nc >> depth", or the database alone.
bool namesNetcdf(std::string_view name) {
  return pathExtension(strTrim(name.substr(0, name.find(">>")))) == ".nc";
}

}  // namespace

LayerOpener layerOpener(GisFormat format) {
  for (const FormatRow& row : formats)
    if (row.format == format) return row.open;
  return nullptr;
}

bool gisIsGpkgOrNcFile(std::string_view name) {
  return strContainsNoCase(name, ".gpkg") || strContainsNoCase(name, ".nc");
}

GisFormat gisFormatFromFileName(std::string_view fileName, bool acceptTables) {
  if (gpkgIsLayerReference(fileName)) return GisFormat::geopackage;
  if (namesNetcdf(fileName))
    endRunWithMessage("ERROR 0630 NetCDF databases are not yet supported for vector inputs");
  const std::string extension = pathExtension(fileName);
  for (const ExtensionRow& row : extensions)
    if (row.extension == extension && (acceptTables || !row.isTable)) return row.format;
  if (extension.empty())
    endRunWithMessage(joined("ERROR 0631 - no extension on input file: ", strTrim(fileName)));
  endRunWithMessage(joined("ERROR 0252 - ", extension, " is not a supported GIS file format."));
}

}  // namespace vortan
