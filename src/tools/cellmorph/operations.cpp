/*
 * Ties each operation to the function that carries it out and to the rule by which its grids are
 * named. runOperation goes down the table and takes the first entry that the settings ask for. It
 * then completes the settings in two steps, creation arguments first and files second, before the
 * operation sees them. Open grids are closed once the operation has returned.
 */
#include "tools/cellmorph/operations.h"

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "tools/cellmorph/creation_args.h"
#include "tools/cellmorph/run_files.h"

namespace vortan::cellmorph {
namespace {

using enum OutputRule::Inputs;
using enum OutputRule::NameLine;

// How those that write grids name them.
constexpr OutputRule largest = {
    .suffix = "(maxmax)", .others = "_src", .inputs = any, .formatAdvice = true};
constexpr OutputRule smallest = {
    .suffix = "(minmin)", .others = "_src", .inputs = any, .formatAdvice = true};
// The names come from a function instead of a suffix, since these grids are copies of their
// inputs.
constexpr OutputRule converted = {.name = convertedName, .areCopies = true, .nameLine = none};
constexpr OutputRule differences = {.name = differenceName, .others = "_wd", .inputs = two};
constexpr OutputRule kept = {
    .name = cutOffName, .inputs = two, .nameLine = specified, .formatAdvice = true};
constexpr OutputRule transformed = {.suffix = "_trans", .formatAdvice = true};
constexpr OutputRule extent = {.suffix = "_extent"};
constexpr OutputRule shares = {.suffix = "_fuzzy", .inputs = any};
constexpr OutputRule resized = {.name = resizedName};
constexpr OutputRule classified = {.suffix = "_classified"};
constexpr OutputRule products = {.name = productName, .inputs = two, .nameLine = specified};
// A name without an extension becomes a TIF here instead of following the first input.
constexpr OutputRule sorted = {
    .suffix = "_xyz_to_grid", .usualFormat = GRID_FORMAT_TIF, .nameLine = specified};
constexpr OutputRule trimmed = {.nameLine = none, .formatAdvice = true};  // names its grids itself
constexpr OutputRule statistic = {
    .others =
        "_Min_Val _Min_Src _Max_Val _Max_Src _Rank#_Val _Rank#_Src _Median_Val _Median_Src "
        "_Mean_Val _Mean_Src _Frac_Wet",
    .inputs = any,
    .fileSuffixes = "_stats",
    .nameLine = none};
// Takes the format from the DEM grid in the settings, not from an input.
constexpr OutputRule remapped = {.others = "_remap _remap_h _remap_d _h_IDW _d2_iter#",
                                 .fileSuffixes = "_remap _working _working_iter",
                                 .ground = &Settings::demGrid,
                                 .nameLine = none};

// Holds a pointer to its rule, so the rules must outlive the table; as constants at namespace
// scope they do.
struct Entry {
  Operation operation;
  void (*run)(const Settings& settings);
  const OutputRule* outputs = nullptr;  // nullptr: it writes no grids
};

// In the order in which they are tried.
constexpr Entry entries[] = {
    {Operation::maximum, extremes, &largest},
    {Operation::minimum, extremes, &smallest},
    {Operation::convertLayers, convertLayers},
    {Operation::convert, convertGrids, &converted},
    {Operation::difference, difference, &differences},
    {Operation::count, countWetCells},  // also with -cd
    {Operation::cutOff, cutOff, &kept},
    {Operation::transform, transform, &transformed},
    {Operation::floodExtent, floodExtent, &extent},
    {Operation::fuzzy, fuzzyMap, &shares},
    {Operation::resize, resize, &resized},
    {Operation::classify, classify, &classified},
    {Operation::histogram, histogram},
    {Operation::calibration, calibrationPoints},
    {Operation::longProfile, longProfiles},
    {Operation::breaklines, breaklineElevations},
    {Operation::linesToPolygons, linesToPolygons},
    {Operation::crossSections, crossSections},
    {Operation::channels, channels},
    {Operation::nodalAreas, nodalAreas},
    {Operation::multiply, multiply, &products},
    {Operation::points, gridPoints, &sorted},
    {Operation::trim, trim, &trimmed},
    {Operation::damages, damages},
    {Operation::rainfall, rainfall},
    {Operation::remap, remap, &remapped},
    {Operation::statistics, statistics, &statistic},
};

}  // namespace

// Takes its own copy of the settings, because the steps below change it. When no entry is asked
// for, it returns without doing anything.
void runOperation(Settings settings) {
  for (const Entry& entry : entries) {
    // The order of the table decides between several requests: with both maximum and multiply
    // asked for, only maximum runs.
    if (!settings.asksFor(entry.operation)) continue;
    readCreationArgs(settings);
    // Gets nullptr for an operation that writes no grids. It has to come before the run, which
    // receives the settings as const.
    settleFiles(settings, entry.outputs);
    entry.run(settings);
    // Leaves the loop as well, so at most one operation runs in a call.
    return gridCloseAll();
  }
}

}  // namespace vortan::cellmorph
