/*
 * Compares the projection of a layer with the expected one and looks at its objects one by one.
 * checkProjection picks the comparison by format: CoordSys texts for .mif layers, the text of the
 * projection for the others. A mismatch goes to reportProjection, which either warns or fails the
 * run. checkObject doesn't depend on that and keeps nothing between calls, so the caller counts
 * the objects.
 */
#include "library/gis/layer_checks.h"

#include "common/files/data_name.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/gis/mif.h"
#include "common/gis/projection.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "library/gis/projection_record.h"

namespace vortan {
namespace {

// Layers that come from a .mif file have a projection without a name: its numbers decide.
bool isSameWkt(std::string_view text, std::string_view expected, bool compareParsed) {
  // The normalised texts serve the comparison and the search for the upper-case prefix below; the
  // parser gets the texts as they came.
  const std::string found = gisNormalisePrjText(text), wanted = gisNormalisePrjText(expected);
  if (found == wanted) return true;
  constexpr std::string_view unnamed = "PROJCS[\"UNNAMED\"";
  // One unnamed side is enough to go on to the parameters, because its text can't match a named
  // one. With two names, different texts settle it unless compareParsed is set.
  const bool isNamed = !found.starts_with(unnamed) && !wanted.starts_with(unnamed);
  if (isNamed && !compareParsed) return false;
  PRJFILE a, b;
  // A text that can't be parsed fails the run instead of counting as a mismatch.
  if (!prjFileParse(text, a) || !prjFileParse(expected, b)) failRun();
  return prjFileEqual(a, b);
}

// Expects a level of at least 1, which checkObject sees to: the first group is ignored whatever
// the level.
bool isIgnored(GisKind kind, int checkLevel) {
  switch (kind) {
    case GisKind::rectangle:
    case GisKind::roundedRectangle:
    case GisKind::ellipse:
    case GisKind::arc:
      return true;
    case GisKind::text:
    case GisKind::none:
      return checkLevel > 1;
    default:
      return false;
  }
}

}  // namespace

// Blanks inside the text stay, so they still make a difference.
std::string gisNormalisePrjText(std::string_view text) {
  return std::string(strTrim(strUpper(text)));
}

std::string mifStripBounds(std::string_view text) {
  const std::size_t bounds = text.find("BOUNDS");
  // Without "BOUNDS" find gives npos, and substr keeps the whole text. A text that begins with it
  // is kept whole too, or it would end up empty and equal to others like it.
  return std::string(bounds == 0 ? text : text.substr(0, bounds));
}

// The bounds are cut after normalising, since mifStripBounds finds the word in upper case only.
bool isSameCoordSys(std::string_view a, std::string_view b, bool ignoreBounds) {
  const std::string first = mifNormaliseText(a), second = mifNormaliseText(b);
  return ignoreBounds ? mifStripBounds(first) == mifStripBounds(second) : first == second;
}

// Both outcomes share one text and differ in the word before it. The hint is built from check: by
// default it names "GIS Projection Check == WARNING".
void reportProjection(GisFormat format, bool isError, std::string_view command,
                      std::string_view check) {
  const std::string text = otherProjectionText(format, command);
  if (!isError)
    msgWrite(0, "WARNING" + text);
  else
    failRun(
        "ERROR" + text,
        joined("Use \"", check, " Projection Check == WARNING\" to change message to a WARNING."));
}

void checkProjection(int gisID, const GisHeader& header, const LayerChecks& checks) {
  const GisProjection &found = header.projection, &expected = checks.expected;
  const GisFormat format = gisLayerFormat(gisID);
  const bool isError = checks.projectionMismatchIsError;
  // A .mif layer without a CoordSys has no case of its own: it is compared like any other.
  if (format == GisFormat::mif) {
    if (!expected.coordSys.empty() &&
        !isSameCoordSys(found.coordSys, expected.coordSys, checks.ignoreBounds))
      reportProjection(format, isError);
    return;
  }
  if (expected.wkt.empty()) return;
  // A layer without a projection text passes, except a shapefile whose .prj file is there but gave
  // no text. That fails the run even when mismatches are only warnings.
  if (found.wkt.empty()) {
    if (format == GisFormat::shapefile &&
        !findInputFile(DataName(gisLayerName(gisID)).stem + ".prj").empty())
      failRun("ERROR 0420 - Could not read projection line in .prj file.");
  } else if (!isSameWkt(found.wkt, expected.wkt, checks.compareParsedProjections)) {
    reportProjection(format, isError);
  }
}

void checkObject(int gisID, const GIS_OBJECT_TYPE& object, std::int64_t number,
                 const LayerChecks& checks) {
  if (checks.objectLevel < 1) return;
  std::string warning;
  // The order matters for objects of kind none: from level 2 on they are reported here as ignored,
  // and at level 1 the next branch leaves them out, so that nothing is said.
  if (isIgnored(object.kind, checks.objectLevel)) {
    const std::string text =
        joined(" 0323 - Ignored object ", gisKindName(object.kind), " in GIS layer.");
    // Doesn't wait for the test of the log below, so an error stops the run without a log too.
    if (checks.ignoredObjectIsError) failRun("ERROR" + text);
    warning = "WARNING" + text;
  } else if (object.points.empty() && object.kind != GisKind::none) {
    // Only this warning gives the object's number, to find it in the layer.
    warning = joined("WARNING 0324 - Object ", gisKindName(object.kind), " (object number ",
                     strFromInt(number), ") in GIS layer ", gisLayerName(gisID),
                     " has no geometry (NULL/empty).");
  }
  if (!warning.empty() && entexRegistry().logUnit > 0) msgWrite(1, warning);
}

}  // namespace vortan
