// Rain by polygons: a cell has the rain of the polygon that holds its centre.
#include <algorithm>

#include "common/files/run.h"
#include "common/geometry/polygon.h"
#include "host/console.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/rainfall/rainfall.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

// A polygon without a name has the rain of the point that it holds.
RF_POINT_TYPE pointInside(const std::vector<RF_POINT_TYPE>& points, std::span<const Point> ring) {
  // If several points lie inside, the last one counts, after a warning for each further one.
  const RF_POINT_TYPE* found = nullptr;
  for (const RF_POINT_TYPE& point : points) {
    if (!inside_polygon(point.place, Polygon{ring})) continue;
    if (found) printLine("\nWARNING - More than one rainfall point inside region.");
    found = &point;
  }
  if (!found) failRun("ERROR - No rainfall points inside region.");
  if (found->name.empty()) failRun("ERROR - No Rainfall name for polygon / point.");
  // The copy brings the point's own factors along, in which rf_read_points has already replaced
  // the missing ones.
  return *found;
}

Gauge gaugeOfPolygon(const FeatureReader& layer, const RF_SETTINGS_TYPE& rain) {
  // All points have been read by now, so the order of points and polygons in the control file does
  // not matter. An unnamed polygon loses its own factors to those of the point.
  RF_POINT_TYPE polygon = readRainAttributes(layer);
  if (polygon.name.empty())
    polygon = pointInside(rain.points, layer.points());
  else
    replaceMissingFactors(polygon);
  // The product goes into the first factor, so that writeCells can show it as one number: 0.8 and
  // 1.5 become 1.2 and 1. The rain stays the same.
  polygon.f1 *= polygon.f2;
  polygon.f2 = 1;
  return gaugeOf(polygon, rain.hyetographs);
}

RainfallShares rf_read_polygons(const RF_SETTINGS_TYPE& rain, const GridHeader& grid) {
  RainfallShares result;
  // Every share must start with the weight 0, which marks a cell outside all polygons. There is
  // one share for each cell, the default of perCell.
  result.shares.assign(static_cast<std::size_t>(grid.cellCount()), {});
  CellFinder finder(latticeOf(grid, Lattice::centre));
  for (const std::string& name : rain.polygonLayers) {
    FeatureReader layer(name, rainPolygonMessages);
    while (layer.next("R")) {
      // Taken before the gauge is added, when the size is still the index that it will get.
      const auto gauge = static_cast<std::int32_t>(result.gauges.size());
      result.gauges.push_back(gaugeOfPolygon(layer, rain));
      for (const CellRun& run : finder.grid_inside_polygon({layer.points()}))
        for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column) {
          auto& share = result.shares[static_cast<std::size_t>(run.row * grid.columns + column)];
          // A weight above 0 shows that an earlier polygon holds this cell. The later one replaces
          // it, so the order of layers and features decides.
          if (share.weight > 0) printLine("\nWARNING - Overlapping rainfall areas.");
          share = {gauge, 1};
        }
    }
  }
  return result;
}

// The number of each cell's hyetograph, from 1, and the factor of its polygon.
void writeCells(const Settings& run, const RF_SETTINGS_TYPE& rain, const GridHeader& grid,
                const RainfallShares& cells) {
  // Cells outside all polygons are skipped below and keep noValue in both grids.
  Grid index(grid, noValue), factor(grid, noValue);
  for (std::size_t i = 0; i < cells.shares.size(); ++i) {
    if (cells.shares[i].weight == 0) continue;
    const Gauge& gauge = cells.gauges[static_cast<std::size_t>(cells.shares[i].gauge)];
    index.values[i] = static_cast<float>(gauge.hyetograph + 1);
    factor.values[i] = gauge.f1;
  }
  // The control file's format, even if the run writes its rain grids in another one.
  const GridFormat& format = *gridFormat(rain.grid_format);
  writeGrid(run, inFormat("rf_index", format), index, index.values);
  writeGrid(run, inFormat("rf_fac", format), factor, factor.values);
}

}  // namespace

RainfallShares sharesByPolygon(const Settings& run, const RF_SETTINGS_TYPE& rain,
                               const GridHeader& grid) {
  printLine("\nUsing rainfall polygons.");
  announceMemory("polygons", grid.cellCount() / 125);
  printLine("Searching rainfall control file for polygons: ", run.inputs[0].file());
  RainfallShares shares = rf_read_polygons(rain, grid);
  // Needs the finished gauges, whose first factor holds the whole product.
  writeCells(run, rain, grid, shares);
  printLine("\n Finished reading rainfall polygons.");
  return shares;
}

}  // namespace vortan::cellmorph
