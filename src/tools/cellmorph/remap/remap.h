// -remap: the water levels of a model on the cells of a finer ground.
//
// Levels are first extended beyond the wet cells of the model (extension.cpp), then interpolated at
// the centres of the ground's cells (surface.cpp). By triangles, that is all. By inverse distance,
// water then runs outward over the ground (outward.cpp).
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "grid/grid.h"

namespace vortan::cellmorph {

// ---- On the cells of the model

using CellFlags = std::vector<std::uint8_t>;

// The cells with data and those whose centre lies within a distance of the centre of one.
CellFlags remap_buffer_cells(const Grid& grid, float distance);

// Both leave cells with data as they are. Others get the mean of cells with data, weighted by
// 1 / distance²: of their eight neighbours ...
GridCells remap_neighbourhood(const Grid& levels);
// ... or, within the extent, of as many of the nearest ones.
GridCells remap_idw(const Grid& grid, const CellFlags& extent, std::int64_t points);

// ---- On the ground

// Where the centre of a cell of the ground lies among the centres of the model's cells, along rows
// or columns.
struct Between {
  std::int64_t low;  // the centre below or at it; -1 in the first half of the first cell
  double share;      // of the way from there to the next one

  static constexpr double rounding = 1e-6;  // of coordinates
  // Half way between two centres the lower one is the nearest, but the upper cell begins there.
  std::int64_t nearest() const { return share > 0.5 + rounding ? low + 1 : low; }
  std::int64_t holding() const { return share > 0.5 - rounding ? low + 1 : low; }
};

// Levels that stand at or above the ground, in cells of the ground that are nearest to a wet one of
// the model. `extended` are the same levels after remap_neighbourhood.
GridCells levelsByTriangles(const Grid& levels, const Grid& extended, const Grid& ground);

// What outward steps begin with.
struct WetGround {
  GridCells levels;                 // that stand at or above the ground, wet or not
  UnsetVector<std::uint8_t> isWet;  // cells of the ground that lie in a wet one of the model
};
// `extended` are the same levels after remap_idw.
WetGround levelsByDistance(const Grid& levels, const Grid& extended, const Grid& ground);

// The values of the nearest cells of the model, where there is a depth.
GridCells nearestValues(const Grid& values, const Grid& depths);

// Water runs into every cell that has a level and a wet neighbour to its west, east, south or
// north. A step passes all cells row by row from the south, from west to east, and a cell that has
// become wet counts at once. Calls afterStep(step, cells that have become wet) after each; the last
// one is step `most` or the first that wets none.
void runOutward(WetGround& ground, std::int64_t columns, std::int64_t most,
                const std::function<void(std::int64_t, std::int64_t)>& afterStep);

}  // namespace vortan::cellmorph
