// Rain by triangles: it changes evenly between the three rainfall points at the corners.
#include <algorithm>
#include <array>
#include <limits>

#include "common/files/run.h"
#include "common/geometry/measures.h"
#include "common/geometry/triangle.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/rainfall/rainfall.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

using Corners = std::array<std::int32_t, 3>;  // numbers of rainfall points, from 0

// Compares the corner with every rainfall point and returns the index of the nearest, counted from
// 0. rf_tin_factors later uses that index on the same rain.points, so the order of the points must
// not change in between.
std::int32_t pointAtCorner(const std::vector<RF_POINT_TYPE>& points, Point corner,
                           double tolerance) {
  float shortest = std::numeric_limits<float>::infinity();
  std::size_t nearest = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const float distance = point_distance(corner, points[i].place);
    // Written as a negation so that a distance that is not a number is passed over too. Of equal
    // distances the first point stays.
    if (!(distance < shortest)) continue;
    shortest = distance;
    nearest = i;
  }
  // Without any points the shortest distance is still infinite, so the run ends here and index 0
  // is not returned for an empty list.
  if (!(shortest < tolerance)) failRun("ERROR - No point found snapped to triangle vertex");
  return static_cast<std::int32_t>(nearest);
}

std::vector<Corners> rf_read_triangles(const RF_SETTINGS_TYPE& rain) {
  constexpr std::size_t cornersOfRing = 4;  // the first one again at the end
  std::vector<Corners> triangles;
  for (const std::string& name : rain.triangleLayers) {
    FeatureReader layer(name, rainPolygonMessages);
    const double tolerance = layer.tolerance(0.001F);
    while (layer.next("R")) {
      // The loop below reads the first three points only; the fourth merely closes the ring.
      if (layer.points().size() != cornersOfRing)
        failRun("ERROR - Polygon object is not a triangle.");
      Corners& corners = triangles.emplace_back();
      for (std::size_t k = 0; k < corners.size(); ++k)
        corners[k] = pointAtCorner(rain.points, layer.points()[k], tolerance);
    }
  }
  // Tested after all layers, so a layer without triangles does no harm while another one has some.
  if (triangles.empty()) failRun("ERROR - No rainfall triangles found.");
  printLine("\n Finished reading rainfall polygons.");
  return triangles;
}

// A little larger, so that a centre on a side that two triangles share lies in both.
std::array<Point, 4> enlarged(const std::array<Point, 3>& corners) {
  // A share of the distance from the middle, not a fixed length: a corner 1000 units away from it
  // moves outward by 0.0015.
  constexpr double by = 1.5e-6;
  const auto [a, b, c] = corners;
  const Point middle{(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3};
  const auto moved = [=](Point p) {
    return Point{p.x + (p.x - middle.x) * by, p.y + (p.y - middle.y) * by};
  };
  return {moved(a), moved(b), moved(c), moved(a)};
}

// Fills the shares and returns the number of each cell's triangle, from 1. Of several triangles the
// last one counts.
GridCells rf_tin_factors(const RF_SETTINGS_TYPE& rain, const GridHeader& grid,
                         const std::vector<Corners>& triangles, RainfallShares& result) {
  constexpr std::size_t progressStep = 10000;
  printLine("\nCalculating grid interpolation factors...");
  print("Element: ");
  // Cells that no triangle covers keep noValue here, and in the shares the default entries that
  // sharesByTriangle has filled in.
  GridCells numbers(static_cast<std::size_t>(grid.cellCount()), noValue);
  // Relative to the grid: large coordinates would cost digits.
  Lattice lattice = latticeOf(grid, Lattice::centre);
  // Belongs together with the subtraction of xll and yll from the corners below. Changing only one
  // of them would shift the triangles against the cells.
  lattice.origin = {};
  CellFinder finder(lattice);
  for (std::size_t t = 0; t < triangles.size(); ++t) {
    if ((t + 1) % progressStep == 0) {
      std::string number;
      appendFixed(number, static_cast<std::int64_t>(t + 1), 9);
      print(number);
    }
    std::array<Point, 3> corners;
    for (std::size_t k = 0; k < 3; ++k) {
      const Point place = rain.points[static_cast<std::size_t>(triangles[t][k])].place;
      corners[k] = {place.x - grid.xll, place.y - grid.yll};
    }
    const auto [a, b, c] = corners;
    // The enlarged triangle only selects the cells to look at. Their shares are computed from the
    // true corners a, b and c.
    for (const CellRun& run : finder.grid_inside_polygon({enlarged(corners)}))
      for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column) {
        const auto of = sharesInside(lattice.point(run.row, column), a, b, c);
        // A cell that is skipped here keeps what an earlier triangle may have written.
        if (!of) continue;
        const auto cell = static_cast<std::size_t>(run.row * grid.columns + column);
        numbers[cell] = static_cast<float>(t + 1);
        // The third weight is what the others leave of 1, so shares of 0.5 and 0.3 give 0.2. The
        // three entries of a cell lie side by side: cell 7 has 21 to 23.
        const float weights[] = {of->a, of->b, 1 - of->a - of->b};
        for (std::size_t k = 0; k < 3; ++k)
          result.shares[3 * cell + k] = {triangles[t][k], weights[k]};
      }
  }
  printLine();
  printLine("Finished calculating grid interpolation factors.");
  return numbers;
}

void writeTriangleNumbers(const Settings& run, const GridHeader& grid, GridCells& numbers) {
  const DataName name = "rf_giit.asc";
  writeGrid(run, name, grid, numbers);
  // The asc grid is written in any case, so a second one is needed only for another format.
  if (run.outputFormat->code != GRID_FORMAT_ASC)
    writeGrid(run, inFormat(name, *run.outputFormat), grid, numbers);
}

}  // namespace

RainfallShares sharesByTriangle(const Settings& run, const RF_SETTINGS_TYPE& rain,
                                const GridHeader& grid) {
  printLine("\nUsing rainfall TIN interpolation.");
  announceMemory("tin interpolation factors", grid.cellCount() / 50);
  announceMemory("storing tin", 36);
  RainfallShares result{.perCell = 3};
  // Must have its full size before rf_tin_factors, which writes by index and never extends it.
  result.shares.assign(static_cast<std::size_t>(3 * grid.cellCount()), {});
  result.gauges = rf_match_hyetographs(rain);
  printLine("Allocating array for storing distances.\n   Done.");
  printLine("Searching rainfall control file for triangles: ", run.inputs[0].file());
  const std::vector<Corners> triangles = rf_read_triangles(rain);
  GridCells numbers = rf_tin_factors(rain, grid, triangles, result);
  printLine("   Done.");
  writeTriangleNumbers(run, grid, numbers);
  return result;
}

}  // namespace vortan::cellmorph
