#include "tools/cellmorph/operations.h"

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/preparation.h"

namespace vortan::cellmorph {
namespace {

using enum OutputRule::Inputs;
using enum OutputRule::NameLine;

// How those that write grids name them.
constexpr OutputRule largest = {
    .suffix = "(maxmax)", .others = "_src", .inputs = any, .formatAdvice = true};
constexpr OutputRule smallest = {
    .suffix = "(minmin)", .others = "_src", .inputs = any, .formatAdvice = true};
constexpr OutputRule converted = {.name = convertedName, .nameLine = none};
constexpr OutputRule differences = {.name = differenceName, .others = "_wd", .inputs = two};
constexpr OutputRule kept = {
    .name = cutOffName, .inputs = two, .nameLine = specified, .formatAdvice = true};
constexpr OutputRule transformed = {.suffix = "_trans", .formatAdvice = true};
constexpr OutputRule extent = {.suffix = "_extent"};
constexpr OutputRule shares = {.suffix = "_fuzzy", .inputs = any};
constexpr OutputRule resized = {.name = resizedName};
constexpr OutputRule classified = {.suffix = "_classified"};
constexpr OutputRule products = {.name = productName, .inputs = two, .nameLine = specified};
constexpr OutputRule sorted = {
    .suffix = "_xyz_to_grid", .usualFormat = GRID_FORMAT_TIF, .nameLine = specified};
constexpr OutputRule trimmed = {.nameLine = none, .formatAdvice = true};  // names its grids itself
constexpr OutputRule statistic = {
    .others =
        "_Min_Val _Min_Src _Max_Val _Max_Src _Rank#_Val _Rank#_Src _Median_Val _Median_Src "
        "_Mean_Val _Mean_Src _Frac_Wet",
    .inputs = any,
    .fileSuffix = "_stats",
    .nameLine = none};

struct Entry {
  std::string_view option;  // that chooses it
  Operation operation;
  void (*run)(const Settings& settings);  // nullptr: not available
  const OutputRule* outputs = nullptr;    // nullptr: it writes no grids
};

// In the order in which they are tried.
constexpr Entry entries[] = {
    {"max", Operation::maximum, extremes, &largest},
    {"min", Operation::minimum, extremes, &smallest},
    {"conv-gis", Operation::convertLayers, convertLayers},
    {"conv", Operation::convert, convertGrids, &converted},
    {"dif", Operation::difference, difference, &differences},
    {"count", Operation::count, countWetCells},  // also with -cd
    {"cd", Operation::cutOff, cutOff, &kept},
    {"trans_m", Operation::transform, transform, &transformed},
    {"fe", Operation::floodExtent, floodExtent, &extent},
    {"fuzzy", Operation::fuzzy, fuzzyMap, &shares},
    {"resize", Operation::resize, resize, &resized},
    {"classify", Operation::classify, classify, &classified},
    {"histogram", Operation::histogram, histogram},
    {"cp", Operation::calibration, calibrationPoints},
    {"lp", Operation::longProfile, longProfiles},
    {"brkline", Operation::breaklines, breaklineElevations},
    {"linetopolygon", Operation::linesToPolygons, linesToPolygons},
    {"xs", Operation::crossSections, crossSections},
    {"egc", Operation::channels, channels},
    {"na", Operation::nodalAreas, nodalAreas},
    {"multiply", Operation::multiply, multiply, &products},
    {"xyz", Operation::points, gridPoints, &sorted},
    {"trim", Operation::trim, trim, &trimmed},
    {"damages", Operation::damages, damages},
    {"rf", Operation::rainfall, rainfall},
    {"remap", Operation::remap, nullptr},
    {"stat", Operation::statistics, statistics, &statistic},
};

}  // namespace

void runOperation(Settings settings) {
  for (const Entry& entry : entries) {
    if (!settings.asksFor(entry.operation)) continue;
    if (!entry.run)
      failRun(joined("ERROR - Option -", entry.option, " is not available in this version."));
    readCreationArgs(settings);
    settleFiles(settings, entry.outputs);
    entry.run(settings);
    return gridCloseAll();
  }
}

}  // namespace vortan::cellmorph
