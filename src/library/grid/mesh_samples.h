// Grids from the results of a triangle mesh: every cell knows its triangle and its place in it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "grid/cell_values.h"
#include "grid/grid.h"

namespace vortan {

struct MeshTriangle {
  std::array<std::int32_t, 3> nodes;  // from 0
  bool isWet = true;
};

struct MeshCell {
  std::int32_t triangle = 0;  // from 1; 0: the cell lies outside the mesh
  // The value is ((b - a) * f1 + a - c) * f2 + c, with a, b, c at the triangle's nodes.
  float f1 = 0.0F, f2 = 0.0F;
};

struct MeshResult {
  std::span<const MeshTriangle> triangles;
  std::span<const std::array<float, 2>> values;    // a pair for each node
  std::span<const std::uint8_t> activeNodes = {};  // empty: all; else the first node's mark counts
  bool onlyWetTriangles = true;
};

struct MeshSampling {
  std::size_t value = 1;    // 0 or 1: which one of a node's pair
  bool interpolate = true;  // else a cell takes the value of its triangle's first node
  bool round = false;       // to the nearest whole number
};

// Fills the cells of the window; all others have no data. A second grid takes the first value of
// each pair, when cells are interpolated.
void meshSampleToGrid(const MeshResult& mesh, std::span<const MeshCell> cells,
                      const MeshSampling& sampling, const GridWindow& window, Grid& output,
                      Grid* second = nullptr);

// What the grid's cells hold already, for results that need no mesh.
struct CellResult {
  std::span<const float> values;        // such as water levels
  std::span<const float> secondValues;  // such as ground levels
  std::span<const std::uint8_t> isWet;
};

// By the first letters of the type, in any case: "h" the values; "d" the values less the second
// ones, "ZH" the second ones, both where cells are wet; all others are sampled from the mesh.
void meshResultToGrid(std::string_view type, const CellResult& result, const MeshResult& mesh,
                      std::span<const MeshCell> cells, const MeshSampling& sampling, Grid& output,
                      Grid* second = nullptr);

}  // namespace vortan
