/*
 * Turns projections from GeoTIFF keys, WKT or a user's text into GDAL's own objects, and those
 * back into WKT. gdalProjection is the common way in: it takes the keys first, then the text, and
 * for grids with neither the system in module_srs. gdalTranslate and gdalIsSame build on it, once
 * requireProjections has shown that GDAL's database works. An empty system stands for one that
 * GDAL doesn't understand.
 */
#include "grid/gdal/projection.h"

#include <gdal_priv.h>

#include <memory>
#include <optional>

#include "common/files/run.h"
#include "common/gis/projection.h"
#include "grid/gdal/library.h"
#include "grid/tiff/directory.h"
#include "grid/tiff/image.h"

namespace vortan {
namespace {

std::optional<OGRSpatialReference> module_srs;
const RunSettings ofRun(module_srs);

// GDAL reads the keys of a GeoTIFF from a file only: this one is in memory and has one cell.
OGRSpatialReference fromKeys(const GridProjection::GeoKeys& keys) {
  TIF_HEADER_TYPE tags = tifImageHeader(1, 1, 1, {.compression = tiffPlain});
  tifAddGeoKeys(tags, keys);
  std::vector<std::byte> bytes = tifWriteHeader(tags);

  const char* const name = "/vsimem/vortan_projection.tif";
  // The false leaves the bytes with the vector, which must therefore live until VSIUnlink has
  // removed the name.
  VSIFCloseL(
      VSIFileFromMemBuffer(name, reinterpret_cast<GByte*>(bytes.data()), bytes.size(), false));
  OGRSpatialReference projection;
  if (const GDALDatasetUniquePtr file(GDALDataset::Open(name, GDAL_OF_RASTER));
      file && file->GetSpatialRef())
    projection = *file->GetSpatialRef();
  VSIUnlink(name);
  return projection;
}

OGRSpatialReference fromText(const std::string& wkt) {
  OGRSpatialReference projection;
  if (projection.importFromWkt(wkt.c_str()) == OGRERR_NONE) return projection;
  // Perhaps that of an old .prj file.
  CPLStringList lines(CSLTokenizeString2(wkt.c_str(), "\n", 0));
  if (projection.importFromESRI(lines.List()) == OGRERR_NONE) return projection;
  return OGRSpatialReference();
}

std::string textOf(const OGRSpatialReference* projection, const char* option) {
  if (!projection) return "";
  const char* const options[] = {option, nullptr};
  // GDAL allocates the text, so it is freed with CPLFree after being copied.
  char* text = nullptr;
  projection->exportToWkt(&text, options);
  std::string wkt(text ? text : "");
  CPLFree(text);
  return wkt;
}

// Without codes, and without what .prj files lack. Empty when GDAL can't put it into words.
OGRSpatialReference plain(OGRSpatialReference projection) {
  // Heights go first, as the WKT1 form below would otherwise hold a compound system.
  projection.StripVertical();
  const std::string text = textOf(&projection, "FORMAT=WKT1_GDAL");
  const char* rest = text.c_str();
  OGR_SRSNode root;
  if (root.importFromWkt(&rest) != OGRERR_NONE) return OGRSpatialReference();
  for (const char* part : {"AXIS", "TOWGS84", "AUTHORITY"}) root.StripNodes(part);
  char* stripped = nullptr;
  root.exportToWkt(&stripped);
  // Read again from the stripped text, so that both sides of a comparison have lost the same
  // things.
  const OGRSpatialReference system = fromText(stripped ? stripped : "");
  CPLFree(stripped);
  return system;
}

// A .prj file has no codes, by which other programs recognise a system, and no order of axes.
OGRSpatialReference withCode(const OGRSpatialReference& projection) {
  // A system that has a code already is left alone.
  if (projection.IsEmpty() || projection.GetAuthorityCode(nullptr)) return projection;
  const std::unique_ptr<OGRSpatialReference> known(projection.FindBestMatch());
  if (!known) return projection;
  // The match is accepted only if it is the same system, either directly or after a passage
  // through Esri's words. The second way is for systems from .prj files, which have lost what
  // those words can't say.
  const bool isSame = known->IsSame(&projection) ||
                      fromText(textOf(known.get(), "FORMAT=WKT1_ESRI")).IsSame(&projection);
  return isSame ? *known : projection;
}

}  // namespace

bool gdal_srs_set_from_input(const std::string& text) {
  const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
  // Drops the former system at once, so it doesn't survive a text that fails.
  module_srs.emplace();
  if (module_srs->SetFromUserInput(text.c_str()) == OGRERR_NONE) return true;
  // Tried last, when the text isn't a definition that GDAL understands: it may name a grid with a
  // projection.
  const GDALDatasetUniquePtr file(GDALDataset::Open(text.c_str(), GDAL_OF_RASTER));
  if (file && file->GetSpatialRef())
    *module_srs = *file->GetSpatialRef();
  else
    module_srs.reset();
  return module_srs.has_value();
}

const OGRSpatialReference* gdal_srs_handle() { return module_srs ? &*module_srs : nullptr; }

std::string gdal_srs_wkt(bool pretty) {
  return textOf(gdal_srs_handle(), pretty ? "MULTILINE=YES" : "MULTILINE=NO");
}

void requireProjections(std::string_view text) {
  const GdalMessages messages;
  // Looking up a common code fails when the database is missing or unusable; the code itself isn't
  // used further.
  messages.check(OGRSpatialReference().importFromEPSG(4326) == OGRERR_NONE, text);
}

OGRSpatialReference gdalProjection(const GridProjection& projection) {
  const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
  if (!projection.geoKeys.directory.empty()) return withCode(fromKeys(projection.geoKeys));
  // A projection that GDAL can't read comes back empty and doesn't fall through to module_srs,
  // which would give the grid a wrong place.
  if (!projection.empty()) return withCode(fromText(wktOf(projection)));
  return module_srs.value_or(OGRSpatialReference());
}

std::string gdalTranslate(const GridProjection& projection, ProjectionForm form) {
  requireProjections("GDAL can't translate it.");
  // What a GeoTIFF says without a number is said in the same words.
  const GridProjection::GeoKeys& keys = projection.geoKeys;
  // Keys bypass withCode here, so a system without a code doesn't gain one.
  const OGRSpatialReference system =
      keys.directory.empty() ? gdalProjection(projection) : fromKeys(keys);
  if (system.IsEmpty()) throw GridError("GDAL doesn't understand it.");
  return gdalWkt(system, form);
}

bool gdalIsSame(const GridProjection& a, const GridProjection& b) {
  requireProjections("GDAL can't compare projections.");
  const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
  const OGRSpatialReference first = plain(gdalProjection(a)), second = plain(gdalProjection(b));
  // Two systems that GDAL doesn't understand are both empty, and don't count as the same.
  return !first.IsEmpty() && first.IsSame(&second);
}

std::string gdalWkt(const OGRSpatialReference& projection, ProjectionForm form) {
  const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
  std::string text = textOf(&projection, "FORMAT=WKT1_GDAL");
  if (text.empty()) text = textOf(&projection, "FORMAT=WKT2");  // some have no older one
  if (form != ProjectionForm::prjFile) return text;
  // More programs know Esri's words, but those have no order of axes and few datums.
  std::string prj = textOf(&projection, "FORMAT=WKT1_ESRI");
  // Esri's words are used only when reading them back gives the same system; otherwise the fuller
  // text goes into the .prj file.
  return fromText(prj).IsSame(&projection) ? prj : text;
}

}  // namespace vortan
