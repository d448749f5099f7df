#include "tools/cellmorph/names.h"

#include "common/files/paths.h"
#include "common/text/text.h"
#include "grid/layers.h"

namespace vortan::cellmorph {

bool has_file_extension(std::string_view name) { return gridFormatFromName(name) > 0; }

std::string withoutGridExtension(std::string_view name) {
  return has_file_extension(name) ? pathStripExtension(name) : std::string(name);
}

std::string withoutFullStop(std::string name) {
  while (name.ends_with('.')) name.pop_back();
  return name;
}

std::string gridBaseName(const std::string& grid) {
  const LayerReference reference = gridLayerReference(grid);
  const std::string file = pathBaseName(reference.file);
  if (reference.layer.empty() || reference.isOwnLayer()) return file;
  return reference.layer.starts_with(file) ? reference.layer : joined(file, "_", reference.layer);
}

std::string gridStem(const std::string& grid) {
  return joined(pathFolder(gridLayerReference(grid).file), gridBaseName(grid));
}

GridPlace GridPlace::with(std::string_view suffix) const {
  GridPlace further = *this;
  if (format->hasLayers)
    further.name.layer += suffix;
  else
    further.name.file =
        joined(pathStripExtension(name.file), suffix, pathExtensionKeepCase(name.file));
  return further;
}

GridPlace GridPlace::inFile(std::string_view suffix) const {
  GridPlace other = *this;
  if (format->hasLayers)
    other.name.file =
        joined(pathStripExtension(name.file), suffix, pathExtensionKeepCase(name.file));
  return other;
}

std::string GridPlace::companion(std::string_view suffix, std::string_view ofLayer) const {
  const std::string stem = pathStripExtension(name.file);
  if (name.layer.empty() || name.isOwnLayer()) return joined(stem, suffix);
  return joined(stem, "_", name.layer, ofLayer.empty() ? suffix : ofLayer);
}

GridPlace placeOf(std::string_view name, const GridFormat& format) {
  const LayerReference reference = gridLayerReference(name);
  if (pathExtension(reference.file) == format.extension()) return {&format, reference};
  const std::string stem =
      reference.layer.empty() ? withoutGridExtension(name) : gridStem(std::string(name));
  return {&format, gridLayerReference(joined(stem, format.extension()))};
}

}  // namespace vortan::cellmorph
