#include "common/gis/projection_template.h"

#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/mi.h"
#include "common/gis/mif.h"
#include "common/gis/projection.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

std::string_view extensionOf(GisFormat format) {
  return format == GisFormat::mif ? ".mif" : ".prj";
}

void takeCoordSysFrom(const std::string& file) {
  InputText mif(file);
  const std::string line = mifFindCoordSysLine(*mif);
  mif.close();
  if (line.empty()) failRun(joined("ERROR - Unable to find CoordSys line in ", file));
  Box bounds;
  miReadBounds(line, bounds);  // layers would copy what nobody can read
  printLine("\nmif Projection: ", line);
  takeCoordSys(line);
}

void takeWkt(const std::string& file, MissingTemplate missing) {
  const std::string text = readPrjFile(file);
  if (text.empty() && missing == MissingTemplate::isFine) return;
  if (text.empty())
    failRun(joined("ERROR - Projection line could not be found in \"GIS Projection\" .prj file.",
                   file));
  printLine("\nshp Projection: ", text);
  gisSettings().output = {.wkt = text};
}

}  // namespace

std::string findProjectionTemplate(std::string_view input, GisFormat format) {
  const std::string folder = pathFolder(input);
  const std::string file = findInputFile(joined(folder, "Header", extensionOf(format)));
  return file.empty() ? findInputFile(joined(folder, "Projection", extensionOf(format))) : file;
}

void reportMissingTemplate(GisFormat format, MissingTemplate missing) {
  if (missing == MissingTemplate::isFine) return;
  const std::string text = joined(" - A Header", extensionOf(format), " or Projection",
                                  extensionOf(format), " file does not exist in folder.");
  if (missing == MissingTemplate::endsTheRun) failRun("ERROR" + text);
  if (format == GisFormat::mif)
    warnAndPause("WARNING" + text, "          Non-Earth Coordinates will be used.");
  else
    msgWrite(1, "WARNING" + text, "   No projection file being written.");
}

void takeProjectionFrom(const std::string& file, GisFormat format) {
  printLine("\nUsing ", file, " for setting projection.");
  if (format == GisFormat::mif) return takeCoordSysFrom(file);
  takeWkt(file, MissingTemplate::endsTheRun);
  if (!describesProjection(gisSettings().output.wkt))
    failRun(joined("ERROR - Unable to find PROJCS line in ", file));
}

void takeProjectionBeside(std::string_view input, GisFormat format, MissingTemplate missing) {
  const std::string file = findProjectionTemplate(input, format);
  if (file.empty()) return reportMissingTemplate(format, missing);
  if (format == GisFormat::mif) return takeProjectionFrom(file, format);
  printLine("GIS Projection being extracted from ", file);
  takeWkt(file, missing);
}

void takeProjectionOf(int gisID, const GisProjection& projection) {
  const std::string& name = gisLayerName(gisID);
  const std::string prj = pathStripExtension(name) + ".prj";
  switch (gisLayerFormat(gisID)) {
    case GisFormat::geopackage:
      break;  // an undefined system is an answer, too
    case GisFormat::shapefile:
      if (findInputFile(prj).empty())
        failRun(joined("ERROR - Projection file does not exist in folder: ", prj));
      printLine("\nUsing ", prj, " for setting projection.");
      if (!describesProjection(projection.wkt))
        failRun(joined("ERROR - Unable to find PROJCS line in ", prj));
      printLine("shp Projection: ", projection.wkt);
      break;
    case GisFormat::mif:
      printLine("\nUsing ", name, " for setting projection.");
      if (projection.coordSys.empty())
        failRun(joined("ERROR - Unable to find CoordSys line in ", name));
      printLine("mif Projection: ", projection.coordSys);
      break;
    default:
      failRun(joined("ERROR - Unable to determine gis file type, expecting .mif or .shp. File: ",
                     name));
  }
  gisSettings().output = projection;
}

void takeCoordSys(const std::string& line) { gisSettings().output = {.coordSys = line}; }

}  // namespace vortan
