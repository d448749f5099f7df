#include "tools/resultcast/mesh_grid.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/measures.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "host/threads.h"

namespace vortan::resultcast {
namespace {

constexpr double enlargement = 1e-6;     // so that a centre on a shared side lies in both elements
constexpr std::int64_t batch = 1 << 18;  // triangles that are looked at before their cells are kept

// From `middle` a little farther than the point lies.
Point movedOut(Point point, Point middle, double by = enlargement) {
  return {point.x + (point.x - middle.x) * by, point.y + (point.y - middle.y) * by};
}

Point between(Point a, Point b) { return {(a.x + b.x) * 0.5, (a.y + b.y) * 0.5}; }

}  // namespace

GridHeader placeGrid(const MESH_2DM_TYPE& mesh, double cellSize, FirstCell firstCell) {
  constexpr double far = std::numeric_limits<double>::infinity();
  Point low{far, far}, high{-far, -far};
  for (const MESH_NODE_TYPE& node : mesh.nodes) {
    if (node.removed) continue;
    low = {std::min(low.x, node.x), std::min(low.y, node.y)};
    high = {std::max(high.x, node.x), std::max(high.y, node.y)};
  }
  if (!(low.x <= high.x)) failRun("ERROR - No node of the mesh is left for the output grid.");
  // A length that is a whole number of cells but for rounding counts as such.
  const auto cellsWithin = [cellSize](double length) {
    return static_cast<std::int64_t>(length / cellSize + enlargement);
  };
  GridHeader header;
  header.dx = header.dy = cellSize;
  header.rows = cellsWithin(high.y - low.y);
  header.columns = cellsWithin(high.x - low.x);
  header.xll = low.x;
  header.yll = low.y;
  if (firstCell == FirstCell::centre) {
    ++header.rows;
    ++header.columns;
    header.xll -= cellSize / 2;
    header.yll -= cellSize / 2;
  }
  if (header.cellCount() == 0) failRun("ERROR - The mesh is smaller than one cell of the grid.");
  printLine("\nGrid Size: ", strFromDouble(cellSize),
            "\nGrid Dimensions: ", strFromInt(header.rows), " high by ", strFromInt(header.columns),
            " wide");
  return header;
}

MeshGrid::MeshGrid(const MESH_2DM_TYPE& mesh, const GridHeader& header)
    : mesh_(mesh),
      header_(header),
      lattice_{.dx = header.dx, .dy = header.dy, .rows = header.rows, .columns = header.columns},
      covers_(static_cast<std::size_t>(header.cellCount())) {
  printLine("\nProcessing ", strFromInt(std::ssize(mesh.elements)), " elements...");
  for (std::size_t i = 0; i < mesh.elements.size(); ++i)
    if (!mesh.elements[i].removed) addTriangles(static_cast<std::int32_t>(i));
  coverCells();
}

void MeshGrid::addTriangles(std::int32_t element) {
  forEachPart(mesh_.elements[static_cast<std::size_t>(element)],
              [&](std::span<const std::int32_t> corners) {
                if (corners.size() == 3) {
                  triangles_.push_back({{corners[0], corners[1], corners[2]}, element});
                  return;
                }
                const auto middle = static_cast<std::int32_t>(mesh_.nodes.size() + middles_.size());
                middles_.push_back({corners[0], corners[1], corners[2], corners[3]});
                for (std::size_t k = 0; k < 4; ++k)
                  triangles_.push_back({{corners[k], corners[(k + 1) % 4], middle}, element});
              });
}

Point MeshGrid::pointOf(std::int32_t place) const {
  const auto i = static_cast<std::size_t>(place);
  // Relative to the grid: large coordinates would cost digits.
  if (i < mesh_.nodes.size())
    return {mesh_.nodes[i].x - header_.xll, mesh_.nodes[i].y - header_.yll};
  Point sum;
  for (const std::int32_t corner : middles_[i - mesh_.nodes.size()]) {
    const Point point = pointOf(corner);
    sum = {sum.x + point.x, sum.y + point.y};
  }
  return {sum.x * 0.25, sum.y * 0.25};
}

void MeshGrid::findCells(const Triangle& triangle, std::int32_t number, CellFinder& finder,
                         std::vector<Found>& found) const {
  Point a = pointOf(triangle.points[0]), b = pointOf(triangle.points[1]);
  Point c = pointOf(triangle.points[2]);
  const std::size_t middle = static_cast<std::size_t>(triangle.points[2]);
  if (middle < mesh_.nodes.size()) {
    const Point a0 = a, b0 = b, c0 = c;
    a = movedOut(a0, between(b0, c0));
    b = movedOut(b0, between(a0, c0));
    c = movedOut(c0, between(a0, b0));
  } else {
    // Corners move outwards along their diagonals.
    const auto& corners = middles_[middle - mesh_.nodes.size()];
    const auto opposite = [&](std::int32_t corner) {
      const auto place = std::ranges::find(corners, corner) - corners.begin();
      return pointOf(corners[static_cast<std::size_t>(place + 2) % 4]);
    };
    const Point side = between(a, b);
    a = movedOut(a, opposite(triangle.points[0]));
    b = movedOut(b, opposite(triangle.points[1]));
    c = movedOut(c, side, 2 * enlargement);
  }
  const std::array ring{a, b, c, a};
  for (const CellRun& run : finder.grid_inside_polygon(Polygon{ring}))
    for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column)
      found.push_back({static_cast<std::size_t>(run.row * header_.columns + column), number,
                       triangleShares(lattice_.point(run.row, column), a, b, c)});
}

