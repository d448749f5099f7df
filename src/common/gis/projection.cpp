#include "common/gis/projection.h"

#include "common/files/open_file.h"
#include "common/text/text.h"

namespace vortan {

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
  return strContainsNoCase(text, "PROJCS") || strContainsNoCase(text, "GEOGCS") ||
         strContainsNoCase(text, "LOCAL_CS");
}

}  // namespace vortan
