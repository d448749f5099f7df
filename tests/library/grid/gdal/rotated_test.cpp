// Turned grids, beside what GDAL's own programs make of the same places.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>

#include "grid/gdal/library.h"
#include "library/grid/gdal/blocks.h"
#include "library/grid/gdal/sampling.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

using Cells = std::vector<float>;

// A raster with a hole, at (1000, 2000) with cells of 5.
GDALDatasetUniquePtr writeGround(const std::string& path, int columns, int rows) {
  gdal_startup();
  const CPLStringList options(CSLTokenizeString("TILED=YES BLOCKXSIZE=256 BLOCKYSIZE=256"));
  GDALDatasetUniquePtr file(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
      path.c_str(), columns, rows, 1, GDT_Float32, options.List()));
  // GDAL places a raster by its upper left corner, hence the negative cell height. With 60 rows
  // the northern edge is at 2000 + 5 * 60 = 2300.
  double place[6] = {1000, 5, 0, 2000.0 + 5 * rows, 0, -5};
  file->SetGeoTransform(place);
  GDALRasterBand* const band = file->GetRasterBand(1);
  band->SetNoDataValue(-999);
  Cells row(static_cast<std::size_t>(columns));
  // Rows run from the north here. Values form the plane 3 * row + column, except for a round hole
  // of no data less than 4 cells from the middle, around column 40 and row 30 of an 80 by 60
  // raster.
  for (int r = 0; r < rows; ++r) {
    for (int c = 0; c < columns; ++c)
      row[static_cast<std::size_t>(c)] =
          std::hypot(c - columns / 2, r - rows / 2) < 4 ? -999 : static_cast<float>(r * 3 + c);
    EXPECT_EQ(band->RasterIO(GF_Write, 0, r, columns, 1, row.data(), columns, 1, GDT_Float32, 0, 0),
              CE_None);
  }
  file.reset();  // written now
  // The raster is opened again from disk, so reads don't come from the dataset that wrote it.
  // Callers that need just the file may drop the result, which closes it.
  return GDALDatasetUniquePtr(GDALDataset::Open(path.c_str()));
}

// All cells in one list, the northern row first, with no data left as the -999 of the file.
Cells cellsOf(GDALDataset& file) {
  GDALRasterBand* const band = file.GetRasterBand(1);
  const int columns = band->GetXSize(), rows = band->GetYSize();
  Cells cells(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows));
  EXPECT_EQ(
      band->RasterIO(GF_Read, 0, 0, columns, rows, cells.data(), columns, rows, GDT_Float32, 0, 0),
      CE_None);
  return cells;
}

// 280 by 200 units, turned by 30 degrees. Over the 80 by 60 raster it covers the hole and also
// reaches past an edge, so both kinds of missing values take part in the comparisons.
constexpr ROTATED_GRID_TYPE turned{.origin_x = 1100,
                                   .origin_y = 2030,
                                   .cell_dx = 7,
                                   .cell_dy = 4,
                                   .angle = 30,
                                   .cols = 40,
                                   .rows = 50};

TEST(GdalBlocks, CoverTheRaster) {
  const TemporaryFolder folder;
  const GDALDatasetUniquePtr file = writeGround(folder.path("a.tif"), 1000, 700);
  GDAL_READ_BLOCKS blocks(*file->GetRasterBand(1));
  // Every block is copied to its place in the whole raster, so a wrong offset or a block left out
  // shows up in the comparison below.
  Cells cells(700'000);
  int count = 0;
  for (; blocks.next(); ++count)
    for (int row = 0; row < blocks.rows(); ++row)
      std::ranges::copy(blocks.row(row),
                        cells.begin() + (blocks.firstRow() + row) * 1000 + blocks.firstColumn());
  // Blocks of 256 make 4 across 1000 columns and 3 down 700 rows.
  EXPECT_EQ(count, 12);
  EXPECT_FALSE(blocks.next());
  // After the end the reader still describes the last block, which is cut short by the edges: 1000
  // - 3 * 256 = 232 columns and 700 - 2 * 256 = 188 rows.
  EXPECT_EQ(std::tuple(blocks.firstRow(), blocks.columns(), blocks.rows()),
            std::tuple(512, 232, 188));
  Cells expected = cellsOf(*file);
  // The block reader turns the file's no-data value into GridFile::empty, while cellsOf leaves it,
  // so the expected cells need the same change.
  std::ranges::replace(expected, -999.0F, GridFile::empty);
  EXPECT_EQ(comparable(cells), expected);
}

TEST(RotatedGrids, AreWarpedAsGdalwarpDoes) {
  const TemporaryFolder folder;
  const GDALDatasetUniquePtr source = writeGround(folder.path("a.tif"), 80, 60);
  {
    // gdalwarp writes into a file that exists, and so takes over its turned placement. It is
    // filled with -999 beforehand for the cells that no source reaches, and the block closes it
    // before the program opens it.
    GDALDatasetUniquePtr target(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        folder.path("b.tif").c_str(), turned.cols, turned.rows, 1, GDT_Float32, nullptr));
    target->SetGeoTransform(rotated_grid_geotransform(turned).data());
    target->GetRasterBand(1)->SetNoDataValue(-999);
    target->GetRasterBand(1)->Fill(-999);
  }
  // An error threshold of 0 makes gdalwarp transform each cell exactly instead of interpolating
  // places. XSCALE is 5 / 7, source cell over target cell; along the other axis 5 / 4 would exceed
  // 1, so YSCALE is 1. Without the file it writes there is nothing to compare, hence the ASSERT.
  ASSERT_EQ(
      std::system(("gdalwarp -q -et 0 -r bilinear -wo XSCALE=0.7142857142857143 -wo YSCALE=1 '" +
                   folder.path("a.tif") + "' '" + folder.path("b.tif") + "'")
                      .c_str()),
      0);
  const GDALDatasetUniquePtr expected(GDALDataset::Open(folder.path("b.tif").c_str()));

  const GDALDatasetUniquePtr vrt = create_rotated_vrt(*source, turned, CellKind::real);
  // The cells must be equal to the last bit, as no tolerance is given.
  EXPECT_EQ(cellsOf(*vrt), cellsOf(*expected));
  // The saved description is opened afresh, which shows that the file holds all that is needed to
  // find the source and warp it.
  write_rotated_vrt_file(*vrt, folder.path("c.vrt"));
  const GDALDatasetUniquePtr saved(GDALDataset::Open(folder.path("c.vrt").c_str()));
  ASSERT_TRUE(saved);
  EXPECT_EQ(cellsOf(*saved), cellsOf(*expected));
}

