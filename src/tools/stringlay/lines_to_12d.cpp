// Lines as strings (conversions.h).
#include "common/files/paths.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stringlay/conversions.h"
#include "tools/stringlay/gis_input.h"
#include "tools/stringlay/string_writer.h"

namespace vortan::stringlay {

void convert_gis_to_12da(const std::string& lines, std::string_view model,
                         const std::string& output) {
  printLine("\nConverting gis to .12da format...");
  StringWriter strings(output, model);
  FeatureReader layer(lines, {.severalLines = ""});
  forSections(layer, [&](std::int64_t, std::span<const Point> places) {
    strings.write(layer.text(0), places);
  });
  layer.checkFound();
  strings.close();
}

void convert_mif_to_12da(const std::string& lines) {
  const std::string stem = pathStripExtension(lines);
  convert_gis_to_12da(lines, joined("from ", stem, " mif"), stem + ".12da");
}

}  // namespace vortan::stringlay
