/*
 * Reads a raster band in blocks through one buffer that next fills anew, so a span from row holds
 * only until the following call.
 */
#include "library/grid/gdal/blocks.h"

#include <algorithm>

#include "grid/formats.h"
#include "grid/gdal/datasets.h"

namespace vortan {

GDAL_READ_BLOCKS::GDAL_READ_BLOCKS(GDALRasterBand& band, int leastColumns, int leastRows)
    : band_(band) {
  band.GetBlockSize(&blockColumns_, &blockRows_);
  blockColumns_ = std::min(std::max(leastColumns, blockColumns_), band.GetXSize());
  blockRows_ = std::min(std::max(leastRows, blockRows_), band.GetYSize());
}

bool GDAL_READ_BLOCKS::next() {
  // At first columns_ is 0, so the first call begins at 0, 0. With 250 columns and blocks of 100
  // the blocks start at 0, 100 and 200; the last is 50 wide, and 200 + 50 = 250 leads on to the
  // next rows.
  const bool isRowDone = firstColumn_ + columns_ == band_.GetXSize();
  const int row = firstRow_ + (isRowDone ? rows_ : 0);
  if (row == band_.GetYSize()) return false;
  firstColumn_ = isRowDone ? 0 : firstColumn_ + columns_;
  firstRow_ = row;
  columns_ = std::min(blockColumns_, band_.GetXSize() - firstColumn_);
  rows_ = std::min(blockRows_, band_.GetYSize() - firstRow_);
  cells_.resize(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows_));
  if (band_.RasterIO(GF_Read, firstColumn_, firstRow_, columns_, rows_, cells_.data(), columns_,
                     rows_, GDT_Float32, 0, 0) != CE_None)
    throw GridError("ERROR 0356 - Unable to read grid data");
  gdalUnpack(band_, cells_);
  return true;
}

}  // namespace vortan