void MeshGrid::coverCells() {
  const auto threads = static_cast<std::int64_t>(threadCount());
  std::vector<std::vector<Found>> found(static_cast<std::size_t>(threads));
  for (std::int64_t first = 0; first < std::ssize(triangles_); first += batch) {
    const std::int64_t last = std::min(first + batch, std::ssize(triangles_));
    std::atomic<std::int64_t> next = 0;
    inThreads(threads, [&] {
      CellFinder finder(lattice_, Edges::leftAndRight);
      for (std::int64_t part = next++; part < threads; part = next++) {
        std::vector<Found>& cells = found[static_cast<std::size_t>(part)];
        cells.clear();
        const std::int64_t end = first + (last - first) * (part + 1) / threads;
        for (std::int64_t i = first + (last - first) * part / threads; i < end; ++i)
          findCells(triangles_[static_cast<std::size_t>(i)], static_cast<std::int32_t>(i), finder,
                    cells);
      }
    });
    for (const std::vector<Found>& cells : found)
      for (const Found& each : cells) {
        Cover& cover = covers_[each.cell];
        std::int32_t earlier = -1;
        if (cover.triangle >= 0) {
          earlier = static_cast<std::int32_t>(earlier_.size());
          earlier_.push_back(cover);
        }
        cover = {each.triangle, earlier, each.shares};
      }
  }
}

void MeshGrid::setMiddles(std::span<const float> nodeValues) {
  values_.resize(nodeValues.size() + middles_.size());
  std::ranges::copy(nodeValues, values_.begin());
  forRanges(std::ssize(middles_), [&](std::int64_t from, std::int64_t to) {
    for (auto i = static_cast<std::size_t>(from); i < static_cast<std::size_t>(to); ++i) {
      float sum = 0;
      for (const std::int32_t corner : middles_[i])
        sum += nodeValues[static_cast<std::size_t>(corner)];
      values_[nodeValues.size() + i] = sum * 0.25F;
    }
  });
}

const MeshGrid::Cover* MeshGrid::lastActive(std::size_t cell,
                                            std::span<const std::uint8_t> active) const {
  const Cover* cover = &covers_[cell];
  while (cover->triangle >= 0) {
    const Triangle& triangle = triangles_[static_cast<std::size_t>(cover->triangle)];
    if (active[static_cast<std::size_t>(triangle.element)] != 0) return cover;
    if (cover->earlier < 0) break;
    cover = &earlier_[static_cast<std::size_t>(cover->earlier)];
  }
  return nullptr;
}

void MeshGrid::interpolate(std::span<const float> nodeValues, std::span<const std::uint8_t> active,
                           std::span<float> cells) {
  setMiddles(nodeValues);
  forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
    for (auto i = static_cast<std::size_t>(from); i < static_cast<std::size_t>(to); ++i) {
      const Cover* cover = lastActive(i, active);
      if (!cover) {
        cells[i] = noValue;
        continue;
      }
      const auto& points = triangles_[static_cast<std::size_t>(cover->triangle)].points;
      const auto value = [&](std::size_t corner) {
        return values_[static_cast<std::size_t>(points[corner])];
      };
      cells[i] = cover->shares.value(value(0), value(1), value(2));
    }
  });
}

void MeshGrid::interpolateAngles(std::span<const float> nodeValues,
                                 std::span<const std::uint8_t> active, std::span<float> cells) {
  interpolate(nodeValues, active, cells);
  const auto valueAt = [&](std::int32_t node) {
    return nodeValues[static_cast<std::size_t>(node)];
  };
  forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
    for (std::int64_t i = from; i < to; ++i) {
      const Cover* cover = lastActive(static_cast<std::size_t>(i), active);
      if (!cover) continue;
      const std::int32_t element = triangles_[static_cast<std::size_t>(cover->triangle)].element;
      const auto corners = mesh_.elements[static_cast<std::size_t>(element)].corners();
      const auto negative =
          std::ranges::count_if(corners, [&](std::int32_t node) { return !(valueAt(node) >= 0); });
      if (negative == 0 || negative == std::ssize(corners)) continue;
      const Point centre = lattice_.point(i / header_.columns, i % header_.columns);
      cells[static_cast<std::size_t>(i)] = valueAt(*std::ranges::min_element(
          corners, {}, [&](std::int32_t node) { return point_distance(pointOf(node), centre); }));
    }
  });
}

}  // namespace vortan::resultcast
