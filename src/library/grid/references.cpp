/*
 * Tells grid files, their companion files and netCDF layer references apart by name. The parser
 * splits a reference and reports what the caller can't handle; the completer turns a bare variable
 * name into a full reference, using a default file. Apart from the lookup of a default's format,
 * decisions rest on extensions found in the name itself.
 */
#include "library/grid/references.h"

#include <algorithm>
#include <span>

#include "common/files/paths.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {
namespace {

bool holdsExtension(std::string_view name, std::span<const std::string_view> extensions) {
  // The extension may stand anywhere in the name, so "run.nc >> depth" counts as a grid file as
  // well.
  return std::ranges::any_of(extensions, [name](std::string_view extension) {
    return strContainsNoCase(name, extension);
  });
}

// Returns the parser's error result, so that a caller can report and return in one statement.
int reportReference(std::string_view problem, std::string_view name) {
  msgWrite(1, joined("ERROR ", problem, ": ", strTrim(name)));
  return -1;
}

}  // namespace

bool gridIsGridFileName(std::string_view name) {
  constexpr std::string_view extensions[] = {".asc", ".txt", ".dem",  ".flt",
                                             ".hdr", ".tif", ".gpkg", ".nc"};
  return holdsExtension(name, extensions);
}

std::vector<std::string> gridCompanionFiles(std::string_view name, bool includeName) {
  struct Companions {
    std::string_view extension;
    std::vector<std::string_view> others;
  };
  // Names are only put together here; whether the files exist isn't looked at.
  static const Companions table[] = {{".asc", {".prj"}},
                                     {".txt", {".prj"}},
                                     {".dem", {".prj"}},
                                     {".flt", {".hdr", ".prj"}},
                                     {".hdr", {".flt", ".prj"}}};
  std::vector<std::string> files;
  if (includeName) files.emplace_back(name);
  const std::string extension = pathExtension(name);
  for (const Companions& row : table) {
    if (row.extension != extension) continue;
    for (const std::string_view other : row.others)
      files.push_back(joined(pathStripExtension(name), other));
  }
  return files;
}

int gridParseLayerReference(std::string_view name, DataName& reference, SeveralLayers several) {
  std::string error;
  reference = DataName::read(name, error);
  // The format is tested before the error, so a name of another format gives 0 without a message,
  // even if reading it left an error.
  if (reference.format() != ".nc") return 0;
  if (!error.empty()) {
    msgWrite(1, error);
    return -1;
  }
  if (several == SeveralLayers::allowed) return 1;
  if (reference.layer.find("&&") != std::string::npos)
    return reportReference("0638 - && not supported yet for this input type", name);
  if (strEqualNoCase(reference.layer, "USE ALL"))
    return reportReference("0639 - USE ALL not supported yet for this input type", name);
  return 1;
}

bool gridCompleteLayerReference(std::string& name, std::string_view defaultFile1,
                                std::string_view defaultFile2) {
  constexpr std::string_view extensions[] = {".asc", ".flt",  ".nc",  ".metdesk", ".vgo",
                                             ".wrr", ".grib", ".gis", ".gpkg"};
  if (holdsExtension(name, extensions)) return false;
  // With the name "depth", a blank first default and "run.nc" as the second, the reference is to
  // depth in run.nc. The second default counts only when the first is blank.
  const DataName file(strTrim(strIsBlank(defaultFile1) ? defaultFile2 : defaultFile1),
                      strTrim(pathBaseName(name)));
  if (file.format() != ".nc") return false;
  name = file.text();
  return true;
}

}  // namespace vortan
