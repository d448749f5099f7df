#include "common/gpkg/reference.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/gpkg/catalogue.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::string_view extension = ".gpkg", mark = ">>";
constexpr std::string_view noLayerName =
    "ERROR 0645 - Could not determine layer name, please check syntax";

// The end of the database's name; 0 when there is none. A folder may have such a name, too.
std::size_t databaseEnd(std::string_view name) {
  for (std::size_t dot = name.find('.'); dot != std::string_view::npos;
       dot = name.find('.', dot + 1)) {
    const std::size_t end = dot + extension.size();
    const bool isFolder = end < name.size() && (name[end] == '/' || name[end] == '\\');
    if (strEqualNoCase(name.substr(dot, extension.size()), extension) && !isFolder) return end;
  }
  return 0;
}

GPKG_NAME fail(std::string_view text) {
  msgWrite(1, text);
  return GPKG_NAME::erroneous;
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

bool gpkgIsLayerReference(std::string_view name) { return databaseEnd(name) > 0; }

GPKG_NAME gpkgParseLayerReference(std::string_view name, GPKG_REFERENCE& reference,
                                  std::string_view suffix, std::vector<std::string>* layers) {
  reference = {};
  name = strTrim(name);
  const std::size_t end = databaseEnd(name);
  if (end == 0) return GPKG_NAME::other;

  reference.database = name.substr(0, end);
  const std::string_view rest = name.substr(end);
  if (const std::size_t at = rest.rfind(mark); at != std::string_view::npos) {
    reference.layer = strTrim(rest.substr(at + mark.size()));
  } else if (rest.find('>') != std::string_view::npos) {
    return fail(joined("ERROR 0644 - geopackage must use double '>' to reference layers: ", name));
  } else if (!rest.empty()) {
    fail(noLayerName);
    if (strContainsNoCase(rest, "|layername="))
      msgWrite(0, "Please use \" >> \" instead of \"|layername=\"");
    return GPKG_NAME::erroneous;
  } else {
    reference.layer = pathBaseName(reference.database);
  }
  if (reference.layer.empty()) return fail(noLayerName);
  if (!strIsBlank(suffix)) reference.layer += joined("_", strTrim(suffix));

  const bool isList = reference.layer.find("&&") != std::string::npos;
  const bool isAll = strEqualNoCase(reference.layer, "USE ALL");
  if ((isList || isAll) && !layers)
    return fail(joined("ERROR 0638 - ", isAll ? "USE ALL" : "&&",
                       " not supported yet for this input type: ", name));
  if (layers)
    *layers = isList  ? splitLayers(reference.layer)
              : isAll ? gpkgListLayers(reference.database)
                      : std::vector{reference.layer};
  return GPKG_NAME::reference;
}

void gpkgApplyDefaultDatabase(std::string& name, std::string_view database) {
  const std::string own = pathExtension(name);
  const bool hasExtension = std::ranges::any_of(own, [](char c) { return c >= 'a' && c <= 'z'; });
  if (hasExtension || gpkgIsLayerReference(name) || pathExtension(database) != extension) return;
  name = joined(strTrim(database), " >> ", pathBaseName(name));
}

}  // namespace vortan
