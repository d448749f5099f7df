/*
 * Builds a virtual GDAL raster that shows a source on a turned grid, and writes such a raster as a
 * VRT file. Its base is rotated_grid_geotransform: create_rotated_vrt warps onto that transform
 * with the options from FillWarpOptions, and rotated_grid_point places single points with it.
 * Cells are computed when the raster is read, so the source must still be there then.
 */
#include "library/grid/gdal/rotated.h"

#include <gdal_alg.h>
#include <gdalwarper.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "common/files/claims.h"
#include "common/files/output_file.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"
#include "grid/gdal/datasets.h"
#include "grid/gdal/library.h"
#include "host/console.h"

namespace vortan {
namespace {

struct DestroyOptions {
  void operator()(GDALWarpOptions* options) const { GDALDestroyWarpOptions(options); }
};
using WarpOptions = std::unique_ptr<GDALWarpOptions, DestroyOptions>;

// All bands, each with its own value for cells without data. The scales are those of the source's
// cells in new ones.
WarpOptions FillWarpOptions(GDALDataset& source, CellKind kind, double scaleX, double scaleY) {
  WarpOptions options(GDALCreateWarpOptions());
  options->hSrcDS = &source;
  options->eResampleAlg = static_cast<GDALResampleAlg>(vrt_resample_algorithm(kind));
  const int bands = source.GetRasterCount();
  // The band mapping comes first, as it sets the number of bands for which the arrays of no-data
  // values are allocated.
  GDALWarpInitDefaultBandMapping(options.get(), bands);
  GDALWarpInitNoDataReal(options.get(), 0);
  for (int i = 0; i < bands; ++i)
    options->padfSrcNoDataReal[i] = options->padfDstNoDataReal[i] =
        gdalNoData(*source.GetRasterBand(i + 1));
  // GDAL would take the turned grid for a coarser one, and smooth the cells.
  const std::pair<const char*, std::string> settings[] = {
      {"INIT_DEST", "NO_DATA"},
      {"UNIFIED_SRC_NODATA", "YES"},
      {"XSCALE", shortestText(std::min(scaleX, 1.0))},
      {"YSCALE", shortestText(std::min(scaleY, 1.0))}};
  // Source cells of 5 in new ones of 10 give a scale of 0.5; cells of 10 in new ones of 5 would
  // give 2 and are held at 1.
  for (const auto& [key, value] : settings)
    options->papszWarpOptions = CSLSetNameValue(options->papszWarpOptions, key, value.c_str());
  return options;
}

}  // namespace

std::array<double, 6> rotated_grid_geotransform(const ROTATED_GRID_TYPE& grid) {
  const double angle = grid.angle * std::numbers::pi / 180;
  const double c = std::cos(angle), s = std::sin(angle);
  // A step of one column moves by (c * dx, s * dx), one of a row by (-s * dy, c * dy). At 90
  // degrees with cells of 10 these are (0, 10) and (-10, 0). With a negative cell_dy and no angle
  // the rows run downwards.
  return {grid.origin_x, c * grid.cell_dx, -s * grid.cell_dy,
          grid.origin_y, s * grid.cell_dx, c * grid.cell_dy};
}

// Positions count from the grid's corner and may be fractions: 0.5, 0.5 is the centre of the first
// cell.
Point rotated_grid_point(const ROTATED_GRID_TYPE& grid, double columns, double rows) {
  Point point;
  GDALApplyGeoTransform(rotated_grid_geotransform(grid).data(), columns, rows, &point.x, &point.y);
  return point;
}

GDALDatasetUniquePtr create_rotated_vrt(GDALDataset& source, const ROTATED_GRID_TYPE& grid,
                                        CellKind kind) {
  const GdalMessages messages;
  const std::string unable = joined("Unable to create rotated VRT dataset from GDAL for filename: ",
                                    source.GetDescription());
  double from[6];
  messages.check(source.GetGeoTransform(from) == CE_None,
                 joined(unable, "\nGDAL error: source raster has no geotransform."));
  std::array<double, 6> to = rotated_grid_geotransform(grid);
  // hypot gives the length of a column or row step, which also holds for a source that is itself
  // turned; abs allows for a negative cell size.
  const WarpOptions options =
      FillWarpOptions(source, kind, std::hypot(from[1], from[4]) / std::abs(grid.cell_dx),
                      std::hypot(from[2], from[5]) / std::abs(grid.cell_dy));
  // Both lie in the same system, so that only the grid changes. The raster takes it over.
  options->pfnTransformer = GDALGenImgProjTransform;
  options->pTransformerArg = GDALCreateGenImgProjTransformer3(nullptr, from, nullptr, to.data());
  messages.check(options->pTransformerArg != nullptr, unable);
  GDALDatasetUniquePtr vrt(GDALDataset::FromHandle(
      GDALCreateWarpedVRT(&source, grid.cols, grid.rows, to.data(), options.get())));
  messages.check(vrt != nullptr, unable);
  // The transformer was made without coordinate systems, so the raster has to be given the
  // source's here.
  vrt->SetSpatialRef(source.GetSpatialRef());
  return vrt;
}

void write_rotated_vrt_file(GDALDataset& vrt, const std::string& name) {
  printLine("\nWriting VRT file (exact rotated grid): ", name);
  printLine("  -> Pixel dimensions preserved exactly (ncols x nrows)");
  printLine("  -> Source pixels fetched on demand when VRT is read");
  const GdalMessages messages;
  OutputFile file(claimOutputName(name));
  GDALDatasetUniquePtr copy(GetGDALDriverManager()->GetDriverByName("VRT")->CreateCopy(
      file.writeName().c_str(), &vrt, false, nullptr, nullptr, nullptr));
  const bool isWhole = copy != nullptr;
  // Closing the copy writes out what is still pending, so it must come before the commit. isWhole
  // keeps the outcome, as the pointer is null from here on.
  copy.reset();
  messages.check(isWhole, "ERROR: VRT CreateCopy failed");
  std::string reason;
  if (!file.commit(reason)) throw GridError(joined("ERROR: ", file.name(), ": ", reason));
}

}  // namespace vortan
