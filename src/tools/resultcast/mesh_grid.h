// Results of a mesh on a regular grid.
//
// What doesn't change with time is worked out once: which triangles of the mesh cover the centre of
// each cell, and the cell's place in them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "common/geometry/polygon_cells.h"
#include "common/geometry/triangle.h"
#include "grid/grid.h"
#include "tools/resultcast/mesh.h"

namespace vortan::resultcast {

// Covers the nodes that weren't removed. The lower-left corner of the first cell, or its centre,
// lies at their lower-left corner; no cell reaches beyond them. Ends the run when there is none.
enum class FirstCell { corner, centre };
GridHeader placeGrid(const MESH_2DM_TYPE& mesh, double cellSize, FirstCell firstCell);

class MeshGrid {
 public:
  MeshGrid(const MESH_2DM_TYPE& mesh, const GridHeader& header);

  // Values at the nodes as cells. Of the active elements that cover a cell the last one counts;
  // without one it has no data.
  void interpolate(std::span<const float> nodeValues, std::span<const std::uint8_t> active,
                   std::span<float> cells);
  // The same for angles, which can't be interpolated between 350 and -10: in an element with values
  // of both signs a cell takes that of the nearest corner.
  void interpolateAngles(std::span<const float> nodeValues, std::span<const std::uint8_t> active,
                         std::span<float> cells);

 private:
  // A quadrilateral is drawn as four triangles around its middle, which has the mean of its values.
  struct Triangle {
    std::array<std::int32_t, 3> points;  // nodes, or middles behind them
    std::int32_t element;
  };
  struct Cover {
    std::int32_t triangle = -1;  // the last one that covers the cell; -1: none
    std::int32_t earlier = -1;   // place of another one in earlier_
    TriangleShares shares;
  };
  struct Found {
    std::size_t cell;
    std::int32_t triangle;
    TriangleShares shares;
  };

  void addTriangles(std::int32_t element);
  void findCells(const Triangle& triangle, std::int32_t number, CellFinder& finder,
                 std::vector<Found>& found) const;
  void coverCells();
  void setMiddles(std::span<const float> nodeValues);
  const Cover* lastActive(std::size_t cell, std::span<const std::uint8_t> active) const;
  Point pointOf(std::int32_t place) const;

  const MESH_2DM_TYPE& mesh_;
  const GridHeader header_;
  const Lattice lattice_;                             // its cells, from its corner
  std::vector<std::array<std::int32_t, 4>> middles_;  // the corners around each
  std::vector<Triangle> triangles_;
  std::vector<Cover> covers_;  // of each cell
  std::vector<Cover> earlier_;
  std::vector<float> values_;  // of nodes, then of middles
};

}  // namespace vortan::resultcast
