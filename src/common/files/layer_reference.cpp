#include "common/files/layer_reference.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::string_view mark = ">>";

// The end of the file's name; 0 when its format has no layers. "old.gpkg.mif", a folder "old.gpkg"
// and "run.gpkg old/dem.asc" are no such files.
std::size_t fileEnd(std::string_view name, std::span<const std::string_view> extensions) {
  for (std::size_t dot = name.find('.'); dot != std::string_view::npos;
       dot = name.find('.', dot + 1)) {
    for (const std::string_view extension : extensions) {
      if (!strEqualNoCase(name.substr(dot, extension.size()), extension)) continue;
      const std::size_t end = dot + extension.size();
      const std::string_view rest = strTrim(name.substr(end));
      if (rest.empty() || rest.front() == '>' || rest.front() == '|') return end;
    }
  }
  return 0;
}

std::string singleArrow(std::string_view name, std::string_view file) {
  const bool isNetcdf = pathExtension(file) == ".nc";
  return joined(isNetcdf ? "ERROR 0637 - netcdf" : "ERROR 0644 - geopackage",
                " must use double '>' to reference layers: ", strTrim(name));
}

}  // namespace

bool LayerReference::isOwnLayer() const { return strEqualNoCase(pathBaseName(file), layer); }

std::string LayerReference::text() const {
  return layer.empty() ? file : joined(file, " ", mark, " ", layer);
}

LayerReference splitLayerReference(std::string_view name,
                                   std::span<const std::string_view> extensions) {
  const std::size_t end = fileEnd(name, extensions);
  if (end == 0) return {std::string(name), {}, {}};
  LayerReference reference{std::string(name.substr(0, end)), {}, {}};
  const std::string_view rest = strTrim(name.substr(end));
  if (rest.empty()) {
    reference.layer = pathBaseName(reference.file);
  } else if (const std::size_t at = rest.rfind(mark); at != std::string_view::npos) {
    reference.layer = strTrim(rest.substr(at + mark.size()));
  } else if (rest.starts_with('>')) {
    reference.error = singleArrow(name, reference.file);
    return reference;
  }
  if (reference.layer.empty()) {
    reference.error = "ERROR 0645 - Could not determine layer name, please check syntax";
    if (strContainsNoCase(rest, "|layername="))
      reference.error += "\nPlease use \" >> \" instead of \"|layername=\"";
  }
  return reference;
}

}  // namespace vortan
