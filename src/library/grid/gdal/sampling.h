// The cells of a turned grid that hold data, sampled from a raster file of any size.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "library/grid/gdal/rotated.h"

namespace vortan {

struct GRID_SAMPLE_TYPE {
  int row, col;   // from 0 at the grid's origin
  int placement;  // in a coarse cell, 1 to 4 as below; 0: none
  float value;
};
using GridSamples = std::vector<GRID_SAMPLE_TYPE>;
using KeptPlacements = std::array<bool, 4>;

// All cells, as placement 1. When one of the placements 2 to 4 is to be kept, cells are halved both
// ways first, in the caller's grid too: row and column are then those of the whole cell, and the
// placement is the quarter: 1 at the origin, 2 next to it in the row, 3 in the column, 4 opposite.
GridSamples gdal_grid_extract_grid_values(const std::string& file, CellKind kind,
                                          KeptPlacements keep, ROTATED_GRID_TYPE& grid);

// The grid is fine: `factor` of its cells span a coarse cell from corner to corner, both included.
struct SubGridSamples {
  GridSamples fine;     // without the first row and column
  GridSamples lattice;  // by coarse cell: 1 its corner, 2 and 3 the middle of the edges that begin
                        // there (along the row, along the column), 4 its centre
};
SubGridSamples gdal_grid_extract_grid_valuesSGS(const std::string& file, CellKind kind,
                                                KeptPlacements keep, const ROTATED_GRID_TYPE& grid,
                                                int factor);

}  // namespace vortan
