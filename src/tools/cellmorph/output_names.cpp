#include "tools/cellmorph/output_names.h"

#include <algorithm>

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/operations.h"

namespace vortan::cellmorph {

using Names = std::vector<DataName>;

namespace {

// The first word of a list, which is taken out of it.
std::string_view takeWord(std::string_view& list) {
  const std::string_view word = list.substr(0, list.find(' '));
  list.remove_prefix(std::min(list.size(), word.size() + 1));
  return word;
}

const GridNames& namesOf(const Settings& settings) { return *settings.operation->grids; }

// By an option, by the extension of -out, or as the operation or its first input has it.
const GridFormat& formatOf(const Settings& settings, const Names& inputs) {
  const GridNames& names = namesOf(settings);
  int code = settings.format;
  if (code == 0) code = gridFormatFromName(settings.outputName);
  if (code == 0) code = names.usualFormat;
  if (code == 0 && names.ground) code = gridFormatFromName(settings.*names.ground);
  if (code == 0 && !inputs.empty()) code = gridFormatFromName(inputs.front());
  const GridFormat* format = gridFormat(code == 0 ? GRID_FORMAT_ASC : code);
  if (!format->openOutput)
    failRun(joined("ERROR 0631 - ", format->extension(), " is not a supported GRID file format."),
            "        Use -asc or -flt.");
  return *format;
}

DataName commonName(const Settings& settings, const Names& inputs, const GridFormat& format) {
  const GridNames& names = namesOf(settings);
  if (!settings.outputName.empty()) return inFormat(settings.outputName, format);
  if (names.ground) return inFormat(inputs.front(), format);
  const std::string name =
      names.name ? names.name(settings, inputs) : joined(inputs.front().base(), names.suffix);
  return joined(name, format.extension());
}

// The same name in every file that holds grids of the run.
Names outputsOf(const Settings& settings, const Names& inputs, const GridFormat& format) {
  const DataName output = commonName(settings, inputs, format);
  std::string_view suffixes = namesOf(settings).fileSuffixes;
  if (!settings.outputName.empty() || suffixes.empty()) return {output};
  Names outputs;
  while (!suffixes.empty()) outputs.push_back(output.inFile(takeWord(suffixes)));
  return outputs;
}

// Behind the names that outputsOf gives.
std::vector<std::string_view> endingsOf(const GridNames& names) {
  std::vector<std::string_view> endings;
  if (!names.suffix.empty() || names.name) endings.emplace_back();
  for (std::string_view rest = names.others; !rest.empty();) endings.push_back(takeWord(rest));
  return endings;
}

}  // namespace

void settleOutput(Settings& settings) {
  settings.outputFormat = &formatOf(settings, settings.inputs);
  settings.output = outputsOf(settings, settings.inputs, *settings.outputFormat).front();
}

OwnOutputs::OwnOutputs(const Settings& settings, const Names& inputs)
    : names_(endingsOf(namesOf(settings))) {
  const bool isNamed = !settings.outputName.empty();
  const GridFormat& format = formatOf(settings, inputs);
  const auto add = [&](const Names& of) {
    for (const DataName& output : outputsOf(settings, of, format)) {
      names_.add(output, isNamed);
      if (!output.layer.empty()) files_.add({output.file(), ""}, isNamed);
      if (isNamed) typed_ = output;
      if (namesOf(settings).areCopies && of.front().format() != format.extension())
        copies_.insert(output.place());
    }
  };
  if (isNamed) {
    add(inputs);
    return;
  }
  for (const DataName& input : inputs) add({input});
  constexpr std::size_t most = 12;  // an operation on two grids refuses as many
  if (settings.operation->inputs != Operation::two || inputs.size() > most) return;
  for (const DataName& first : inputs)
    for (const DataName& second : inputs) add({first, second});
}

bool OwnOutputs::hold(const DataName& found, bool isTyped) const {
  if (isTyped && !typed_.empty() && found == typed_) return false;  // a running maximum
  if (names_.hold(found, isTyped)) return true;
  // A wildcard finds the file, which may hold further grids only.
  return !found.layer.empty() && files_.hold({found.file(), ""}) && !gridHasLayer(found);
}

}  // namespace vortan::cellmorph
