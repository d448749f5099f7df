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

void takeCoordSys(const std::string& file) {
  InputText mif(file);
  const std::string line = mifFindCoordSysLine(*mif);
  mif.close();
  if (line.empty()) failRun(joined("ERROR - Unable to find CoordSys line in ", file));
  Box bounds;
  miReadBounds(line, bounds);  // layers would copy what nobody can read
  printLine("\nmif Projection: ", line);
  gisSettings().output = {.coordSys = line};
}

void takeWkt(const std::string& file) {
  const std::string text = readPrjFile(file);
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
  if (format == GisFormat::mif) return takeCoordSys(file);
  takeWkt(file);
  if (!describesProjection(gisSettings().output.wkt))
    failRun(joined("ERROR - Unable to find PROJCS line in ", file));
}

void takeProjectionBeside(std::string_view input, GisFormat format, MissingTemplate missing) {
  const std::string file = findProjectionTemplate(input, format);
  if (file.empty()) return reportMissingTemplate(format, missing);
  if (format == GisFormat::mif) return takeProjectionFrom(file, format);
  printLine("GIS Projection being extracted from ", file);
  takeWkt(file);
}

}  // namespace vortan
