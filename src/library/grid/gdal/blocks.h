// A band of any raster, read block by block: for rasters that are too large for memory.
//
//   GDAL_READ_BLOCKS blocks(*dataset->GetRasterBand(1));
//   while (blocks.next())
//     for (int row = 0; row < blocks.rows(); ++row) use(blocks.firstRow() + row, blocks.row(row));
#pragma once

#include <gdal_priv.h>

#include <span>

#include "grid/grid.h"

namespace vortan {

class GDAL_READ_BLOCKS {
 public:
  // Blocks are those of the file, or larger ones when they are asked for.
  explicit GDAL_READ_BLOCKS(GDALRasterBand& band, int leastColumns = 1, int leastRows = 1);

  // From west to east, then to the next blocks in the file's order of rows. False when there is
  // none left: the last one stays. Throws a GridError.
  bool next();

  // Of the block in the raster, counted from 0 as the file has them.
  int firstRow() const { return firstRow_; }
  int firstColumn() const { return firstColumn_; }
  int rows() const { return rows_; }
  int columns() const { return columns_; }
  // A row of the block. Cells without data are NaN.
  std::span<const float> row(int row) const {
    return {cells_.data() + static_cast<std::ptrdiff_t>(row) * columns_,
            static_cast<std::size_t>(columns_)};
  }

 private:
  GDALRasterBand& band_;
  int blockColumns_, blockRows_;
  int firstRow_ = 0, firstColumn_ = 0;
  int rows_ = 0, columns_ = 0;
  GridCells cells_;
};

}  // namespace vortan
