#include "common/gpkg/reference.h"

#include <algorithm>

#include "common/gpkg/catalogue.h"
#include "common/text/text.h"

namespace vortan {
namespace {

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

DataName gpkgParseLayerReference(DataName name, std::string_view suffix,
                                 std::vector<std::string>* layers) {
  if (name.format() != ".gpkg") return name;
  const std::string typed = name.text();
  const bool isList = name.layer.find("&&") != std::string::npos;
  const bool isAll = strEqualNoCase(name.layer, "USE ALL");
  if (!strIsBlank(suffix)) name.layer += joined("_", strTrim(suffix));

  if ((isList || isAll) && !layers)
    throw GpkgError(joined("ERROR 0638 - ", isAll ? "USE ALL" : "&&",
                           " not supported yet for this input type: ", typed));
  if (layers)
    *layers = isList  ? splitLayers(name.layer)
              : isAll ? gpkgListLayers(name.file())
                      : std::vector{name.layer};
  return name;
}

}  // namespace vortan
