// Buildings, and the water at each.
#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/box.h"
#include "common/gis/features.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/grid.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/damages/damages.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

constexpr FeatureMessages messages = {
    .otherKind = "WARNING - Object is not a point or region, skipping.",
    .noNumber = "ERROR - Extracting attribute data for GIS object.  Data: "};

void checkVertexCount(const FeatureReader& layer, int maxvertices) {
  if (std::cmp_less_equal(gisVertexCount(layer.object()), maxvertices)) return;
  failRun(joined("ERROR - Region objects contains too many vertices. Maximum vertices in a single "
                 "region: ",
                 strFromInt(maxvertices)),
          "   This can be specified with Maximum Vertices == <maximum vertices> in the .dmg file.");
}

BUILDING_TYPE readBuilding(const FeatureReader& layer, const std::vector<CURVE_TYPE>& curves) {
  constexpr std::size_t attributes = 4;
  const auto refuse = [&] { failRun(messages.noNumber, recordLine(layer.record())); };
  if (layer.fields().size() < attributes) refuse();
  const std::string curveName = layer.text(0);
  const std::size_t curve = curveNamed(curves, curveName);
  if (curve == curves.size())
    failRun(joined("ERROR - Unable to find ", curveName, " in damage curves."));
  const std::optional<float> ffl = layer.number(2);
  if (!ffl || !std::isfinite(*ffl)) refuse();
  const float multiplier = layer.number(3).value_or(0);
  return {layer.points(), curve, layer.text(1), *ffl, multiplier > 0.0001F ? multiplier : 1, {}};
}

// ---- The water at a building

struct Sample {
  float level = noValue;
  bool isOutside = false;  // of the grid
};

Sample levelAtPoint(const Grid& grid, Point p) {
  const Cell cell = cellWithNearestCorner(grid, p.x, p.y);
  if (!holdsCell(grid, cell)) return {.isOutside = true};
  return {grid.at(cell.row, cell.column)};
}

Sample levelAtOutline(const Grid& grid, std::span<const Point> ring, InspectionMethod method,
                      CellFinder& finder) {
  if (!liesInGrid(ring, grid)) return {.isOutside = true};
  const std::span<const CellRun> cells = finder.grid_inside_polygon({ring});
  if (cells.empty()) {  // a small house between the corners of large cells
    const Box box = boxAround(ring);
    return levelAtPoint(grid, {(box.minX + box.maxX) / 2, (box.minY + box.maxY) / 2});
  }

  float highest = noValue;
  double sum = 0;
  std::int64_t count = 0;
  for (const CellRun& run : cells)
    for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column) {
      const float level = grid.at(run.row, column);
      if (!hasValue(level)) continue;
      if (!(highest >= level)) highest = level;
      sum += level;
      ++count;
    }
  if (count == 0 || method == InspectionMethod::maximum) return {highest};
  return {static_cast<float>(sum / static_cast<double>(count))};
}

}  // namespace

void dmg_read_buildings(const DamagesStudy& study, const std::string& layerName,
                        std::vector<BUILDING_TYPE>& buildings) {
  printLine("Read building data from GIS...");
  FeatureReader layer(layerName, messages);
  while (layer.next("PR")) {
    const std::string number = strFromInt(std::ssize(buildings) + 1);
    if (layer.letter() == 'P') {
      printLine("Building ", number, " is a point.");
    } else {
      checkVertexCount(layer, study.maxvertices);
      printLine("Building ", number, " is a polygon with ", layer.vertexCount(), " nodes.");
    }
    buildings.push_back(readBuilding(layer, study.curves));
  }
  printLine("\n Finished reading building data.");
}

float dmg_curve_value(const CURVE_TYPE& curve, float depth) {
  const auto& [name, x, y] = curve;
  if (depth <= x.front()) return y.front();
  if (depth >= x.back()) {
    printLine("Depth exceeds highest value in curve.");
    return y.back();
  }
  const auto i = static_cast<std::size_t>(std::ranges::upper_bound(x, depth) - x.begin());
  return y[i - 1] + (y[i] - y[i - 1]) * (depth - x[i - 1]) / (x[i] - x[i - 1]);
}

void dmg_calc_res(const DamagesStudy& study, const DMG_RESULT_TYPE& result,
                  std::vector<BUILDING_TYPE>& buildings) {
  constexpr float dry = -99;  // a depth below every curve
  printLine("\nLoading grid data...");
  const Grid grid = readGrid(
      result.name, {.memoryFor = {"storing input grid"}, .announcement = "Reading data..."});
  printLine("   Done.");

  std::vector<Sample> samples(buildings.size());
  forRanges(std::ssize(buildings), [&](std::int64_t from, std::int64_t to) {
    CellFinder finder(latticeOf(grid, Lattice::upperRightCorner), Edges::facingRight);
    for (auto i = static_cast<std::size_t>(from); std::cmp_less(i, to); ++i) {
      const BUILDING_TYPE& building = buildings[i];
      samples[i] = building.isPoint() ? levelAtPoint(grid, building.points[0])
                                      : levelAtOutline(grid, building.points, study.method, finder);
    }
  });

  bool hasOutlineOutside = false;
  for (std::size_t i = 0; i < buildings.size(); ++i) {
    BUILDING_TYPE& building = buildings[i];
    const auto [level, isOutside] = samples[i];
    if (isOutside) {
      printLine("\nWARNING - ", building.isPoint()
                                    ? "Building is outside grid area."
                                    : "Polygon partially or fully outside of results grid.");
      printLine("   Building ", strFromInt(static_cast<std::int64_t>(i) + 1), ": ",
                building.prop_id);
      hasOutlineOutside |= !building.isPoint();
    }
    const float depth = hasValue(level) ? level - building.ffl : dry;
    building.damage.push_back(dmg_curve_value(study.curves[building.curve], depth) *
                              building.multiplier);
  }
  if (hasOutlineOutside) ENTEX_PAUSE();
  printLine("\nDeallocating grid memory.");
}

}  // namespace vortan::cellmorph
