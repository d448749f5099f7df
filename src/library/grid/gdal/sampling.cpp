/*
 * Samples a raster file on a turned grid and returns the cells that hold data as flat lists. Both
 * extractors share one loop, which opens the file, derives the turned raster from it and walks
 * that block by block; they differ in what their callback keeps. Placements count from 1 while the
 * caller's flags count from 0, so keep[0] belongs to placement 1.
 */
#include "library/grid/gdal/sampling.h"

#include <optional>

#include "common/text/text.h"
#include "grid/formats.h"
#include "grid/gdal/library.h"
#include "library/grid/gdal/blocks.h"

namespace vortan {
namespace {

// Calls visit(row, column, value) for every cell that holds data.
template <typename Visit>
void forEachCell(const std::string& file, CellKind kind, const ROTATED_GRID_TYPE& grid,
                 const Visit& visit) {
  const GdalMessages messages;
  const char* const options[] = {"OVERVIEW_LEVEL=NONE", nullptr};
  const GDALDatasetUniquePtr source(
      GDALDataset::Open(file.c_str(), GDAL_OF_RASTER, nullptr, options));
  messages.check(source != nullptr, joined("Unable to open GDAL dataset from filename: ", file));
  // Declared after the source so that it is destroyed first: its cells are computed from the
  // source at each read.
  const GDALDatasetUniquePtr turned = create_rotated_vrt(*source, grid, kind);
  GDAL_READ_BLOCKS blocks(*turned->GetRasterBand(1));
  while (blocks.next()) {
    for (int i = 0; i < blocks.rows(); ++i) {
      int column = blocks.firstColumn();
      for (const float value : blocks.row(i)) {
        if (hasValue(value)) visit(blocks.firstRow() + i, column, value);
        ++column;
      }
    }
  }
}

int placementOf(bool isNextInRow, bool isNextInColumn) {
  return 1 + (isNextInRow ? 1 : 0) + (isNextInColumn ? 2 : 0);
}
bool isKept(const KeptPlacements& keep, int placement) {
  return keep[static_cast<std::size_t>(placement) - 1];
}

}  // namespace

GridSamples gdal_grid_extract_grid_values(const std::string& file, CellKind kind,
                                          KeptPlacements keep, ROTATED_GRID_TYPE& grid) {
  // Origin and angle stay: 100 columns of width 10 become 200 of width 5. A second call with the
  // same grid would halve it again.
  const bool isHalved = keep[1] || keep[2] || keep[3];
  if (isHalved) {
    grid.cell_dx /= 2;
    grid.cell_dy /= 2;
    grid.cols *= 2;
    grid.rows *= 2;
  }
  GridSamples samples;
  forEachCell(file, kind, grid, [&](int row, int column, float value) {
    if (!isHalved) return samples.push_back({row, column, 1, value});
    // Row 5, column 2 of the halved grid is placement 3 of the whole cell in row 2, column 1.
    const int placement = placementOf(column % 2 == 1, row % 2 == 1);
    if (isKept(keep, placement)) samples.push_back({row / 2, column / 2, placement, value});
  });
  return samples;
}

SubGridSamples gdal_grid_extract_grid_valuesSGS(const std::string& file, CellKind kind,
                                                KeptPlacements keep, const ROTATED_GRID_TYPE& grid,
                                                int factor) {
  const int size = factor - 1;  // of a coarse cell
  // Keeps the remainders and divisions by size below from dividing by zero.
  if (size < 1) throw GridError("ERROR - A coarse cell must span at least 2 fine ones.");
  // Whether it is the middle of a coarse cell, or its beginning; nothing when it is neither.
  const auto isMiddle = [size](int cell) -> std::optional<bool> {
    if (cell % size == 0) return false;
    // With a factor of 5 the size is 4: cells 0 and 4 are beginnings, 2 is a middle, 1 and 3 are
    // neither. An odd size has no middle.
    return cell % size * 2 == size ? std::optional(true) : std::nullopt;
  };
  SubGridSamples samples;
  forEachCell(file, kind, grid, [&](int row, int column, float value) {
    if (row > 0 && column > 0) samples.fine.push_back({row, column, 0, value});
    const std::optional<bool> inColumn = isMiddle(row), inRow = isMiddle(column);
    // With 9 rows and a size of 4 there are two coarse rows; row 8 only closes the second, so it
    // begins none.
    const bool isInside =
        row / size < (grid.rows - 1) / size && column / size < (grid.cols - 1) / size;
    if (!inColumn || !inRow || !isInside) return;
    const int placement = placementOf(*inRow, *inColumn);
    if (isKept(keep, placement))
      samples.lattice.push_back({row / size, column / size, placement, value});
  });
  return samples;
}

}  // namespace vortan
