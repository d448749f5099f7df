// -xyz: a grid from a text file of points that lie on a regular lattice.
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/gis/exits.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

struct XyzPoint {
  double x, y;
  float z;
};

struct Lattice {
  double xmin, xmax, ymin, ymax;
  double dx, dy;
};

std::size_t countLines(FileUnit& file) {
  std::size_t count = 0;
  for (std::string_view line; file.readLine(line);) ++count;
  return count;
}

std::vector<XyzPoint> readPoints(const std::string& name) {
  printLine("\nOpening input .xyz file: ", name);
  int unit = 0;
  ENTEX_OPEN_FREE_UNIT(unit, "I ", name);
  FileUnit& file = fileUnit(unit);
  printLine("\nScanning to determine size...");
  const std::size_t count = countLines(file);
  printLine("   Done.\nTotal number of points: ", strFromInt(static_cast<std::int64_t>(count)));

  printLine("\nAllocating memory for processing of input...");
  std::vector<XyzPoint> points;
  points.reserve(count);
  printLine("   Done.\n\nRewinding input file...");
  file.rewind();
  printLine("   Done.");
  std::int64_t number = 0;
  for (std::string_view line; file.readLine(line);) {
    ++number;
    if (strIsBlank(line)) continue;
    XyzPoint point{};
    if (!readFree(line, point.x, point.y, point.z))
      endRunWithMessage(
          joined("ERROR - Reading line number in .xyz file:", " ", strFromInt(number)));
    points.push_back(point);
  }
  ENTEX_CLOSE_UNIT(unit);
  if (points.empty()) endRunWithMessage("ERROR - No points found in .xyz file.");
  return points;
}

constexpr double noSpacing = 9999.0;

// The smallest distance from the first coordinate that is more than `least`. Rounded coordinates
// make it inexact, so it is measured again over ever more steps.
template <typename Coordinate>
double spacing(const std::vector<XyzPoint>& points, Coordinate coordinate, double least) {
  double step = noSpacing;
  double longest = 0.0;
  const auto forDistances = [&](auto use) {
    for (const XyzPoint& point : points)
      use(std::abs(point.*coordinate - points.front().*coordinate));
  };
  forDistances([&](double distance) {
    if (distance > least) step = std::min(step, distance);
    longest = std::max(longest, distance);
  });
  if (step == noSpacing) return step;
  for (double reach = 2.0 * step; reach < 2.0 * longest; reach *= 2.0) {
    double furthest = step;
    forDistances([&](double distance) {
      if (distance <= reach) furthest = std::max(furthest, distance);
    });
    step = furthest / std::round(furthest / step);
  }
  return step;
}

Lattice measure(const std::vector<XyzPoint>& points, double leastSpacing) {
  const auto [west, east] = std::ranges::minmax_element(points, {}, &XyzPoint::x);
  const auto [south, north] = std::ranges::minmax_element(points, {}, &XyzPoint::y);
  return {west->x,
          east->x,
          south->y,
          north->y,
          spacing(points, &XyzPoint::x, leastSpacing),
          spacing(points, &XyzPoint::y, leastSpacing)};
}

void printLattice(const Lattice& lattice) {
  printLine(
      "X Minimum: ", strFromDouble(lattice.xmin), "\nX Maximum: ", strFromDouble(lattice.xmax),
      "\nY Minimum: ", strFromDouble(lattice.ymin), "\nY Maximum: ", strFromDouble(lattice.ymax),
      "\ndx:        ", strFromReal(static_cast<float>(lattice.dx)),
      "\ndy:        ", strFromReal(static_cast<float>(lattice.dy)));
}

std::int64_t steps(double distance, double spacing) {
  return static_cast<std::int64_t>(std::llround(distance / spacing));
}

GridHeader gridOver(const Lattice& lattice) {
  GridHeader header;
  header.rows = steps(lattice.ymax - lattice.ymin, lattice.dy) + 1;
  header.columns = steps(lattice.xmax - lattice.xmin, lattice.dx) + 1;
  header.xll = lattice.xmin - 0.5 * lattice.dx;
  header.yll = lattice.ymin - 0.5 * lattice.dx;
  header.dx = header.dy = lattice.dx;
  return header;
}

// Puts every point into its nearest cell; of points in one place the last one counts. Nothing when
// points of different places share a cell: the lattice is finer than its spacing says. Nor when
// hardly any cell has a point: they are scattered.
std::optional<Grid> xyz_sort_to_grid(const std::vector<XyzPoint>& points, const Lattice& lattice) {
  constexpr double samePlace = 0.001;
  const GridHeader header = gridOver(lattice);
  printLine("number rows: ", strFromInt(header.rows - 1),
            "\nnumber cols: ", strFromInt(header.columns - 1));
  constexpr std::int64_t mostCellsForPoint = 10'000;
  if (header.rows > std::ssize(points) * mostCellsForPoint / header.columns) return std::nullopt;
  printLine("\nAllocating memory for output grid...");
  Grid grid(header, header.noDataValue());
  std::vector<const XyzPoint*> holders(grid.values.size());
  printLine("   Done.\n\nInitialising grids...");
  printLine("\nSorting data into grid...");
  for (const XyzPoint& point : points) {
    const auto cell =
        static_cast<std::size_t>(steps(point.y - lattice.ymin, lattice.dy) * grid.columns +
                                 steps(point.x - lattice.xmin, lattice.dx));
    const XyzPoint* holder = std::exchange(holders[cell], &point);
    if (holder &&
        (std::abs(holder->x - point.x) > samePlace || std::abs(holder->y - point.y) > samePlace))
      return std::nullopt;
    grid.values[cell] = point.z;
  }
  printLine("\n   Done");
  return grid;
}

Lattice findLattice(const std::vector<XyzPoint>& points, double leastSpacing) {
  printLine("\nDeterming extents...");
  const Lattice lattice = measure(points, leastSpacing);
  printLine("   Done");
  printLattice(lattice);
  return lattice;
}

}  // namespace

void gridPoints(const Settings& settings) {
  constexpr double usualLeast = 0.5;
  constexpr double smallestLeast = 0.001;
  printLine("\nProcessing \"-xyz\" option.");
  checkOutputFormat(settings, GRID_FORMAT_TIF);
  const std::string& name = settings.inputFiles.front();
  const std::vector<XyzPoint> points = readPoints(name);

  std::optional<Grid> grid;
  bool isSquare = false;
  for (const double least : {usualLeast, smallestLeast}) {
    const Lattice lattice = findLattice(points, least);
    isSquare = std::abs(lattice.dx - lattice.dy) <= 0.5;
    if (isSquare && lattice.dx != noSpacing) grid = xyz_sort_to_grid(points, lattice);
    if (grid) break;
  }
  if (!isSquare) endRunWithMessage("ERROR - Detected dx and dy not the same.");
  if (!grid) endRunWithMessage("ERROR - No regular spacing found between the points.");

  GridOutputs outputs(settings, *grid, pathStripExtension(name) + "_xyz_to_grid",
                      {.name = OutputWords::Name::specified,
                       .formatAdvice = false,
                       .usualFormat = GRID_FORMAT_TIF});
  outputs.write("output", grid->values);
}

}  // namespace vortan::cellmorph
