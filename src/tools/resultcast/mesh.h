// The mesh of a .2dm file: nodes and the elements between them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/geometry/point.h"
#include "host/memory.h"

namespace vortan::resultcast {

// What a node is to the model.
enum class PointType : std::uint8_t { none, corner, side, centre, triangle, finiteVolume };
std::string_view pointTypeText(PointType type);  // "H", "UV", "C", "T", "FV"

struct MESH_NODE_TYPE {
  double x = std::numeric_limits<double>::quiet_NaN();
  double y = 0;
  float z = 0;
  // Levels of 1D elements: the left bank or obvert, the bed or invert, the right bank.
  std::array<float, 3> levels{};
  PointType type = PointType::none;
  bool removed = false;  // outputs leave it out

  Point point() const { return {x, y}; }
};

struct MESH_ELEMENT_TYPE {
  int kind = 0;  // 3, 4 or 9: how many nodes it has
  // From 0. Corners in order around it; then, of nine nodes, those on the sides 1-2, 2-3, 3-4, 4-1
  // and the centre.
  std::array<std::int32_t, 9> nodes{};
  int material = 0;
  std::array<int, 2> gridReference{};
  std::array<char, 2> code{' ', ' '};  // of a 1D element; B, C or R is a closed one
  bool removed = false;                // it belongs to a mesh part that is to be left out

  std::size_t cornerCount() const { return kind == 3 ? 3 : 4; }
  std::span<const std::int32_t> corners() const { return {nodes.data(), cornerCount()}; }
  std::span<const std::int32_t> allNodes() const {
    return {nodes.data(), static_cast<std::size_t>(kind)};
  }
};

struct MESH_2DM_TYPE {
  UnsetVector<MESH_NODE_TYPE> nodes;
  UnsetVector<MESH_ELEMENT_TYPE> elements;
  bool highResolution = false;  // some elements have nine nodes
  bool isFiniteVolume = false;  // no geo-referencing: no cell size either
  double cellSize = 0;
};

// Reads a .2dm file. Elements of these mesh parts are marked as removed.
MESH_2DM_TYPE mesh_2dm_read(const std::string& name, std::span<const std::string> removedParts);

// The element as a closed ring of its corners.
void elementRing(const MESH_2DM_TYPE& mesh, const MESH_ELEMENT_TYPE& element,
                 std::vector<Point>& ring);

// Calls visit(corners) for the triangle or quadrilateral that an element is, or for the four
// smaller quadrilaterals of which nine nodes make it up.
template <typename Visit>
void forEachPart(const MESH_ELEMENT_TYPE& element, Visit visit) {
  if (element.kind != 9) return visit(element.corners());
  constexpr std::size_t parts[4][4] = {{0, 4, 8, 7}, {4, 1, 5, 8}, {8, 5, 2, 6}, {7, 8, 6, 3}};
  for (const auto& slots : parts) {
    const std::array corners{element.nodes[slots[0]], element.nodes[slots[1]],
                             element.nodes[slots[2]], element.nodes[slots[3]]};
    visit(std::span<const std::int32_t>(corners));
  }
}

// The value in the middle of an element: the mean of three or four nodes, or the centre node's.
template <typename ValueAt>
float elementValue(const MESH_ELEMENT_TYPE& element, ValueAt valueAt) {
  if (element.kind == 9) return valueAt(element.nodes[8]);
  float sum = 0;
  for (const std::int32_t node : element.corners()) sum += valueAt(node);
  return sum / static_cast<float>(element.kind);
}

}  // namespace vortan::resultcast
