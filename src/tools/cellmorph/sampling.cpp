#include "tools/cellmorph/sampling.h"

#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/angles.h"
#include "common/geometry/lines.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "tools/cellmorph/cells.h"

namespace vortan::cellmorph {

Point cellCentre(const GridHeader& grid, Cell cell) {
  return {grid.xll + (static_cast<double>(cell.column) + 0.5) * grid.dx,
          grid.yll + (static_cast<double>(cell.row) + 0.5) * grid.dx};
}

Lattice latticeOf(const GridHeader& grid, double place) {
  return {{grid.xll, grid.yll}, grid.dx, grid.dx, grid.rows, grid.columns, place};
}

bool liesInGrid(std::span<const Point> ring, const GridHeader& grid) {
  const Box area{0, static_cast<double>(grid.columns), 0, static_cast<double>(grid.rows)};
  return area.holds(boxInCells(latticeOf(grid, Lattice::upperRightCorner), ring));
}

bool meetsGrid(std::span<const Point> ring, const GridHeader& grid) {
  const Box box = boxInCells(latticeOf(grid, Lattice::upperRightCorner), ring);
  return box.minX < static_cast<double>(grid.columns) && box.maxX > 0 &&
         box.minY < static_cast<double>(grid.rows) && box.maxY > 0;
}

std::array<Point, 13> searchPolygon(Point centre, float radius) {
  std::array<Point, 13> ring;
  for (std::size_t i = 0; i < 12; ++i) {
    const float bearing = 30 * static_cast<float>(i);
    ring[i] = {centre.x + radius * sinDegrees(bearing), centre.y + radius * cosDegrees(bearing)};
  }
  ring[12] = ring[0];
  return ring;
}

template <typename Real>
std::vector<Point> withVerticesInserted(std::span<const Point> line, Real spacing,
                                        std::int64_t number) {
  constexpr double most = 1e7;
  double count = 0;
  for (std::size_t v = 1; v < line.size(); ++v) {
    count += 1 + verticesBetween(line[v - 1], line[v], spacing);
    if (!(count < most))
      failRun(joined("ERROR - A spacing of ", strFromReal(static_cast<float>(spacing)),
                     " gives too many vertices before vertex ",
                     strFromInt(static_cast<std::int64_t>(v + 1)), " of line ",
                     strFromInt(number)));
  }
  return insertVertices(line, spacing);
}
template std::vector<Point> withVerticesInserted(std::span<const Point>, float, std::int64_t);
template std::vector<Point> withVerticesInserted(std::span<const Point>, double, std::int64_t);

Transect::Transect(Point from, float lineDirection, const GridHeader& grid)
    : origin(from),
      cosine(cosDegrees(lineDirection + 90)),
      sine(sinDegrees(lineDirection + 90)),
      step(grid.dx) {}

Point Transect::at(std::int64_t sample) const {
  const auto steps = static_cast<double>(sample);
  return {origin.x + steps * step * cosine, origin.y + steps * step * sine};
}

Samples Transect::within(const GridHeader& grid, Samples samples) const {
  auto first = static_cast<double>(samples.first), last = static_cast<double>(samples.last);
  const auto clip = [&](double start, double perSample, double low, std::int64_t cells) {
    if (perSample == 0) return;
    const double high = low + static_cast<double>(cells + 1) * grid.dx;
    const auto [from, to] = std::minmax({(low - start) / perSample, (high - start) / perSample});
    first = std::max(first, std::floor(from));
    last = std::min(last, std::ceil(to));
  };
  clip(origin.x, step * cosine, grid.xll, grid.columns);
  clip(origin.y, step * sine, grid.yll, grid.rows);
  if (!(first <= last)) return {0, -1};
  return {static_cast<std::int64_t>(first), static_cast<std::int64_t>(last)};
}

std::int64_t samplesTo(float distance, const GridHeader& grid) {
  return std::max<std::int64_t>(-1, cellNumber(cellsTo(distance, grid) + 1));
}

}  // namespace vortan::cellmorph
