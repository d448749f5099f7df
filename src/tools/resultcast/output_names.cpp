#include "tools/resultcast/output_names.h"

#include <algorithm>
#include <cmath>

#include "common/files/paths.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::resultcast {
namespace {

// "_g005"; "" where outputs have no grid or names leave it out.
std::string gridSizeSuffix(const CAST_OPTIONS& options) {
  if (!options.writesGrids() || options.suppressGridSize) return "";
  const double size = options.gridSize;
  if (size > 999) return "_g" + strFromIntPadded(std::llround(size), 5);
  if (!(static_cast<float>(size) > 0.999F)) return "_g" + strFromDoubleDp(size, 2);
  if (!(std::fmod(size, 1.0) > 0.001)) return "_g" + strFromIntPadded(std::llround(size), 3);
  const std::int64_t hundredths = std::llround(size * 100);
  return joined("_g", strFromIntPadded(hundredths / 100, 3), ".",
                strFromIntPadded(hundredths % 100, 2));
}

std::string vectorSuffix(const CAST_OPTIONS& options) {
  return options.vectorX ? "_Vx" : options.vectorY ? "_Vy" : options.vectorDirection ? "_Vdir" : "";
}

}  // namespace

std::string_view outputExtension(const CAST_OPTIONS& options) {
  if (options.calibrationPoints || options.longProfiles || options.txtOutput) return "";
  return options.mifOutput ? ".mif" : options.shpOutput ? ".shp" : ".asc";
}

OutputBase outputBase(const CAST_OPTIONS& options, std::size_t outputs) {
  const std::string& name = options.outputName;
  if (name.empty()) return {pathStripExtension(options.input)};
  if (outputs < 2 && !options.allTimes)
    return {withExtension(name, outputExtension(options)), true};
  printLine("\nWARNING - Output filename specified with -tAll, adding output time to filename.");
  constexpr std::string_view extensions[] = {".mif", ".mid", ".shp", ".asc"};
  const bool hasExtension =
      std::ranges::find(extensions, pathExtension(name)) != std::end(extensions);
  return {hasExtension ? pathStripExtension(name) : name};
}

std::string build_output_name(const CAST_OPTIONS& options, const OutputNameParts& parts) {
  const std::string size = gridSizeSuffix(options);
  return joined(parts.base, parts.sizeFirst ? size : "", parts.time,
                parts.isVector ? vectorSuffix(options) : "", parts.sizeFirst ? "" : size,
                outputExtension(options));
}

}  // namespace vortan::resultcast
