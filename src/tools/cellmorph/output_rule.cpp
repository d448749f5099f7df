#include "tools/cellmorph/output_rule.h"

#include <algorithm>

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"

namespace vortan::cellmorph {

using Names = std::vector<DataName>;

namespace {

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

// By an option, by the extension of -out, or as the operation or its first input has it.
const GridFormat& formatOf(const Settings& settings, const OutputRule& rule, const Names& inputs) {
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

DataName commonName(const Settings& settings, const OutputRule& rule, const Names& inputs,
                    const GridFormat& format) {
  if (!settings.outputName.empty()) return inFormat(settings.outputName, format);
  if (rule.ground) return inFormat(inputs.front(), format);
  const std::string name =
      rule.name ? rule.name(settings, inputs) : joined(inputs.front().base(), rule.suffix);
  return joined(name, format.extension());
}

// The same name in every file that holds grids of the run.
Names outputsOf(const Settings& settings, const OutputRule& rule, const Names& inputs,
                const GridFormat& format) {
  const DataName output = commonName(settings, rule, inputs, format);
  if (!settings.outputName.empty() || rule.fileSuffixes.empty()) return {output};
  Names outputs;
  for (std::string_view rest = rule.fileSuffixes; !rest.empty();)
    outputs.push_back(output.inFile(takeWord(rest)));
  return outputs;
}

std::string placeOfFile(const DataName& name) { return DataName(name.file(), "").place(); }

}  // namespace

void settleOutput(Settings& settings, const OutputRule& rule) {
  settings.outputFormat = &formatOf(settings, rule, settings.inputs);
  settings.output = outputsOf(settings, rule, settings.inputs, *settings.outputFormat).front();
}

OwnOutputs::OwnOutputs(const Settings& settings, const OutputRule& rule, const Names& inputs)
    : rule_(rule), isNamed_(!settings.outputName.empty()) {
  const GridFormat& format = formatOf(settings, rule, inputs);
  const auto add = [&](const Names& of) {
    for (const DataName& output : outputsOf(settings, rule, of, format)) {
      places_.insert(output.place());
      if (!output.layer.empty()) files_.insert(placeOfFile(output));
    }
  };
  if (isNamed_) {
    add(inputs);
    return;
  }
  for (const DataName& input : inputs) add({input});
  constexpr std::size_t most = 12;  // an operation on two grids refuses as many
  if (rule.inputs != OutputRule::Inputs::two || inputs.size() > most) return;
  for (const DataName& first : inputs)
    for (const DataName& second : inputs) add({first, second});
}

bool OwnOutputs::hold(const DataName& input, bool isTyped) const {
  const bool hasCommonName = !rule_.suffix.empty() || rule_.name;
  if (hasCommonName && places_.contains(input.place())) return !(isTyped && isNamed_);
  // A wildcard finds the file, which holds further grids only.
  if (!input.layer.empty() && files_.contains(placeOfFile(input)) && !gridHasLayer(input))
    return true;
  for (std::string_view rest = rule_.others; !rest.empty();) {
    DataName common = input;
    std::string& name = common.layer.empty() ? common.stem : common.layer;
    name = withoutSuffix(name, takeWord(rest));
    if (!name.empty() && places_.contains(common.place())) return true;
  }
  return false;
}

}  // namespace vortan::cellmorph
