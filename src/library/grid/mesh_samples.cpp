/*
 * Turns results at a mesh's nodes into grid values. Each grid cell names its triangle and two
 * factors, worked out beforehand, so sampling needs no search. The second entry point picks by
 * result type: some types come straight from values already held per cell, the others go through
 * the sampler over the whole grid. Outputs are cleared first, so a skipped cell has no data.
 */
#include "library/grid/mesh_samples.h"

#include <algorithm>
#include <cmath>

#include "common/text/text.h"
#include "host/threads.h"

namespace vortan {
namespace {

void clear(Grid& grid) { std::ranges::fill(grid.values, noValue); }

bool hasValue(const MeshResult& mesh, const MeshTriangle& triangle) {
  if (mesh.onlyWetTriangles && !triangle.isWet) return false;
  // The first node's mark decides for the whole triangle.
  return mesh.activeNodes.empty() ||
         mesh.activeNodes[static_cast<std::size_t>(triangle.nodes[0])] != 0;
}

float sample(const MeshResult& mesh, const MeshTriangle& triangle, const MeshCell& cell,
             std::size_t value, const MeshSampling& sampling) {
  const auto at = [&](std::size_t corner) {
    return mesh.values[static_cast<std::size_t>(triangle.nodes[corner])][value];
  };
  float result = at(0);
  // Goes from a towards b by f1, then from c towards that point by f2. With a = 2, b = 4, c = 1
  // and both factors 0.5, the first point is 3 and the result 2.
  if (sampling.interpolate) result = ((at(1) - at(0)) * cell.f1 + at(0) - at(2)) * cell.f2 + at(2);
  return sampling.round ? std::round(result) : result;
}

}  // namespace

void meshSampleToGrid(const MeshResult& mesh, std::span<const MeshCell> cells,
                      const MeshSampling& sampling, const GridWindow& window, Grid& output,
                      Grid* second) {
  clear(output);
  if (second) clear(*second);
  // Each index writes its own cell and nothing else, so the ranges can run in any order or side by
  // side. There must be an entry in cells for each cell of the output.
  forRanges(output.cellCount(), [&](std::int64_t from, std::int64_t to) {
    for (std::int64_t i = from; i < to; ++i) {
      const auto index = static_cast<std::size_t>(i);
      const MeshCell& cell = cells[index];
      if (cell.triangle == 0 || !window.holds({i / output.columns, i % output.columns})) continue;
      const MeshTriangle& triangle = mesh.triangles[static_cast<std::size_t>(cell.triangle) - 1];
      if (!hasValue(mesh, triangle)) continue;
      output.values[index] = sample(mesh, triangle, cell, sampling.value, sampling);
      if (second && sampling.interpolate)
        second->values[index] = sample(mesh, triangle, cell, 0, sampling);
    }
  });
}

void meshResultToGrid(std::string_view type, const CellResult& result, const MeshResult& mesh,
                      std::span<const MeshCell> cells, const MeshSampling& sampling, Grid& output,
                      Grid* second) {
  const auto is = [&](std::string_view letters) {
    return strEqualNoCase(type.substr(0, letters.size()), letters);
  };
  const bool isDepth = is("d");
  if (!is("h") && !isDepth && !is("ZH")) {
    const GridWindow whole{0, output.rows - 1, 0, output.columns - 1};
    return meshSampleToGrid(mesh, cells, sampling, whole, output, second);
  }
  clear(output);
  // For these types the second grid stays without data.
  if (second) clear(*second);
  if (is("h")) {
    // Dry cells are copied too; the wet marks count only in the loop below.
    std::ranges::copy(result.values, output.values.begin());
    return;
  }
  for (std::size_t i = 0; i < output.values.size(); ++i) {
    if (result.isWet[i] == 0) continue;
    output.values[i] = isDepth ? result.values[i] - result.secondValues[i] : result.secondValues[i];
  }
}

}  // namespace vortan
