#include "common/gis/mi.h"

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/earlier_results.h"
#include "common/gis/mif.h"
#include "common/gis/projection.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

MifFiles openMifFiles(std::string_view name, LayerMode mode) {
  name = strTrimRight(name);
  const std::string extension = pathExtension(name);
  const bool isNamed = extension == ".mif" || extension == ".mid";
  const std::string stem = isNamed ? pathStripExtension(name) : std::string(name);
  if (mode == LayerMode::output) {
    const std::string mif = claimOutputName(stem + ".mif", whyLayerStays);
    return {OpenFile("O ", mif), OpenFile("O ", pathStripExtension(mif) + ".mid")};
  }
  InputText mif(extension == ".mif" ? std::string(name) : stem + ".mif");
  InputText mid(pathStripExtension(mif->name()) + ".mid");  // the user may have named another
  return {std::move(mif), std::move(mid)};
}

void warnOfMissingHeader(std::string_view name, std::string_view routine) {
  warnAndPause(
      joined("WARNING 0307 - No MI Projection or mif header file ", strTrim(name), " found."),
      joined("          Non-Earth Coordinates will be used.  [", routine, "]"));
}

std::string miReadCoordSysLine(std::string_view fileName) {
  const std::string name = findInputFile(fileName);
  if (name.empty()) {
    printLine();
    warnOfMissingHeader(fileName, "miReadCoordSysLine");
    return std::string(nonEarthCoordSys);
  }
  InputText file(name);
  const std::string line = mifFindCoordSysLine(*file);
  file.close();
  Box bounds;
  miReadBounds(line, bounds);
  return line.empty() ? std::string(nonEarthCoordSys) : line;
}

void miReadBounds(std::string_view coordSys, Box& bounds) {
  constexpr std::string_view word = "Bounds (";  // 0, 0) (100, 200)
  const std::size_t at = coordSys.find(word);
  if (at == coordSys.npos) return;
  if (!mifReadBounds(coordSys.substr(at + word.size()), bounds))
    failRun("ERROR 0311 - Could not read XY Bounds in MI Projection Line.", coordSys);
}

}  // namespace vortan
