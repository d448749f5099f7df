#include "common/files/claims.h"

#include <algorithm>
#include <map>
#include <set>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// By their places.
struct Names {
  std::set<std::string> seenInputs;  // as they were given: most are noted twice
  std::set<std::string> inputs, outputs;
  std::set<std::string> typed;         // outputs
  std::set<std::string> typedByLayer;  // files whose layers were typed
  std::set<std::string> reserved;      // for later outputs
  std::map<std::string, int> numbers;  // the last one that was tried behind each name
  std::function<bool(const DataName&)> isOwnLayer;
};
Names names;

// Files that are written with others bear the name of the main one.
constexpr std::pair<std::string_view, std::string_view> companions[] = {
    {".mid", ".mif"}, {".dbf", ".shp"}, {".shx", ".shp"}, {".hdr", ".flt"}};

std::string mainFile(std::string_view file) {
  for (const auto& [extension, main] : companions)
    if (file.ends_with(extension))
      return joined(file.substr(0, file.size() - extension.size()), main);
  return std::string(file);
}

std::string placeOfFile(std::string_view file) {
  return pathCanonical(pathNativeSeparators(mainFile(file)));
}

// One that stands alone isn't of an earlier run: a table "town.dbf", or "photo.hdr" of another
// format. "" when there is none.
std::string loneCompanion(const std::string& file) {
  for (const auto& [extension, main] : companions) {
    if (!file.ends_with(main)) continue;
    if (!findExactFile(file).empty()) return "";
    const std::string found =
        findExactFile(joined(file.substr(0, file.size() - main.size()), extension));
    if (!found.empty()) return found;
  }
  return "";
}

// A table, or a file. Names that come from data may look like a wrong name of a layer.
DataName outputOf(std::string_view name) {
  std::string error;
  DataName output = DataName::read(name, error);
  if (!error.empty() || output.isWholeFile || output.layer.empty())
    return {pathNativeSeparators(name), ""};
  output.stem = pathNativeSeparators(output.stem);
  return output;
}

std::string placeOf(const DataName& output) {
  return output.layer.empty() ? placeOfFile(output.file()) : output.place();
}

std::string textOf(const DataName& output) {
  return output.layer.empty() ? output.file() : output.text();
}

DataName numbered(DataName output, int number) {
  const std::string addition = joined("_", std::to_string(number));
  const std::string& stem = output.stem;
  const bool hasLetter = output.extension == ".shp" &&
                         (stem.ends_with("_P") || stem.ends_with("_L") || stem.ends_with("_R"));
  if (!hasLetter) return output.with(addition);
  output.stem.insert(stem.size() - 2, addition);
  return output;
}

// "" when nothing speaks against the name.
std::string whyItStays(const DataName& output, const std::string& place, const KeepRule& keeps) {
  const std::string name = textOf(output);
  if (names.outputs.contains(place)) return joined("This run has already written \"", name, "\".");
  const bool isTyped = names.typed.contains(place);
  if (!isTyped && names.inputs.contains(place)) return joined("This run reads \"", name, "\".");
  if (output.layer.empty()) {
    if (isTyped) return "";
    const std::string other = loneCompanion(name);
    if (!other.empty()) return joined("\"", other, "\" isn't part of an earlier result.");
  }
  if (!keeps) return "";
  const std::string reason = keeps(name);
  return reason.empty() ? "" : joined("\"", name, "\" ", reason, ".");
}

}  // namespace

void noteInput(const DataName& name) {
  if (names.seenInputs.insert(mainFile(name.file())).second)
    names.inputs.insert(placeOfFile(name.file()));
  if (!name.layer.empty() && names.seenInputs.insert(name.text()).second)
    names.inputs.insert(name.place());
}

bool isInput(std::string_view name) { return names.inputs.contains(placeOf(outputOf(name))); }

void forgetInput(const DataName& name) {
  names.seenInputs.erase(mainFile(name.file()));
  names.seenInputs.erase(name.text());
  names.inputs.erase(placeOfFile(name.file()));
  names.inputs.erase(name.place());
}

void noteTypedOutput(const DataName& name) {
  const bool isLayer = !name.layer.empty() && !name.isWholeFile;
  if (isLayer) names.typed.insert(name.place());
  if (isLayer && name.format() == ".gpkg") return;
  names.typed.insert(placeOfFile(name.file()));
  if (isLayer) names.typedByLayer.insert(placeOfFile(name.file()));
}

bool isTypedOutput(const DataName& name) { return names.typed.contains(name.place()); }

void reserveOutput(const DataName& name) { names.reserved.insert(placeOfFile(name.file())); }

bool isFreeForOutput(std::string_view name, const KeepRule& keeps) {
  const DataName output = outputOf(name);
  return whyItStays(output, placeOf(output), keeps).empty();
}

std::string claimOutputName(std::string_view name, const KeepRule& keeps, bool warns) {
  if (const std::size_t end = name.find('\0'); end != std::string_view::npos)
    failRun(joined("ERROR - A file can't have a name with a zero byte: \"", name.substr(0, end),
                   "\" and more."));
  const DataName wanted = outputOf(name);
  DataName free = wanted;
  std::string place = placeOf(free), reason;
  // Thousands of outputs may share a name: they needn't try each number again.
  int& number = names.numbers.try_emplace(place, 1).first->second;
  for (;;) {
    const std::string why = whyItStays(free, place, keeps);
    const bool isNumbered = !reason.empty();
    if (why.empty() && !(isNumbered && names.reserved.contains(place))) break;
    if (!isNumbered) reason = why;
    free = numbered(wanted, ++number);
    place = placeOf(free);
  }
  names.outputs.insert(std::move(place));
  const std::string given = textOf(free);
  if (reason.empty() || !warns) return given;
  const bool isThere = free.layer.empty() && !findExactFile(given).empty();
  msgWrite(1, joined("WARNING - ", reason),
           joined("          Writing \"", given, "\" in its place",
                  isThere ? ", over an older file of that name." : "."));
  return given;
}

bool isTypedByLayer(std::string_view file) {
  return names.typedByLayer.contains(placeOfFile(file));
}

void noteOwnLayers(std::function<bool(const DataName& layer)> isOwn) {
  names.isOwnLayer = std::move(isOwn);
}
bool isOwnLayer(const DataName& layer) { return names.isOwnLayer && names.isOwnLayer(layer); }

void forgetClaims() { names = {}; }

}  // namespace vortan
