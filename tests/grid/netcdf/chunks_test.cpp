/*
 * Checks a reader of NetCDF chunks against the library itself. The first test writes five bands
 * under four kinds of packing, then reads them in pieces of rows both through the reader and with
 * nc_get_vara_float, and the cells have to agree. The second expects no reader at all for
 * variables of other kinds.
 */
#include "grid/netcdf/chunks.h"

#include <gtest/gtest.h>
#include <netcdf.h>

#include "common/netcdf/file.h"
#include "grid/grid.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

constexpr std::size_t bands = 5, rows = 7, columns = 9;
constexpr float noData = -999;

struct Packing {
  int shuffle, deflate;
  std::vector<std::size_t> chunk;
};

// The third band was never written; every fifth cell holds nothing.
void writeBands(const std::string& path, const Packing& packing) {
  NetcdfFile file = NetcdfFile::create(path, NC_NETCDF4);
  const std::vector<int> dimensions = {file.addDimension("time", NC_UNLIMITED),
                                       file.addDimension("y", rows),
                                       file.addDimension("x", columns)};
  const int depth = file.addVariable("depth", NC_FLOAT, dimensions);
  file.putNumbers(depth, "_FillValue", NC_FLOAT, {noData});
  ncCall("chunks", nc_def_var_chunking, file, depth, NC_CHUNKED, packing.chunk.data());
  ncCall("packing", nc_def_var_deflate, file, depth, packing.shuffle, packing.deflate, 1);
  ncCall("end", nc_enddef, file);
  for (std::size_t band = 0; band < bands; ++band) {
    // Writing band 3 later still stretches the unlimited dimension over this gap, so band 2 exists
    // and reads as _FillValue.
    if (band == 2) continue;
    std::vector<float> cells(rows * columns);
    // Eighths are exact in a float, so cells can be compared without tolerance: band 1, i = 1
    // gives 1001 / 8 = 125.125.
    for (std::size_t i = 0; i < cells.size(); ++i)
      cells[i] = i % 5 == 0 ? noData : static_cast<float>(band * 1000 + i) / 8;
    const std::size_t start[] = {band, 0, 0}, count[] = {1, rows, columns};
    ncCall("cells", nc_put_vara_float, file, depth, start, count, cells.data());
  }
  file.close();
}

TEST(NetcdfChunks, HoldWhatTheLibraryReads) {
  // Chunks of 4 rows overhang the 7 rows by one. With 2 or 3 bands a chunk, the unwritten band
  // shares a chunk with written ones; with 1 it has none of its own.
  for (const Packing& packing : {Packing{1, 1, {1, 4, columns}}, Packing{1, 1, {2, 3, 4}},
                                 Packing{0, 1, {1, rows, 5}}, Packing{1, 0, {3, 2, 2}}}) {
    const TemporaryFolder folder;
    writeBands(folder.path("a.nc"), packing);
    const NetcdfFile file = NetcdfFile::open(folder.path("a.nc"));
    const std::unique_ptr<NcChunkReader> chunks = ncOpenChunks(file.name(), "depth", rows, columns);
    ASSERT_TRUE(chunks);
    for (std::size_t band = 0; band < bands; ++band) {
      // Pieces of 3 start at rows 0, 3 and 6, the last with one row; rows 3 to 5 cross the border
      // of a chunk of 4.
      for (const std::size_t piece : {1, 3, 7}) {
        for (std::size_t first = 0; first < rows; first += piece) {
          const std::size_t start[] = {band, first, 0};
          const std::size_t count[] = {1, std::min(piece, rows - first), columns};
          std::vector<float> expected(count[1] * columns), cells(expected.size());
          // Variable 0 is depth, the first one defined.
          ncCall("cells", nc_get_vara_float, file, 0, start, count, expected.data());
          clearNoData(expected, noData);
          chunks->readRows(band, first, cells, noData);
          EXPECT_EQ(comparable(cells), comparable(expected)) << band << " " << first;
        }
      }
    }
  }
}

TEST(NetcdfChunks, AreLeftToTheLibraryWhenTheyDiffer) {
  const TemporaryFolder folder;
  NetcdfFile file = NetcdfFile::create(folder.path("a.nc"), NC_NETCDF4);
  const std::vector<int> dimensions = {file.addDimension("y", 2), file.addDimension("x", 2)};
  file.addVariable("whole", NC_FLOAT, dimensions);
  const int checked = file.addVariable("checked", NC_FLOAT, dimensions);
  ncCall("sums", nc_def_var_fletcher32, file, checked, NC_FLETCHER32);
  const int real = file.addVariable("real", NC_DOUBLE, dimensions);
  ncCall("packing", nc_def_var_deflate, file, real, 1, 1, 1);
  file.close();
  // In turn: not chunked, with checksums, of doubles, and not there.
  for (const std::string layer : {"whole", "checked", "real", "missing"})
    EXPECT_FALSE(ncOpenChunks(folder.path("a.nc"), layer, 2, 2)) << layer;
}

}  // namespace
}  // namespace vortan::test
