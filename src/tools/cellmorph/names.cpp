#include "tools/cellmorph/names.h"

#include "common/files/paths.h"
#include "common/text/text.h"
#include "grid/layers.h"

namespace vortan::cellmorph {

bool has_file_extension(std::string_view name) { return gridFormatFromName(name) > 0; }

std::string withoutGridExtension(std::string_view name) {
  return has_file_extension(name) ? pathStripExtension(name) : std::string(name);
}

std::string gridBaseName(const std::string& grid) {
  const LayerReference reference = gridLayerReference(grid);
  const std::string file = pathBaseName(reference.file);
  return reference.layer.empty() || reference.isOwnLayer() ? file
                                                           : joined(file, "_", reference.layer);
}

}  // namespace vortan::cellmorph
