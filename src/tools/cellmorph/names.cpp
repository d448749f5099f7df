#include "tools/cellmorph/names.h"

#include "common/files/paths.h"
#include "common/text/text.h"
#include "grid/layers.h"

namespace vortan::cellmorph {

bool has_file_extension(std::string_view name) { return gridFormatFromName(name) > 0; }

std::string withoutGridExtension(std::string_view name) {
  return has_file_extension(name) ? pathStripExtension(name) : std::string(name);
}

GridLayerReference splitLayerReference(std::string_view name, int format) {
  const std::size_t length = gridFileNameLength(name, gridFormat(format)->extension());
  const std::string file(name.substr(0, length));
  const std::string_view rest = name.substr(length);
  const std::size_t arrows = rest.find(">>");
  if (arrows == std::string_view::npos) return {file, pathBaseName(file)};
  return {file, std::string(strTrim(rest.substr(arrows + 2)))};
}

bool isOwnLayer(const GridLayerReference& reference) {
  return strEqualNoCase(pathBaseName(reference.file), reference.layer);
}

std::string gridBaseName(const std::string& grid) {
  const int format = gridFormatFromName(grid);
  if (format != GRID_FORMAT_NC && format != GRID_FORMAT_GPKG) return pathBaseName(grid);
  const GridLayerReference reference = splitLayerReference(grid, format);
  const std::string file = pathBaseName(reference.file);
  return isOwnLayer(reference) ? file : joined(file, "_", reference.layer);
}

}  // namespace vortan::cellmorph