TEST(RotatedGrids, ShowAPlaneAsItIs) {
  const TemporaryFolder folder;
  writeGround(folder.path("a.tif"), 80, 60);
  ROTATED_GRID_TYPE grid{1060, 2010, 5, 5, 37, 10, 10};
  // A single flag asks for one sample in the middle of each cell, and CellKind::real for
  // interpolation.
  const GridSamples samples =
      gdal_grid_extract_grid_values(folder.path("a.tif"), CellKind::real, {true}, grid);
  ASSERT_EQ(samples.size(), 100U);
  for (const GRID_SAMPLE_TYPE& sample : samples) {
    const Point place = rotated_grid_point(grid, sample.col + 0.5, sample.row + 0.5);
    // Bilinear interpolation reproduces a plane exactly, so the value follows from the place.
    // Values belong to the middles of cells, hence the - 0.5: at (1102.5, 2297.5) the row is 0,
    // the column 20 and the value 20.
    const double row = (2300 - place.y) / 5 - 0.5, column = (place.x - 1000) / 5 - 0.5;
    ASSERT_NEAR(sample.value, row * 3 + column, 1e-3);
  }
}

// What gdallocationinfo finds at the points, -999 outside.
Cells valuesAt(const TemporaryFolder& folder, const std::vector<Point>& points) {
  {
    std::ofstream file(folder.path("points.txt"));
    // The usual six digits would turn 2147.4993 into 2147.5, which may lie in another cell.
    file.precision(12);
    for (const Point& point : points) file << point.x << ' ' << point.y << '\n';
  }
  EXPECT_EQ(std::system(("cd '" + folder.path() +
                         "' && gdallocationinfo -valonly -geoloc a.tif < points.txt > values.txt")
                            .c_str()),
            0);
  std::ifstream file(folder.path("values.txt"));
  Cells values;
  // A point outside the raster gives an empty line. It still adds a value, so that the list keeps
  // step with the points.
  for (std::string line; std::getline(file, line);)
    values.push_back(line.empty() ? -999 : std::stof(line));
  return values;
}

TEST(RotatedGrids, AreSampledWhereTheirCellsLie) {
  const TemporaryFolder folder;
  writeGround(folder.path("a.tif"), 80, 60);
  ROTATED_GRID_TYPE grid = turned;
  // The quarters at the origin and opposite to it.
  const GridSamples quarters = gdal_grid_extract_grid_values(
      folder.path("a.tif"), CellKind::integer, {true, false, false, true}, grid);
  std::vector<Point> points;
  for (const GRID_SAMPLE_TYPE& sample : quarters) {
    // Placement 1 is the quarter at the origin, a quarter of the cell along both sides, and
    // placement 4 the opposite one at three quarters.
    const double offset = sample.placement == 1 ? 0.25 : 0.75;
    points.push_back(rotated_grid_point(turned, sample.col + offset, sample.row + offset));
  }
  Cells values;
  for (const GRID_SAMPLE_TYPE& sample : quarters) values.push_back(sample.value);
  // Up to 40 * 50 * 2 = 4000 samples are possible. This keeps the comparison below from passing on
  // a few or none.
  EXPECT_GT(values.size(), 1000U);
  // CellKind::integer takes the cell that holds the point without interpolating, which is what
  // gdallocationinfo reports.
  EXPECT_EQ(values, valuesAt(folder, points));
}

TEST(RotatedGrids, GiveTheCornersAndMiddlesOfCoarseCells) {
  const TemporaryFolder folder;
  writeGround(folder.path("a.tif"), 80, 60);
  // 9 by 5 cells inside the raster, 2 by 1 coarse ones.
  const ROTATED_GRID_TYPE fine{.origin_x = 1010,
                               .origin_y = 2010,
                               .cell_dx = 5,
                               .cell_dy = 5,
                               .angle = 0,
                               .cols = 9,
                               .rows = 5};
  // Five points along a coarse cell span 4 steps and neighbours share their edge, so 9 by 5 points
  // make 2 by 1 coarse cells.
  const SubGridSamples samples = gdal_grid_extract_grid_valuesSGS(
      folder.path("a.tif"), CellKind::integer, {true, true, true, true}, fine, 5);
  // One less than the 9 by 5 in each direction.
  EXPECT_EQ(samples.fine.size(), 8U * 4U);
  std::string lattice;
  for (const GRID_SAMPLE_TYPE& sample : samples.lattice)
    lattice += std::to_string(sample.row) + std::to_string(sample.col) + "-" +
               std::to_string(sample.placement) + " ";
  // Each entry is row, column and placement. The samples run along a line through both coarse
  // cells before the next line starts: placements 1 and 2 of each cell, then 3 and 4.
  EXPECT_EQ(lattice, "00-1 00-2 01-1 01-2 00-3 00-4 01-3 01-4 ");
}

}  // namespace
}  // namespace vortan::test
