// Grids that are turned against the map's axes, sampled from a raster that isn't.
#pragma once

#include <gdal_priv.h>

#include <array>
#include <string>

#include "common/geometry/point.h"
#include "library/grid/gdal/resampling.h"

namespace vortan {

struct ROTATED_GRID_TYPE {
  double origin_x, origin_y;  // the corner where row 0 and column 0 begin
  double cell_dx, cell_dy;
  double angle;  // of the rows, in degrees counter-clockwise from the x axis
  int cols, rows;
};

// GDAL's six numbers; it has the routines that invert and apply them.
std::array<double, 6> rotated_grid_geotransform(const ROTATED_GRID_TYPE& grid);
// The place so many cells from the origin.
Point rotated_grid_point(const ROTATED_GRID_TYPE& grid, double columns, double rows);

// A raster whose cells are computed from the source when they are read. The source must outlive it.
// Throws a GridError.
GDALDatasetUniquePtr create_rotated_vrt(GDALDataset& source, const ROTATED_GRID_TYPE& grid,
                                        CellKind kind);
// Saves it as a file that names its source.
void write_rotated_vrt_file(GDALDataset& vrt, const std::string& name);

}  // namespace vortan
