// -na: tables of the area below each height, for the storage node of each region of a layer.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/run_files.h"
#include "tools/cellmorph/sampling.h"
#include "tools/cellmorph/tables.h"

namespace vortan::cellmorph {
namespace {

struct RegionValues {
  std::string file;
  float lowest = 0;  // replaces the lowest elevation found, unless it is 0
};

// Tables lie where the run starts, but "..\na\N1.csv" where the model finds it: from the layer's
// folder and in any letter case.
std::string tableOf(const std::string& name, const std::string& layer) {
  const std::string beside = asFileBeside(name);
  if (!beside.starts_with("../") || pathExtension(beside) != ".csv") return asFileBelow(name);
  const std::string table = pathResolve(pathFolder(DataName(layer).stem), beside);
  const std::string found = findCompanion(table);
  return found.empty() ? table : found;
}

// Ten fields between the two belong to the storage node and aren't needed here.
RegionValues readValues(const FeatureReader& regions, const std::string& layer) {
  return {tableOf(regions.name(), layer), regions.number(11).value_or(0)};
}

void requireInside(const GridHeader& grid, std::span<const Point> ring) {
  const Box box = boxInCells(latticeOf(grid, Lattice::upperRightCorner), ring);
  if (box.minX < 1 || box.minY < 1 || box.maxX >= static_cast<double>(grid.columns) ||
      box.maxY >= static_cast<double>(grid.rows))
    failRun("ERROR - Region is outside of DEM.");
}

std::vector<float> elevationsInside(const Grid& grid, std::span<const Point> ring) {
  constexpr std::size_t limit = 10'000'000;
  std::vector<float> values;
  const auto add = [&](std::int64_t row, std::int64_t column) {
    if (values.size() == limit)
      failRun(joined("ERROR - Number of DEM values with polygon exceeds ",
                     strFromInt(static_cast<std::int64_t>(limit))));
    values.push_back(grid.at(row, column));
  };
  forEachCellInside(grid, ring, Lattice::upperRightCorner, add, Edges::facingRight);
  return values;
}

// From just above the lowest elevation to the first height above the highest one, in steps that
// grow with the distance from the bottom.
std::vector<float> heights(float lowest, float highest) {
  // Sums in single precision would drift below elevations that a height equals.
  double height = (std::floor((lowest + 0.002f) * 10) + 1) / 10.0;
  std::vector<float> list{lowest + 0.001f, static_cast<float>(height)};
  struct Stage {
    int steps;
    double step;
    bool endsAtWholeNumber;
  };
  constexpr std::size_t testedFrom = 13;  // heights before this one don't end the stage
  constexpr Stage stages[] = {{20, 0.1, true}, {20, 0.25f, false}, {20, 0.5f, false},
                              {20, 1, false},  {10, 10, false},    {8, 100, false}};
  for (const Stage& stage : stages) {
    for (int i = 0; i < stage.steps; ++i) {
      list.push_back(static_cast<float>(height += stage.step));
      const float rest = std::abs(std::fmod(list.back(), 1.0f));
      if (stage.endsAtWholeNumber && list.size() >= testedFrom && (rest < 0.001f || rest > 0.999f))
        break;
      if (list.back() > highest) return list;
    }
  }
  return list;
}

// The number of elevations at or below each height, at least 1.
std::vector<std::int64_t> cellsBelow(const std::vector<float>& levels,
                                     const std::vector<float>& elevations) {
  std::vector<std::int64_t> counts(levels.size());
  for (const float elevation : elevations)
    ++counts[static_cast<std::size_t>(std::ranges::lower_bound(levels, elevation) -
                                      levels.begin())];
  counts[0] = std::max<std::int64_t>(counts[0], 1);
  std::partial_sum(counts.begin(), counts.end(), counts.begin());
  return counts;
}

void writeTable(const std::string& name, const std::vector<float>& levels,
                const std::vector<std::int64_t>& cells, double cellSize) {
  printLine("Writing nodal-area data to: ", name);
  const int decimals = decimalsFor(cellSize * cellSize, 3);
  OutputTable file(name, R"("Height","Area")");
  for (std::size_t i = 0; i < levels.size(); ++i)
    file->writeLine(recordLine(
        {{levels[i], 8, 3}, {static_cast<double>(cells[i]) * cellSize * cellSize, 20, decimals}}));
  file.close();
}

void run(const Settings& settings) {
  printLine("\nProcessing -na option... ");
  requireOneGrid(settings);
  FeatureReader regions(settings.regionLayer);
  const Grid grid = readInputGrid(settings);

  printLine("\nSearching for region objects...\n");
  for (std::int64_t count = 1; regions.next("R"); ++count) {
    const RegionValues region = readValues(regions, settings.regionLayer);
    printLine("\nRegion ", strFromInt(count), " with ", regions.vertexCount(), " nodes...");
    requireInside(grid, regions.points());
    const std::vector<float> elevations = elevationsInside(grid, regions.points());
    float lowest = 99999, highest = -99999;
    for (const float elevation : elevations) {
      lowest = std::min(lowest, elevation);
      highest = std::max(highest, elevation);
    }
    if (std::abs(region.lowest) > 0.001f) {
      printLine("Using user defined minimum value (skew column)");
      lowest = region.lowest;
    }
    printLine("Found ", strFromInt(std::ssize(elevations)), " DEM values within region.");
    printLine("Elevations range from ", strFromReal(lowest), " to ", strFromReal(highest));
    if (highest - lowest < 0.001f) failRun("ERROR - Maximum value less or equal to minimum value.");
    const std::vector<float> levels = heights(lowest, highest);
    if (highest > levels.back())
      failRun("ERROR - Should not be here. DEM value above maximum.",
              joined("        Region: ", region.file, ". Its table can only reach up to ",
                     strFromReal(levels.back())));
    writeTable(region.file, levels, cellsBelow(levels, elevations), grid.dx);
  }
  regions.checkFound();
}

}  // namespace

constexpr Operation operations::nodalAreas = {.run = run, .check = ignoreOutputName};

}  // namespace vortan::cellmorph
