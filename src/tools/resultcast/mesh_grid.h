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
#include "host/memory.h"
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
                   std::span<float> cells) const;
  // The same for angles, which can't be interpolated between 350 and -10: in an element with values
  // of both signs a cell takes that of the nearest corner.
  void interpolateAngles(std::span<const float> nodeValues, std::span<const std::uint8_t> active,
                         std::span<float> cells) const;

 private:
  // A quadrilateral is drawn as four triangles, from each side to its middle, which has the mean of
  // its values.
  struct Part {
    std::array<std::int32_t, 4> corners;  // the last one of a triangle is -1
    std::int32_t element;

    bool isTriangle() const { return corners[3] < 0; }
  };
  // A cell in a triangle: in which part, on which side of it, and where.
  struct Cover {
    std::int32_t place = -1;    // 4 * part + side; -1: nowhere
    std::int32_t earlier = -1;  // in earlier_: the same for the last element before it
    TriangleShares shares;
  };
  struct Found {
    std::size_t cell;
    std::int32_t place;
    TriangleShares shares;
  };

  void findCells(std::size_t part, CellFinder& finder, std::vector<Found>& found) const;
  void keep(const Found& found);
  void coverCells();
  const Part& partOf(std::int32_t place) const {
    return parts_[static_cast<std::size_t>(place) / 4];
  }
  const Cover* lastActive(std::size_t cell, std::span<const std::uint8_t> active) const;
  float valueAt(const Cover& cover, std::span<const float> nodeValues) const;
  Point pointOf(std::int32_t node) const;

  const MESH_2DM_TYPE& mesh_;
  const GridHeader header_;
  const Lattice lattice_;  // its cells, from its corner
  UnsetVector<Part> parts_;
  UnsetVector<Cover> covers_;  // of each cell
  std::vector<Cover> earlier_;
};

}  // namespace vortan::resultcast
