#include "tools/cellmorph/operations.h"

#include "common/gis/exits.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/options.h"

namespace vortan::cellmorph {
namespace {

struct Entry {
  Operation operation;
  void (*run)(const Settings& settings);  // nullptr: not available
};

// In the order in which they are tried.
constexpr Entry entries[] = {
    {Operation::maximum, extremes},                 // -max
    {Operation::minimum, extremes},                 // -min
    {Operation::convertLayers, convertLayers},      // -conv-gis
    {Operation::convert, convertGrids},             // -conv
    {Operation::difference, difference},            // -dif
    {Operation::count, countWetCells},              // -count, also with -cd
    {Operation::cutOff, cutOff},                    // -cd
    {Operation::transform, transform},              // -trans_m, -trans_c
    {Operation::floodExtent, floodExtent},          // -fe
    {Operation::fuzzy, fuzzyMap},                   // -fuzzy
    {Operation::resize, resize},                    // -resize
    {Operation::classify, classify},                // -classify
    {Operation::histogram, histogram},              // -histogram
    {Operation::calibration, calibrationPoints},    // -cp
    {Operation::longProfile, longProfiles},         // -lp
    {Operation::breaklines, breaklineElevations},   // -brkline
    {Operation::linesToPolygons, linesToPolygons},  // -linetopolygon
    {Operation::crossSections, nullptr},            // -xs
    {Operation::channels, nullptr},                 // -egc
    {Operation::nodalAreas, nodalAreas},            // -na
    {Operation::multiply, multiply},                // -multiply
    {Operation::points, gridPoints},                // -xyz
    {Operation::trim, trim},                        // -trim
    {Operation::damages, nullptr},                  // -damages
    {Operation::rainfall, nullptr},                 // -rf
    {Operation::remap, nullptr},                    // -remap
    {Operation::statistics, statistics},            // -stat...
};

}  // namespace

void runOperation(const Settings& settings) {
  for (const Entry& entry : entries) {
    if (!settings.asksFor(entry.operation)) continue;
    if (!entry.run)
      endRunWithMessage(joined("ERROR - Option -", optionOf(entry.operation),
                               " is not available in this version."));
    entry.run(settings);
    return gridCloseAll();
  }
}

}  // namespace vortan::cellmorph
