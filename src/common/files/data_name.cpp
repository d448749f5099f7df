/*
 * Takes a typed name apart into file, extension and layer, and builds the names of related files
 * and layers from the parts. read() does the parsing, with fileEnd() to find where the file's name
 * stops; understood() is the same, but ends the run on an error. The other methods put the parts
 * together again: text() for people, place() for comparing, base() for file names. with(),
 * inFile() and beside() return changed copies.
 */
#include "common/files/data_name.h"

#include <algorithm>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::string_view formatsWithLayers[] = {".gpkg", ".nc"};
constexpr std::string_view mark = ">>";

// The end of the file's name; 0 when its format has no layers. "old.gpkg.mif", a folder "old.gpkg"
// and "run.gpkg old/dem.asc" are no such files.
std::size_t fileEnd(std::string_view name) {
  // A dot that doesn't fit isn't the end of the search: in "v1.2.gpkg" the second one counts.
  for (std::size_t dot = name.find('.'); dot != std::string_view::npos;
       dot = name.find('.', dot + 1)) {
    for (const std::string_view extension : formatsWithLayers) {
      if (!strEqualNoCase(name.substr(dot, extension.size()), extension)) continue;
      const std::size_t end = dot + extension.size();
      const std::string_view rest = strTrim(name.substr(end));
      if (rest.empty() || rest.front() == '>' || rest.front() == '|') return end;
    }
  }
  return 0;
}

}  // namespace

DataName::DataName(std::string_view file, std::string_view ofLayer)
    : stem(strTrimRight(file)), extension(pathExtensionKeepCase(file)), layer(ofLayer) {
  // The extension is the end of the stem here: "out/run.nc" loses 3 characters and becomes
  // "out/run".
  stem.resize(stem.size() - extension.size());
}

DataName DataName::read(std::string_view typed, std::string& error) {
  error.clear();
  const std::string_view name = strTrimRight(typed);
  const std::size_t end = fileEnd(name);
  // No layers in this format, so the whole text is the file and a ">>" in it has no meaning.
  if (end == 0) return {name, ""};
  DataName data(name.substr(0, end), "");
  const std::string_view rest = strTrim(name.substr(end));
  if (rest.empty()) {
    data.layer = pathFileName(data.stem);
    data.isWholeFile = true;
  } else if (const std::size_t at = rest.rfind(mark); at != std::string_view::npos) {
    // The last mark counts: "run.nc >> a >> b" has the layer "b".
    data.layer = strTrim(rest.substr(at + mark.size()));
  } else if (rest.front() == '>') {
    error = joined(data.format() == ".nc" ? "ERROR 0637 - netcdf" : "ERROR 0644 - geopackage",
                   " must use double '>' to reference layers: ", strTrim(name));
    // Returns at once, or the message below would replace this one, as the layer is still blank.
    return data;
  }
  // Reached with "run.nc >>" and with "run.gpkg|layername=depth", which has no mark.
  if (data.layer.empty()) {
    error = "ERROR 0645 - Could not determine layer name, please check syntax";
    if (strContainsNoCase(rest, "|layername="))
      error += "\nPlease use \" >> \" instead of \"|layername=\"";
  }
  return data;
}

DataName DataName::understood(std::string_view typed) {
  std::string error;
  DataName name = read(typed, error);
  if (!error.empty()) failRun(error);
  return name;
}

std::string DataName::text() const {
  return layer.empty() ? file() : joined(stem, extension, " ", mark, " ", layer);
}

std::string DataName::format() const { return strLower(extension); }

bool DataName::isOwnLayer() const { return strEqualNoCase(pathFileName(stem), layer); }

std::string DataName::place() const {
  const std::string path = pathCanonical(pathNativeSeparators(file()));
  // operator== compares these texts, so a change here changes which names count as the same.
  if (layer.empty()) return path;
  // Letter case counts in the names of netCDF layers.
  return joined(path, " ", mark, " ", format() == ".nc" ? layer : strLower(layer));
}

std::string DataName::base() const {
  // "out/run.nc >> depth" gives "out/run_depth", but "out/run.nc >> Run" gives "out/run", as
  // isOwnLayer() ignores letter case.
  return layer.empty() || isOwnLayer() ? stem : joined(stem, "_", asFileName(layer));
}

std::string DataName::baseName() const { return pathFileName(base()); }

DataName DataName::with(std::string_view suffix) const {
  DataName other = *this;
  (layer.empty() ? other.stem : other.layer) += suffix;
  return other;
}

DataName DataName::inFile(std::string_view suffix) const {
  DataName other = *this;
  // Without a layer the name comes back unchanged.
  if (!layer.empty()) other.stem += suffix;
  return other;
}

DataName DataName::beside(std::string_view suffix) const {
  DataName other = *this;
  other.stem += suffix;
  other.extension = format();
  if (!layer.empty()) other.layer += suffix;
  return other;
}

std::string findInputLayer(std::string_view typed) {
  std::string error;
  // read() rather than the constructor, which would end the run. The error can be ignored, since
  // the file's part is filled in even then.
  const std::string file = DataName::read(typed, error).file();
  const std::string found = findInputFile(file);
  // The file's name is the beginning of the typed text, so its length tells where the layer's part
  // starts.
  return found.empty() ? "" : joined(found, typed.substr(file.size()));
}

}  // namespace vortan
