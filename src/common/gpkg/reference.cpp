#include "common/gpkg/reference.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/gpkg/catalogue.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::string_view extension = ".gpkg";

LayerReference split(std::string_view name) {
  return splitLayerReference(strTrim(name), {&extension, 1});
}

std::vector<std::string> splitLayers(std::string_view names) {
  constexpr std::string_view separator = "&&";
  std::vector<std::string> layers;
  for (std::size_t begin = 0, end; begin <= names.size(); begin = end + separator.size()) {
    end = std::min(names.find(separator, begin), names.size());
    const std::string_view layer = strTrim(names.substr(begin, end - begin));
    if (!layer.empty()) layers.emplace_back(layer);
  }
  return layers;
}

}  // namespace

LayerReference gpkgParseLayerReference(std::string_view name, std::string_view suffix,
                                       std::vector<std::string>* layers) {
  LayerReference reference = split(name);
  if (!reference.error.empty()) throw GpkgError(reference.error);
  if (reference.layer.empty()) return reference;
  if (!strIsBlank(suffix)) reference.layer += joined("_", strTrim(suffix));

  const bool isList = reference.layer.find("&&") != std::string::npos;
  const bool isAll = strEqualNoCase(reference.layer, "USE ALL");
  if ((isList || isAll) && !layers)
    throw GpkgError(joined("ERROR 0638 - ", isAll ? "USE ALL" : "&&",
                           " not supported yet for this input type: ", strTrim(name)));
  if (layers)
    *layers = isList  ? splitLayers(reference.layer)
              : isAll ? gpkgListLayers(reference.file)
                      : std::vector{reference.layer};
  return reference;
}

void gpkgApplyDefaultDatabase(std::string& name, std::string_view database) {
  const std::string own = pathExtension(name);
  const bool hasExtension = std::ranges::any_of(own, [](char c) { return c >= 'a' && c <= 'z'; });
  const bool isReference = split(name).file != strTrim(name);
  if (hasExtension || isReference || pathExtension(database) != extension) return;
  name = joined(strTrim(database), " >> ", pathBaseName(name));
}

}  // namespace vortan
