#include "library/grid/gdal/blocks.h"

#include <algorithm>

#include "grid/formats.h"
#include "grid/gdal/datasets.h"

namespace vortan {

GDAL_READ_BLOCKS::GDAL_READ_BLOCKS(GDALRasterBand& band, int leastColumns, int leastRows)
    : band_(band), noData_(gdalNoData(band)) {
  band.GetBlockSize(&blockColumns_, &blockRows_);
  blockColumns_ = std::min(std::max(leastColumns, blockColumns_), band.GetXSize());
  blockRows_ = std::min(std::max(leastRows, blockRows_), band.GetYSize());
}

bool GDAL_READ_BLOCKS::next() {
  firstColumn_ += columns_;
  if (firstColumn_ == band_.GetXSize()) {
    firstColumn_ = 0;
    firstRow_ += rows_;
  }
  if (firstRow_ == band_.GetYSize()) return false;
  columns_ = std::min(blockColumns_, band_.GetXSize() - firstColumn_);
  rows_ = std::min(blockRows_, band_.GetYSize() - firstRow_);
  cells_.resize(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows_));
  if (band_.RasterIO(GF_Read, firstColumn_, firstRow_, columns_, rows_, cells_.data(), columns_,
                     rows_, GDT_Float32, 0, 0) != CE_None)
    throw GridError("ERROR 0356 - Unable to read grid data");
  clearNoData(cells_, noData_);
  return true;
}

}  // namespace vortan
