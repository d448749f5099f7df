#include "tools/cellmorph/sampling.h"

#include <cmath>

#include "common/files/run.h"
#include "common/geometry/angles.h"
#include "common/geometry/measures.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"

namespace vortan::cellmorph {

Grid readInputGrid(const Settings& settings) {
  printLine("\nLoading grid data...");
  Grid grid = readGrid(settings.inputFiles[0],
                       {.memoryFor = {"storing input grid"}, .announcement = "Reading data..."});
  printLine("   Done.");
  return grid;
}

void requireOneGrid(const Settings& settings) {
  if (settings.inputFiles.size() > 1) failRun("ERROR - Only one input grid file supported.");
}

Point cellCentre(const GridHeader& grid, Cell cell) {
  return {grid.xll + (static_cast<double>(cell.column) + 0.5) * grid.dx,
          grid.yll + (static_cast<double>(cell.row) + 0.5) * grid.dx};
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

std::vector<Point> insertVertices(std::span<const Point> line, float spacing) {
  std::vector<Point> result;
  for (std::size_t i = 0; i + 1 < line.size(); ++i) {
    const Point a = line[i], b = line[i + 1];
    result.push_back(a);
    const float length = point_distance(a, b);
    if (spacing <= 0 || length <= spacing) continue;
    const double added = std::floor(static_cast<double>(length) / spacing);
    for (double n = 1; n <= added; ++n) {
      const double part = n / (added + 1);
      result.push_back({a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part});
    }
  }
  if (!line.empty()) result.push_back(line.back());
  return result;
}

float directionAt(std::span<const Point> line, std::size_t vertex) {
  const Point from = line[vertex == 0 ? 0 : vertex - 1];
  const Point to = line[vertex + 1 == line.size() ? vertex : vertex + 1];
  return atan2Degrees(to.y - from.y, to.x - from.x);
}

bool isDuplicateVertex(std::span<const Point> line, std::size_t vertex) {
  return vertex > 0 && vertex + 1 < line.size() &&
         point_distance(line[vertex - 1], line[vertex]) < 0.0001f;
}

Transect::Transect(Point from, float direction, const GridHeader& grid)
    : origin(from), cosine(cosDegrees(direction)), sine(sinDegrees(direction)), step(grid.dx) {}

Point Transect::at(int sample) const {
  return {origin.x + sample * step * cosine, origin.y + sample * step * sine};
}

}  // namespace vortan::cellmorph
