/*
 * Holds two tables, one from extension to format and one from format to the functions that open
 * it, and answers questions about layer names from them. An extension has to be in the first
 * table, and its format in the second, before a layer can be opened.
 */
#include "common/gis/formats.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/characters.h"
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

const ExtensionRow* rowOf(const DataName& name) {
  // The extensions in the table are in lower case and have their dot; the format of the name has
  // to come in the same form to match.
  const auto row = std::ranges::find(extensions, name.format(), &ExtensionRow::extension);
  return row == std::end(extensions) ? nullptr : row;
}

}  // namespace

const LayerFormat& layerFormat(GisFormat format) {
  // The result isn't compared with the end of the list, so the format must have a row there;
  // GisFormat::none has none.
  return *std::ranges::find(formats, format, &LayerFormat::format);
}

bool hasExtension(const DataName& name) {
  // The extension includes its dot, so the first letter is at 1 and a lone dot doesn't count.
  return name.extension.size() > 1 && isLetter(name.extension[1]);
}

std::string withSpatialDatabase(std::string_view name) {
  const std::string whole(strTrimRight(name));
  const std::string& database = gisSettings().spatialDatabase;
  std::string error;
  if (hasExtension(DataName::read(whole, error)) || pathExtension(database) != ".gpkg")
    return whole;
  // Only the last part of the path names the layer: "maps/roads" becomes layer "roads" of the
  // database.
  return DataName(database, pathFileName(whole)).text();
}

bool gisCanBeRead(const DataName& file) {
  const ExtensionRow* row = rowOf(file);
  return row && !row->isTable;
}

bool gisIsGpkgOrNcFile(const DataName& name) { return !name.layer.empty(); }

GisFormat gisFormatFromFileName(const DataName& name, bool acceptTables) {
  const std::string extension = name.format();
  if (extension == ".nc")
    failRun("ERROR 0630 NetCDF databases are not yet supported for vector inputs");
  const ExtensionRow* row = rowOf(name);
  // A .dbf or .csv file that the caller doesn't admit goes on to the message about unsupported
  // formats.
  if (row && (acceptTables || !row->isTable)) return row->format;
  if (extension.empty()) failRun("ERROR 0631 - no extension on input file: " + name.text());
  failRun(joined("ERROR 0252 - ", extension, " is not a supported GIS file format."));
}

std::string givenLayerName(const std::string& typed, const DataName& input) {
  const DataName given = typed;
  const ExtensionRow* row = rowOf(given);
  if (!given.layer.empty() || (row && !row->isTable)) return typed;
  // With an input "roads.shp", both "results" and "results.csv" become "results.shp", and
  // "areas_1.2" becomes "areas_1.2.shp".
  return (row ? given.stem : typed) + input.format();
}

}  // namespace vortan
