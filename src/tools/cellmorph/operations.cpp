#include "tools/cellmorph/operations.h"

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/options.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

struct Entry {
  Operation operation;
  void (*run)(const Settings& settings);  // nullptr: not available
  bool writesGrids = false;               // in the format that is asked for or that of the input
};
constexpr bool grids = true;

// In the order in which they are tried.
constexpr Entry entries[] = {
    {Operation::maximum, extremes, grids},          // -max
    {Operation::minimum, extremes, grids},          // -min
    {Operation::convertLayers, convertLayers},      // -conv-gis
    {Operation::convert, convertGrids, grids},      // -conv
    {Operation::difference, difference, grids},     // -dif
    {Operation::count, countWetCells},              // -count, also with -cd
    {Operation::cutOff, cutOff, grids},             // -cd
    {Operation::transform, transform, grids},       // -trans_m, -trans_c
    {Operation::floodExtent, floodExtent, grids},   // -fe
    {Operation::fuzzy, fuzzyMap, grids},            // -fuzzy
    {Operation::resize, resize, grids},             // -resize
    {Operation::classify, classify, grids},         // -classify
    {Operation::histogram, histogram},              // -histogram
    {Operation::calibration, calibrationPoints},    // -cp
    {Operation::longProfile, longProfiles},         // -lp
    {Operation::breaklines, breaklineElevations},   // -brkline
    {Operation::linesToPolygons, linesToPolygons},  // -linetopolygon
    {Operation::crossSections, nullptr},            // -xs
    {Operation::channels, nullptr},                 // -egc
    {Operation::nodalAreas, nodalAreas},            // -na
    {Operation::multiply, multiply, grids},         // -multiply
    {Operation::points, gridPoints},                // -xyz
    {Operation::trim, trim, grids},                 // -trim
    {Operation::damages, nullptr},                  // -damages
    {Operation::rainfall, nullptr},                 // -rf
    {Operation::remap, nullptr},                    // -remap
    {Operation::statistics, statistics, grids},     // -stat...
};

}  // namespace

void runOperation(const Settings& settings) {
  for (const Entry& entry : entries) {
    if (!settings.asksFor(entry.operation)) continue;
    if (!entry.run)
      failRun(joined("ERROR - Option -", optionOf(entry.operation),
                     " is not available in this version."));
    if (entry.writesGrids) checkOutputFormat(settings);
    entry.run(settings);
    return gridCloseAll();
  }
}

}  // namespace vortan::cellmorph
