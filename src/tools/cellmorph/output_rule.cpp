#include "tools/cellmorph/output_rule.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"

namespace vortan::cellmorph {

using Names = std::vector<std::string>;

namespace {

std::string keyOf(const LayerReference& name) {
  if (name.layer.empty()) return pathCanonical(pathStripExtension(name.file));
  return joined(pathCanonical(name.file), " >> ", name.layer);
}

// "" when the name has another end.
std::string withoutSuffix(std::string name, std::string_view suffix) {
  const std::size_t number = suffix.find('#');
  const std::string_view end = suffix.substr(number == std::string_view::npos ? 0 : number + 1);
  if (!name.ends_with(end)) return "";
  name.resize(name.size() - end.size());
  if (number == std::string_view::npos) return name;
  name.resize(name.find_last_not_of("0123456789") + 1);
  return withoutSuffix(name, suffix.substr(0, number));
}

// The first word of a list, which is taken out of it.
std::string_view takeWord(std::string_view& list) {
  const std::string_view word = list.substr(0, list.find(' '));
  list.remove_prefix(std::min(list.size(), word.size() + 1));
  return word;
}

std::string outputName(const Settings& settings, const OutputRule& rule, const Names& inputs) {
  if (!settings.outputName.empty()) return settings.outputName;
  if (rule.ground) return inputs.front();
  if (!rule.name) return joined(gridStem(inputs.front()), rule.suffix);
  Settings named = settings;
  named.inputFiles = inputs;
  return rule.name(named);
}

// By an option, by the extension of -out, or as the operation or its first input has it.
const GridFormat& outputFormat(const Settings& settings, const OutputRule& rule,
                               const Names& inputs) {
  int code = settings.format;
  if (code == 0) code = gridFormatFromName(settings.outputName);
  if (code == 0) code = rule.usualFormat;
  if (code == 0 && rule.ground) code = gridFormatFromName(settings.*rule.ground);
  if (code == 0 && !inputs.empty()) code = gridFormatFromName(inputs.front());
  const GridFormat* format = gridFormat(code == 0 ? GRID_FORMAT_ASC : code);
  if (!format->openOutput)
    failRun(joined("ERROR 0631 - ", format->extension(), " is not a supported GRID file format."),
            "        Use -asc or -flt.");
  return *format;
}

// The same name in every file that holds grids of the run.
std::vector<GridPlace> outputPlaces(const Settings& settings, const OutputRule& rule,
                                    const Names& inputs) {
  const GridPlace place =
      placeOf(outputName(settings, rule, inputs), outputFormat(settings, rule, inputs));
  if (!settings.outputName.empty() || rule.fileSuffixes.empty()) return {place};
  std::vector<GridPlace> places;
  for (std::string_view rest = rule.fileSuffixes; !rest.empty();)
    places.push_back(place.inFile(takeWord(rest)));
  return places;
}

}  // namespace

GridPlace outputPlace(const Settings& settings, const OutputRule& rule, const Names& inputs) {
  return outputPlaces(settings, rule, inputs).front();
}

OwnOutputs::OwnOutputs(const Settings& settings, const OutputRule& rule, const Names& inputs)
    : rule_(rule),
      format_(outputFormat(settings, rule, inputs)),
      isNamed_(!settings.outputName.empty()) {
  const auto add = [&](const Names& of) {
    for (const GridPlace& place : outputPlaces(settings, rule, of)) {
      names_.insert(keyOf(place.name));
      if (format_.hasLayers) files_.insert(pathCanonical(place.name.file));
    }
  };
  if (isNamed_) {
    add(inputs);
    return;
  }
  for (const std::string& input : inputs) add({input});
  constexpr std::size_t most = 12;  // an operation on two grids refuses as many
  if (rule.inputs != OutputRule::Inputs::two || inputs.size() > most) return;
  for (const std::string& first : inputs)
    for (const std::string& second : inputs) add({first, second});
}

bool OwnOutputs::hold(const std::string& input, bool isTyped) const {
  if (gridFormatFromName(input) != format_.code) return false;
  const LayerReference name = gridLayerReference(input);
  const std::string key = keyOf(name);
  const bool hasCommonName = !rule_.suffix.empty() || rule_.name;
  if (hasCommonName && names_.contains(key)) return !(isTyped && isNamed_);
  // A wildcard finds the file, which holds further grids only.
  if (files_.contains(pathCanonical(name.file)) && !gridHasLayer(input)) return true;
  for (std::string_view rest = rule_.others; !rest.empty();)
    if (names_.contains(withoutSuffix(key, takeWord(rest)))) return true;
  return false;
}

}  // namespace vortan::cellmorph
