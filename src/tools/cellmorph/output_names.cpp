#include "tools/cellmorph/output_names.h"

#include <algorithm>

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

const GridNames& namesOf(const Settings& settings) { return *settings.operation->gridNames; }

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

// Whether a typed name changes its extension for the format. Otherwise it keeps it before the new
// one: "-asc -out result.txt" means "result.txt.asc", as "result.asc" may be another grid.
bool changesExtension(const DataName& typed, int formatOfOption) {
  if (!typed.layer.empty() && !typed.isWholeFile) return true;  // "run.gpkg >> wet": "run_wet.asc"
  if (typed.format() == ".asc" || typed.format() == ".flt") return true;
  if (formatOfOption == GRID_FORMAT_ASC || formatOfOption == GRID_FORMAT_FLT) return false;
  const bool isTif = formatOfOption == GRID_FORMAT_TIF || formatOfOption == GRID_FORMAT_GDAL;
  return !isTif || gridFormatFromName(typed) == GRID_FORMAT_TIF;
}

DataName commonName(const Settings& settings, const Names& inputs, const GridFormat& format) {
  const GridNames& names = namesOf(settings);
  if (const DataName typed = settings.outputName; !typed.empty())
    return changesExtension(typed, settings.format) ? inFormat(typed, format)
                                                    : joined(typed.file(), format.extension());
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
std::vector<std::string> endingsOf(const Settings& settings) {
  const GridNames& names = namesOf(settings);
  const std::string others = names.othersOf ? names.othersOf(settings) : std::string(names.others);
  std::vector<std::string> endings;
  for (const std::string_view ending : wordsOf(others)) endings.emplace_back(ending);
  if (!names.suffix.empty() || names.name) endings.emplace_back();
  return endings;
}

}  // namespace

void settleOutput(Settings& settings) {
  settings.outputFormat = &formatOf(settings, settings.inputs);
  settings.output = outputsOf(settings, settings.inputs, *settings.outputFormat).front();
}

DataName outputOf(const Settings& settings, const Names& inputs) {
  return outputsOf(settings, inputs, formatOf(settings, inputs)).front();
}

OwnOutputs::OwnOutputs(const Settings& settings)
    : endings_(endingsOf(settings)), isOfEachInput_(namesOf(settings).ground) {}

void OwnOutputs::add(const Settings& settings, const Names& inputs) {
  for (const DataName& output : outputsOf(settings, inputs, formatOf(settings, inputs))) {
    names_.insert(output.place());
    if (!output.layer.empty()) files_.insert(DataName(output.file(), "").place());
  }
}

bool OwnOutputs::hold(const DataName& grid) const {
  const bool isInFile = !grid.layer.empty() && files_.contains(DataName(grid.file(), "").place());
  for (const std::string& ending : endings_) {
    DataName common = grid;
    if (!takeOffEnding(common.layer.empty() ? common.stem : common.layer, ending)) continue;
    // The last run may have had other inputs.
    if (names_.contains(common.place()) || (isInFile && isOfEachInput_)) return true;
  }
  // A wildcard finds the file, which may hold further grids only.
  return isInFile && grid.isWholeFile && !gridHasLayer(grid);
}

}  // namespace vortan::cellmorph
