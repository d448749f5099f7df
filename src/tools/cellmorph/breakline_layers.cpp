/*
 * Converts between breakline attributes and layer records by column order, and derives output
 * layer names from the input's.
 */
#include "tools/cellmorph/breakline_layers.h"

#include "common/text/text.h"

namespace vortan::cellmorph {

BreaklineValues readBreaklineValues(const FeatureReader& layer) {
  // Missing numbers become 0, but Z stays optional so that no elevation differs from elevation 0.
  const auto number = [&](std::size_t column) { return layer.number(column).value_or(0); };
  return {layer.number(0), number(1), number(2), layer.text(3)};
}

GisRecord breaklinePointRecord(float z, std::string_view options) {
  return {{z, 16, 3}, {0, 8, 3}, {0, 8, 3}, options};
}

std::string breaklineLayerName(std::string_view name, std::string_view ending) {
  DataName layer = name;
  // The ending is cut from both file and layer name, in either case of the letter.
  if (gisFormatFromFileName(layer, false) != GisFormat::mif)
    for (std::string* part : {&layer.stem, &layer.layer})
      if (strEqualNoCase(strRight(*part, 2), "_L")) part->resize(part->size() - 2);
  return layer.beside(ending).text();
}

}  // namespace vortan::cellmorph
