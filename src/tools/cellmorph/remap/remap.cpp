// The run of -remap.
#include "tools/cellmorph/remap/remap.h"

#include <algorithm>
#include <set>
#include <span>
#include <utility>

#include "common/files/one_by_one.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/cells.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/run_files.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {
namespace {

// Whatever is not inverse distance goes by triangles, here as in all choices below.
bool usesDistance(const Settings& settings) { return settings.interpolation == Interpolation::idw; }

void showInputs(const Settings& settings) {
  printLine("   Water Level Grid: ", settings.waterLevelGrid);
  printLine("   High Res DEM:     ", settings.demGrid);
  if (!settings.extentGrid.empty()) {
    printLine("   Max Extent Grid:  ", settings.extentGrid);
    if (!usesDistance(settings))
      printLine("WARNING - The maximum extent is used with IDW interpolation only.");
  }
  // The first input is the water level grid itself, so there must be at least one.
  const std::span further = std::span(settings.inputs).subspan(1);
  printLine("   Number of grids to remap without interporation:  ",
            strFromInt(std::ssize(further)));
  for (const DataName& name : further) printLine("   ", name.text());
  // The limit concerns the message only; readLevels adds the freeboard whatever its size.
  if (settings.freeboard > 0.001F)
    printLine("\nAdding user specified freeboard of: ", strFromReal(settings.freeboard));
}

Grid readLevels(const Settings& settings) {
  Grid levels = readGrid(settings.inputs.front(), {.memoryFor = {"storing water levels"},
                                                   .announcement = "Reading WL data"});
  printLine("Adding freeboard and setting wet/dry flags for modelled grid...");
  // Added before anything is derived from the levels, so the extent, the interpolated levels and
  // the depths all include it. With a freeboard of 0.5, a level of 10 becomes 10.5 throughout.
  for (float& level : levels.values) level += settings.freeboard;
  printLine("   Done.");
  return levels;
}

// Where the model's cells may get levels and values that they don't have.
CellFlags extentOf(const Settings& settings, const Grid& levels) {
  if (!usesDistance(settings)) {
    // One and a half cells reach the neighbours at the sides (1) and at the corners (1.41), but
    // none two cells away. These are the cells that remap_neighbourhood fills. By triangles, the
    // flags serve only the further grids.
    const float neighbours = static_cast<float>(levels.dx) * 1.5F;
    printLine("Setting extent flags for tin interporation ", strFromReal(neighbours));
    return remap_buffer_cells(levels, neighbours);
  }
  // An extent grid takes precedence over a buffer distance. If both are given, the distance still
  // limits the outward steps in byDistance.
  if (!settings.extentGrid.empty()) {
    printLine("\nChecking water level and maximum extent grids match...");
    const Grid extent = readGrid(settings.extentGrid,
                                 {.announcement = "Reading max extent data", .matching = &levels});
    printLine("Setting maximum extent flags based on maximum modelled grid...");
    CellFlags flags(extent.values.size());
    // Only tells where levels may be filled in. Cells of the model that have a level keep it even
    // outside this extent.
    std::ranges::transform(extent.values, flags.begin(), hasValue);
    printLine("   Done.");
    return flags;
  }
  if (settings.bufferDistance) {
    printLine("Setting maximum extent flags based on buffer distance of ",
              strFromReal(*settings.bufferDistance));
    return remap_buffer_cells(levels, *settings.bufferDistance);
  }
  warnAndPause(
      "WARNING - Maximum extent not limited by buffer distance or specified extent, processing may "
      "be slow.");
  // With every flag set, remap_idw searches neighbours for each cell without data, however far
  // away they are.
  return CellFlags(levels.values.size(), 1);
}

// In formats with layers, what is kept of the way to the result lies in another file.
void writeStep(const Settings& settings, const GridHeader& header, std::string_view suffix,
               std::string_view file, std::span<float> values) {
  // Named after the water level grid, not after the output, but in the format of the output.
  const DataName name = inFormat(settings.inputs.front(), *settings.outputFormat);
  writeGrid(settings, name.with(suffix).inFile(file), header, values);
}

// ---- The two methods

void announceRows(const GridHeader& grid) {
  printLine("Total rows: ", strFromInt(grid.rows), "\nProcessing row:");
}

GridCells byTriangles(const Grid& levels, const Grid& ground) {
  printLine("\nExtending flood extent by one cell.");
  announceRows(levels);
  // A copy, because levelsByTriangles needs the levels as they were next to the extended ones.
  Grid extended = levels;
  extended.values = remap_neighbourhood(levels);
  printLine("   Done.");
  printLine("\nBeginning TIN interpolation.");
  announceRows(ground);
  return levelsByTriangles(levels, extended, ground);
}

// Any number below 1 counts as not specified.
std::int64_t pointsOf(const Settings& settings) {
  constexpr int usual = 12;
  if (settings.idwPoints >= 1) {
    printLine("\nUsing specified number of points for IDW interpolation of ",
              strFromInt(settings.idwPoints));
    return settings.idwPoints;
  }
  printLine("\nMax number of points for IDW interpolation not specified, defaulting to ",
            strFromInt(usual));
  return usual;
}

// Both must have the same cells in the same order. Levels of dry cells are lost for good, so this
// may be done to the running levels only after the last step.
void keepWet(GridCells& levels, const UnsetVector<std::uint8_t>& isWet) {
  forRanges(std::ssize(levels), [&](std::int64_t from, std::int64_t to) {
    for (auto cell = static_cast<std::size_t>(from); cell < static_cast<std::size_t>(to); ++cell)
      if (!isWet[cell]) levels[cell] = noValue;
  });
}

// Works in three stages: levels are filled in on the model's cells within the extent, then
// interpolated at the cells of the ground, and finally water spreads from the wet cells to others
// that have a level. Cells that it doesn't reach lose their level at the end.
GridCells byDistance(const Settings& settings, const Grid& levels, const CellFlags& extent,
                     const Grid& ground) {
  const std::int64_t points = pointsOf(settings);
  printLine("\nBeginning IDW interpolation, this may take a while.");
  announceRows(levels);
  Grid extended = levels;
  extended.values = remap_idw(levels, extent, points);
  printLine("   Done.");
  // Still on the cells of the model; the steps written further below are on those of the ground.
  writeStep(settings, levels, "_h_IDW", "_working", extended.values);

  printLine("\nInterpolating IDW results to DEM - Row:");
  WetGround wet = levelsByDistance(levels, extended, ground);
  std::int64_t most = 1000;
  if (settings.bufferDistance) {
    const auto cells = static_cast<double>(ground.cellCount());  // no way is longer
    // Limited before the conversion, because a distance too large for the integer type could not
    // be converted. A buffer of 25.5 cells of the ground gives 26 steps.
    most =
        static_cast<std::int64_t>(std::min(cellsTo(*settings.bufferDistance, ground), cells)) + 1;
  }
  printLine("\nExtending extent outward, maximum number of iterations: ", strFromInt(most));
  // All layers of a netCDF file have the same cells.
  const bool isNetcdf = settings.outputFormat->code == GRID_FORMAT_NC;
  runOutward(wet, ground.columns, most, [&](std::int64_t step, std::int64_t count) {
    // Writes steps 100, 200 and so on, so a run that ends earlier leaves none of these grids.
    if (step % 100 == 0) {
      // Cleared in a copy: a dry cell needs its level to become wet in a later step.
      GridCells levelsNow = wet.levels;
      keepWet(levelsNow, wet.isWet);
      writeStep(settings, ground, joined("_d2_iter", strFromInt(step)),
                isNetcdf ? "_working_iter" : "_working", levelsNow);
    }
    printLine("Iteration ", strFromInt(step), " extra wet cells ", strFromInt(count));
  });
  keepWet(wet.levels, wet.isWet);
  // A member is not moved by itself on return, so without this the whole grid would be copied.
  return std::move(wet.levels);
}

// ---- Further grids: hazard, velocity

// As far as its name tells.
std::string_view kindOf(const DataName& grid) {
  // Without the folders, so that a folder with such a part in its name doesn't decide. For
  // example, run_h_010.asc is a level, run_d_010.asc a depth, and a name with both parts counts as
  // a level.
  const std::string name = pathFileName(grid.text());
  return strContainsNoCase(name, "_h_") ? "level" : strContainsNoCase(name, "_d_") ? "depth" : "";
}

// Reads all of it: later on, a broken one would end the run and take those after it along.
void checkGrid(const GridHeader& levels, const DataName& name) {
  printLine("\nChecking grid extent matches water level grid...");
  // Nothing is done with the values: reading them to the end and comparing with the header of the
  // levels is the whole check.
  readInBands(name, levels, [](std::size_t, std::span<const float>) {});
  printLine("    OK.");
}

// Those that can be carried over. The others are noted.
std::vector<DataName> furtherGrids(const Settings& settings, const GridHeader& levels,
                                   OneByOne& inputs) {
  std::vector<DataName> names;
  const DataName& levelGrid = settings.inputs.front();
  for (const DataName& name : std::span(settings.inputs).subspan(1)) {
    // The water level grid given once more is recognised even if its name has no such part.
    const std::string_view kind = name == levelGrid ? "level" : kindOf(name);
    if (!kind.empty()) {
      printLine("Skipping water ", kind, " grid: ", name.text());
      continue;
    }
    // The name is added after the check and in the same call, so a grid that fails it is not
    // carried over.
    inputs.convert(name.text(), [&] {
      checkGrid(levels, name);
      names.push_back(name);
    });
  }
  return names;
}

// Grids of several folders may have the same name, but not the layers of one file.
void makeUnique(std::string& layer, std::set<std::string>& layers) {
  const std::string wanted = layer;
  // Inserting both tests a name and reserves it. If velocity is wanted three times, the layers
  // become velocity, velocity_2 and velocity_3.
  for (int number = 2; !layers.insert(layer).second; ++number)
    layer = joined(wanted, "_", strFromInt(number));
  if (layer != wanted)
    msgWrite(1, joined("WARNING - Layer ", wanted, " is there already. This one is ", layer));
}

// Both replace older ones, or none does. The ground becomes the depths.
void writeLevelsAndDepths(const Settings& settings, Grid& ground, GridCells surface) {
  // Has to exist before the first grid is written, and takeNames has to wait until the second one
  // is complete.
  OutputSet outputs;
  writeGrid(settings, settings.output.with("_remap_h"), ground, surface);
  printLine("\nCalculating depths based on interpolated levels - Row:");
  forRanges(ground.cellCount(), [&](std::int64_t from, std::int64_t to) {
    // Works in place to spare a third grid of this size. A level of 5.2 over ground at 4 leaves a
    // depth of 1.2. From here on the ground's heights are gone.
    for (auto cell = static_cast<std::size_t>(from); cell < static_cast<std::size_t>(to); ++cell)
      ground.values[cell] = surface[cell] - ground.values[cell];
  });
  if (std::ranges::none_of(ground.values, hasValue))
    msgWrite(1, "WARNING - No cell of the DEM is wet. Do the grids lie in the same place?");
  // Gives back the memory of the levels, which are on disk by now, before the depths are written.
  surface = {};
  writeGrid(settings, settings.output.with("_remap_d"), ground, ground.values);
  outputs.takeNames();
}

void carryOver(const Settings& settings, const std::vector<DataName>& names,
               const CellFlags& extent, const Grid& depths) {
  std::set<std::string> layers;
  for (const DataName& name : names) {
    printLine("Processing: ", name.text());
    Grid values = readGrid(name, {.announcement = "Reading grid data"});
    printLine("Using wet/dry flags of water level grid...");
    printLine("\nExtending output grid extent to match water level extent.");
    announceRows(values);
    // With one point, a cell within the extent takes the value of its nearest cell with data. The
    // flags fit because checkGrid has compared this grid with the levels.
    values.values = remap_idw(values, extent, 1);
    printLine("\nAssinging nearest grid results to DEM grid locations - Row:");
    // The depths serve as a mask here, so the result covers the same cells as the remapped water.
    GridCells result = nearestValues(values, depths);

    DataName output = inFormat(name, *settings.outputFormat).with("_remap");
    // Formats with layers collect all further grids in the one output file, where names must
    // differ. In others each grid gets a file named after its input.
    if (!output.layer.empty()) {
      makeUnique(output.layer, layers);
      output = {settings.output.file(), output.layer};
    }
    writeGrid(settings, output, depths, result);
  }
}

// Remapped grids are named after the inputs. -out can only choose their format.
void check(Settings& settings) {
  if (settings.waterLevelGrid.empty()) failRun("ERROR - Water level grid is required.");
  if (settings.demGrid.empty()) failRun("ERROR - DEM grid is required.");
  if (settings.outputName.empty()) return;
  // An explicitly given format wins over the one in the name. The name has to be read before
  // ignoreOutputName.
  if (settings.format == 0) settings.format = gridFormatFromName(settings.outputName);
  ignoreOutputName(settings);
}

void run(const Settings& settings) {
  printLine("\n\nProcessing -remap option.");
  showInputs(settings);
  const Grid levels = readLevels(settings);
  OneByOne inputs;
  // Done before the slow interpolation, so that a grid that doesn't fit is noticed early. It needs
  // the header of the levels to compare with.
  const std::vector<DataName> further = furtherGrids(settings, levels, inputs);
  const CellFlags extent = extentOf(settings, levels);

  printLine("Reading DEM header...");
  Grid ground = readGrid(settings.demGrid, {.memoryFor = {"storing DEM", "processing"},
                                            .announcement = "Reading DEM data"});
  ground.projection = gridReadProjection(settings.demGrid);
  // The results are written with the header of the ground, and so take over the marker for missing
  // data from the water level grid.
  ground.noData = levels.noData;

  GridCells surface = usesDistance(settings) ? byDistance(settings, levels, extent, ground)
                                             : byTriangles(levels, ground);
  // Afterwards ground holds depths instead of heights, which is what carryOver expects; the two
  // calls can't be swapped.
  writeLevelsAndDepths(settings, ground, std::move(surface));

  printLine();
  carryOver(settings, further, extent, ground);
  // Comes last, when the grids that passed their check have been written as well.
  inputs.finish(settings.batch, lastWords(settings.timeit));
}

}  // namespace

// The suffixes listed here repeat those that the functions above put into names, with # in place
// of the step number. A new or changed suffix has to be entered in both places.
constexpr Operation operations::remap = {
    .run = run,
    .check = check,
    .gridNames = GridNames{.others = "_remap _remap_h _remap_d _h_IDW _d2_iter#",
                           .fileSuffixes = "_remap _working _working_iter",
                           .ground = &Settings::demGrid,
                           .nameLine = GridNames::unsaid}};

}  // namespace vortan::cellmorph
