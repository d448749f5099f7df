#include "tools/cellmorph/output_names.h"

#include <algorithm>
#include <cmath>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/operations.h"

namespace vortan::cellmorph {

using Names = std::vector<DataName>;

namespace {

std::vector<std::string_view> wordsOf(std::string_view list) {
  std::vector<std::string_view> words;
  while (!list.empty()) {
    words.push_back(list.substr(0, list.find(' ')));
    list.remove_prefix(std::min(list.size(), words.back().size() + 1));
  }
  return words;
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
  const std::string_view suffixes = namesOf(settings).fileSuffixes;
  if (!settings.outputName.empty() || suffixes.empty()) return {output};
  Names outputs;
  for (const std::string_view suffix : wordsOf(suffixes)) outputs.push_back(output.inFile(suffix));
  return outputs;
}

// Behind the names that outputsOf gives.
std::vector<std::string_view> endingsOf(const GridNames& names) {
  std::vector<std::string_view> endings = wordsOf(names.others);
  if (!names.suffix.empty() || names.name) endings.emplace_back();
  return endings;
}

// Behind the names of any inputs. Of files with layers, that of the file counts.
std::vector<std::string> endingsOfResults(const GridNames& names, bool areLayers) {
  const auto commonEndings = areLayers && !names.fileSuffixes.empty() ? wordsOf(names.fileSuffixes)
                             : names.name                             ? wordsOf(names.nameEndings)
                                                                      : std::vector{names.suffix};
  std::vector<std::string> endings;
  for (const std::string_view common : commonEndings) {
    if (!common.empty()) endings.emplace_back(common);
    for (const std::string_view other : wordsOf(names.others))
      endings.push_back(joined(common, other));
  }
  return endings;
}

}  // namespace

void settleOutput(Settings& settings) {
  settings.outputFormat = &formatOf(settings, settings.inputs);
  settings.output = outputsOf(settings, settings.inputs, *settings.outputFormat).front();
}

DataName resultOf(const Settings& settings, const Names& inputs) {
  return outputsOf(settings, inputs, formatOf(settings, inputs)).front();
}

std::string endingOfResult(const Settings& settings, const DataName& found,
                           const DataName& wildcard) {
  std::string name = pathFileName(found.stem);
  takeOffEnding(name, "_#");  // what has a number is a result, too
  for (const std::string& ending : endingsOfResults(namesOf(settings), !found.layer.empty())) {
    std::string rest = name;
    if (takeOffEnding(rest, ending, "-.0123456789") &&
        pathMatches(rest + found.extension, pathFileName(wildcard.file())))
      return name.substr(rest.size());
  }
  return "";
}

OwnOutputs::OwnOutputs(const Settings& settings, const Names& inputs)
    : names_(endingsOf(namesOf(settings))),
      mayBeInput_(settings.operation->inputs != Operation::two || inputs.size() < 3) {
  const bool isNamed = !settings.outputName.empty();
  const GridFormat& format = formatOf(settings, inputs);
  const auto add = [&](const Names& of) {
    for (const DataName& output : outputsOf(settings, of, format)) {
      names_.add(output, isNamed);
      if (!output.layer.empty()) files_.add({output.file(), ""}, isNamed);
      if (isNamed) typed_ = output;
      if (namesOf(settings).areCopies && of.front().format() != format.extension())
        copies_.emplace(output.place(), of.front());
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

bool OwnOutputs::holdAsCopy(const DataName& found, const Settings& settings) const {
  auto source = copies_.find(found.place());
  if (DataName plain = found; source == copies_.end() && takeOffEnding(plain.stem, "_#"))
    source = copies_.find(plain.place());
  const double step = found.format() == ".asc" ? std::pow(10, -settings.decimals) : 0;
  return source != copies_.end() && gridIsCopyOf(found, source->second, step);
}

bool OwnOutputs::hold(const DataName& found, bool isTyped) const {
  // A running maximum.
  if (isTyped && mayBeInput_ && !typed_.empty() && found == typed_) return false;
  if (names_.hold(found, isTyped)) return true;
  // A wildcard finds the file, which may hold further grids only.
  return !found.layer.empty() && files_.hold({found.file(), ""}) && !gridHasLayer(found);
}

}  // namespace vortan::cellmorph
