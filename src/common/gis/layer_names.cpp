#include "common/gis/layer_names.h"

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/formats.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

LayerName::LayerName(std::string_view name) : stem(name) {
  const LayerReference reference = gisLayerReference(name);
  if (!reference.error.empty()) failRun(reference.error);
  if (!reference.layer.empty()) {
    stem = pathStripExtension(reference.file);
    extension = pathExtension(reference.file);
    layer = reference.layer;
    return;
  }
  const std::string ending = pathExtension(name);
  if (ending != ".mif" && ending != ".mid" && ending != ".shp" && ending != ".csv") return;
  stem = pathStripExtension(name);
  extension = ending == ".mid" ? ".mif" : ending;
}

std::string LayerName::text() const {
  return extension == ".gpkg" && !layer.empty() ? joined(stem, extension, " >> ", layer)
                                                : stem + extension;
}

std::string LayerName::with(std::string_view ending) const {
  LayerName other = *this;
  other.stem += ending;
  if (!layer.empty()) other.layer += ending;
  return other.text();
}

std::string LayerName::fileStem() const {
  if (layer.empty() || strEqualNoCase(layer, pathFileName(stem))) return stem;
  return joined(stem, "_", asFileName(layer));
}

std::string givenLayerName(const std::string& name, const LayerName& input) {
  const LayerName given(name);
  if (!given.extension.empty() && given.extension != ".csv") return name;
  const std::string revised = given.stem + input.extension;
  printLine("   Appending file extension - revised file: ", revised);
  return revised;
}

}  // namespace vortan
