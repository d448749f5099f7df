// What the layers and tables are called.
#include <algorithm>
#include <span>

#include "common/files/data_name.h"
#include "common/files/paths.h"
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

// As it would be written: "A.MID" stands for "A.mif".
DataName layerNamed(const std::string& text) {
  DataName name = text;
  name.extension = name.format() == ".mid" ? ".mif" : name.format();
  return name;
}

// Whether an output of that name takes the place of an input.
bool replaces(const DataName& output, const DataName& input) {
  return (output.extension == ".mif" ? output : output.with("_L")) == input;
}

std::string nameMadeFrom(const std::string& input, std::span<const std::string_view> old,
                         std::string_view beginning, const RiverLines& lines) {
  DataName name = layerNamed(input);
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
  const DataName wanted = layerNamed(name);
  DataName free = wanted;
  const auto isInput = [&](const std::string& input) { return replaces(free, layerNamed(input)); };
  for (int number = 2; std::ranges::any_of(lines.sectionLayers, isInput) ||
                       std::ranges::any_of(lines.branchLayers, isInput) ||
                       std::ranges::any_of(lines.flcLayers, isInput);
       ++number)
    free = wanted.with(joined("_", strFromInt(number)));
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
