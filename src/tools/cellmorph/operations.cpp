#include "tools/cellmorph/operations.h"

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

struct Entry {
  std::string_view option;  // that chooses it
  Operation operation;
  void (*run)(const Settings& settings);  // nullptr: not available
  bool writesGrids = false;               // in the format that is asked for or that of the input
};
constexpr bool grids = true;

// In the order in which they are tried.
constexpr Entry entries[] = {
    {"max", Operation::maximum, extremes, grids},
    {"min", Operation::minimum, extremes, grids},
    {"conv-gis", Operation::convertLayers, convertLayers},
    {"conv", Operation::convert, convertGrids, grids},
    {"dif", Operation::difference, difference, grids},
    {"count", Operation::count, countWetCells},  // also with -cd
    {"cd", Operation::cutOff, cutOff, grids},
    {"trans_m", Operation::transform, transform, grids},
    {"fe", Operation::floodExtent, floodExtent, grids},
    {"fuzzy", Operation::fuzzy, fuzzyMap, grids},
    {"resize", Operation::resize, resize, grids},
    {"classify", Operation::classify, classify, grids},
    {"histogram", Operation::histogram, histogram},
    {"cp", Operation::calibration, calibrationPoints},
    {"lp", Operation::longProfile, longProfiles},
    {"brkline", Operation::breaklines, breaklineElevations},
    {"linetopolygon", Operation::linesToPolygons, linesToPolygons},
    {"xs", Operation::crossSections, nullptr},
    {"egc", Operation::channels, nullptr},
    {"na", Operation::nodalAreas, nodalAreas},
    {"multiply", Operation::multiply, multiply, grids},
    {"xyz", Operation::points, gridPoints},
    {"trim", Operation::trim, trim, grids},
    {"damages", Operation::damages, nullptr},
    {"rf", Operation::rainfall, nullptr},
    {"remap", Operation::remap, nullptr},
    {"stat", Operation::statistics, statistics, grids},
};

}  // namespace

void runOperation(const Settings& settings) {
  for (const Entry& entry : entries) {
    if (!settings.asksFor(entry.operation)) continue;
    if (!entry.run)
      failRun(joined("ERROR - Option -", entry.option, " is not available in this version."));
    if (entry.writesGrids) checkOutputFormat(settings);
    entry.run(settings);
    return gridCloseAll();
  }
}

}  // namespace vortan::cellmorph
