// What the layers and tables are called.
#include <algorithm>
#include <span>

#include "common/files/data_name.h"
#include "common/files/paths.h"
#include "common/text/text.h"
#include "tools/cellmorph/channels/channels.h"

namespace vortan::cellmorph {
namespace {

// A new beginning takes the place of the first old one that the name has.
std::string withBeginning(std::string_view name, std::span<const std::string_view> old,
                          std::string_view beginning) {
  const auto found = std::ranges::find_if(old, [&](std::string_view each) {
    return strEqualNoCase(name.substr(0, each.size()), each);
  });
  return joined(beginning, found == old.end() ? name : name.substr(found->size()));
}

// Files and tables of lines end with the letter of their geometry, which writers add themselves.
std::string_view withoutLetter(std::string_view name) {
  return strEqualNoCase(strRight(name, 2), "_L") ? name.substr(0, name.size() - 2) : name;
}

std::string nameMadeFrom(const std::string& input, std::span<const std::string_view> old,
                         std::string_view beginning) {
  DataName name = input;
  name.extension = name.format() == ".mid" ? ".mif" : name.format();
  const auto rename = [&](std::string_view part) {
    return withBeginning(name.extension == ".mif" ? part : withoutLetter(part), old, beginning);
  };
  if (name.layer.empty())
    name.stem = joined(pathFolder(name.stem), rename(pathFileName(name.stem)));
  else
    name.layer = rename(name.layer);
  return name.text();
}

}  // namespace

std::string networkLayerName(const std::string& branchLayer) {
  constexpr std::string_view old[] = {"1d_branches", "1d_br"};
  return nameMadeFrom(branchLayer, old, "1d_nwk");
}

std::string sectionLayerName(const std::string& sectionLayer) {
  constexpr std::string_view old[] = {"1d_xs", "1d_tab", "1d_cut"};
  return nameMadeFrom(sectionLayer, old, "1d_xs");
}

}  // namespace vortan::cellmorph
