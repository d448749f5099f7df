// What the layers and tables are called.
#include <algorithm>
#include <span>

#include "common/files/paths.h"
#include "common/gis/layer_names.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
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

// Whether an output of that name takes the place of an input.
bool replaces(LayerName output, const LayerName& input) {
  if (output.extension != ".mif") (output.layer.empty() ? output.stem : output.layer) += "_L";
  return pathCanonical(output.stem + output.extension) ==
             pathCanonical(input.stem + input.extension) &&
         strEqualNoCase(output.layer, input.layer);
}

std::string nameMadeFrom(const std::string& input, std::span<const std::string_view> old,
                         std::string_view beginning, const RiverLines& lines) {
  LayerName name(input);
  const auto rename = [&](std::string_view part) {
    return withBeginning(name.extension == ".mif" ? part : withoutLetter(part), old, beginning);
  };
  if (name.layer.empty())
    name.stem = joined(pathFolder(name.stem), rename(pathFileName(name.stem)));
  else
    name.layer = rename(name.layer);
  return besideInputs(name.text(), lines);
}

}  // namespace

std::string besideInputs(const std::string& name, const RiverLines& lines) {
  const LayerName wanted(name);
  LayerName free = wanted;
  const auto isInput = [&](const std::string& input) { return replaces(free, LayerName(input)); };
  for (int number = 2; std::ranges::any_of(lines.sectionLayers, isInput) ||
                       std::ranges::any_of(lines.branchLayers, isInput) ||
                       std::ranges::any_of(lines.flcLayers, isInput);
       ++number) {
    free = wanted;
    (free.layer.empty() ? free.stem : free.layer) += joined("_", strFromInt(number));
  }
  if (free.text() == wanted.text()) return name;
  msgWrite(1, joined("WARNING - This run reads \"", wanted.text(), "\"."),
           joined("          Writing \"", free.text(), "\" in its place."));
  return free.text();
}

std::string networkLayerName(const std::string& branchLayer, const RiverLines& lines) {
  constexpr std::string_view old[] = {"1d_branches", "1d_br"};
  return nameMadeFrom(branchLayer, old, "1d_nwk", lines);
}

std::string sectionLayerName(const std::string& sectionLayer, const RiverLines& lines) {
  constexpr std::string_view old[] = {"1d_xs", "1d_tab", "1d_cut"};
  return nameMadeFrom(sectionLayer, old, "1d_xs", lines);
}

}  // namespace vortan::cellmorph
