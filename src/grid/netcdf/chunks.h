// The cells of a layer in a netCDF-4 file, which is an HDF5 file: 32-bit numbers in packed blocks,
// the chunks. The netCDF library packs and unpacks in a single thread; this does it in all of them,
// in a file that the library has open. Rows and bands count from 0, in the file's order.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

namespace vortan {

class NcChunkReader {
 public:
  virtual ~NcChunkReader() = default;
  // As many rows as there is room for. Cells without data are NaN.
  virtual void readRows(std::size_t band, std::size_t first, std::span<float> cells,
                        double noData) = 0;
};
// nullptr when the layer is stored in another way or has another size.
std::unique_ptr<NcChunkReader> ncOpenChunks(const std::string& file, const std::string& layer,
                                            std::size_t rows, std::size_t columns);

// Writes a whole band of a layer whose chunks hold whole rows and are shuffled and deflated.
void ncWriteChunks(const std::string& file, const std::string& layer, std::size_t band,
                   std::span<const float> cells, int level);

}  // namespace vortan
