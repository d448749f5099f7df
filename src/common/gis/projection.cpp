#include "common/gis/projection.h"

#include "common/files/open_file.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/module.h"

namespace vortan {
namespace {

// "Projection UTM", "Zone 55", "Datum WGS84" ...
bool isBeforeWkt(std::string_view text) {
  constexpr std::string_view start = "PROJECTION";
  return strUpper(text.substr(0, start.size())) == start;
}

}  // namespace

std::string readPrjFile(const std::string& name) {
  InputText file(name);
  std::string text;
  for (std::string_view line; file->readLine(line);) {
    const bool isWkt = text.find('[') != std::string::npos;
    if (!text.empty() && !isWkt) text += '\n';
    text += strTrim(line);
  }
  file.close();
  return text;
}

bool describesProjection(std::string_view text) {
  // "PROJCS[", or "PROJCRS[" in the WKT of 2015. A GeoTIFF may hold it, too, somewhere.
  const std::size_t bracket = text.find_first_of("[(");
  const std::string keyword = strUpper(strTrim(text.substr(0, bracket)));
  const bool isWord = keyword.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ_") == keyword.npos;
  const bool isWkt =
      bracket != text.npos && isWord && (keyword.ends_with("CS") || keyword.ends_with("CRS"));
  return isWkt || isBeforeWkt(text);
}

std::string newerWktOf(const GisProjection& projection) {
  std::string text = wktOf(projection);
  if (!isBeforeWkt(text)) return text;
  std::string reason;
  const void* const read = findInModule("vortan_gdal.so", "vortanReadOldProjection", reason);
  std::string wkt = read ? (*static_cast<const OldProjectionReader*>(read))(text) : "";
  if (wkt.empty())
    msgWrite(0, "WARNING - The projection isn't understood; the layer is written without it.",
             text);
  return wkt;
}

}  // namespace vortan
