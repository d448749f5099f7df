#include "tools/cellmorph/breakline_layers.h"

#include "common/text/text.h"
#include "tools/cellmorph/layer_names.h"

namespace vortan::cellmorph {

BreaklineValues readBreaklineValues(const FeatureReader& layer) {
  BreaklineValues values;
  layer.read(values.z, values.dz, values.width, values.options);
  return values;
}

RecordText breaklinePointRecord(float z, std::string_view options) {
  return RecordText().number(z, 16, 3).number(0, 8, 3).number(0, 8, 3).text(options);
}

std::vector<GisField> breaklineFields() {
  return {{"Z", GisFieldType::real},
          {"dZ", GisFieldType::real},
          {"Width", GisFieldType::real},
          {"Options", GisFieldType::character, 20}};
}

std::string breaklineLayerName(std::string_view name, std::string_view ending) {
  LayerName layer(name);
  if (layer.extension != ".mif")
    for (std::string* part : {&layer.stem, &layer.layer})
      if (strEqualNoCase(strRight(*part, 2), "_L")) part->resize(part->size() - 2);
  return layer.with(ending);
}

}  // namespace vortan::cellmorph
