#include "grid/netcdf/chunks.h"

#include <hdf5.h>
#include <netcdf.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

#include "common/files/file_unit.h"
#include "common/netcdf/calls.h"
#include "common/text/text.h"
#include "grid/grid.h"
#include "grid/tiff/codecs.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::size_t planes = sizeof(float);

// The filter "shuffle" puts the lowest byte of each number first, then the next one of each, and so
// on. `count`: the numbers that were shuffled together.
void shuffle(std::span<const float> cells, std::size_t count, std::byte* bytes) {
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const auto bits = std::bit_cast<std::uint32_t>(cells[i]);
    for (std::size_t plane = 0; plane < planes; ++plane)
      bytes[plane * count + i] = static_cast<std::byte>(bits >> (8 * plane));
  }
}
void unshuffle(const std::byte* bytes, std::size_t count, std::span<float> cells) {
  for (std::size_t i = 0; i < cells.size(); ++i) {
    std::uint32_t bits = 0;
    for (std::size_t plane = 0; plane < planes; ++plane)
      bits |= static_cast<std::uint32_t>(bytes[plane * count + i]) << (8 * plane);
    cells[i] = std::bit_cast<float>(bits);
  }
}

// The HDF5 library for one thread at a time, without its own words on the console.
class Hdf5Lock {
 public:
  Hdf5Lock() { H5Eset_auto2(H5E_DEFAULT, nullptr, nullptr); }

 private:
  std::scoped_lock<std::recursive_mutex> lock_{ncLock()};
};

// An identifier of that library, given back at the end.
class Handle {
 public:
  Handle(hid_t id = H5I_INVALID_HID) : id_(id) {}
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  ~Handle() {
    const Hdf5Lock lock;
    if (id_ >= 0) H5Idec_ref(id_);
  }
  operator hid_t() const { return id_; }

 private:
  hid_t id_;
};

// A file that the netCDF library has open can be opened again in the same way only, which differs
// between its versions.
hid_t openFile(const std::string& path, unsigned mode) {
  const Handle access(H5Pcreate(H5P_FILE_ACCESS));
  for (const H5F_close_degree_t close : {H5F_CLOSE_WEAK, H5F_CLOSE_SEMI, H5F_CLOSE_STRONG}) {
    H5Pset_fclose_degree(access, close);
    const hid_t file = H5Fopen(path.c_str(), mode, access);
    if (file >= 0) return file;
  }
  return H5I_INVALID_HID;
}

// A layer as HDF5 sees it.
class Dataset {
 public:
  Dataset(const std::string& path, const std::string& layer, unsigned mode)
      : file_(openFile(path, mode)), id_(H5Dopen2(file_, joined("/", layer).c_str(), H5P_DEFAULT)) {
    const Handle space(H5Dget_space(id_)), type(H5Dget_type(id_));
    const Handle properties(H5Dget_create_plist(id_));
    const int rank = H5Sget_simple_extent_ndims(space);
    if ((rank != 2 && rank != 3) || H5Tequal(type, H5T_IEEE_F32LE) <= 0 ||
        H5Pget_layout(properties) != H5D_CHUNKED)
      return;
    skipped_ = static_cast<std::size_t>(3 - rank);
    H5Sget_simple_extent_dims(space, size.data() + skipped_, nullptr);
    H5Pget_chunk(properties, rank, chunk.data() + skipped_);
    isUsable_ = readFilters(properties);
  }

  bool isUsable() const { return isUsable_; }
  hid_t id() const { return id_; }
  // A place or size as the library takes it: without bands where the layer has none.
  const hsize_t* counts(const std::array<hsize_t, 3>& all) const { return all.data() + skipped_; }
  std::size_t cellsOfChunk() const { return chunk[0] * chunk[1] * chunk[2]; }

  std::array<hsize_t, 3> size{1, 1, 1};  // bands, rows and columns
  std::array<hsize_t, 3> chunk{1, 1, 1};
  // The filters of a chunk as bits of a mask; 0: it has none.
  unsigned shuffleBit = 0, deflateBit = 0;

 private:
  bool readFilters(hid_t properties) {
    const int count = H5Pget_nfilters(properties);
    for (int i = 0; i < count; ++i) {
      unsigned flags = 0, settings = 0;
      std::size_t settingCount = 0;
      const H5Z_filter_t filter = H5Pget_filter2(properties, static_cast<unsigned>(i), &flags,
                                                 &settingCount, nullptr, 0, nullptr, &settings);
      if (filter == H5Z_FILTER_SHUFFLE && deflateBit == 0)
        shuffleBit = 1U << i;
      else if (filter == H5Z_FILTER_DEFLATE && deflateBit == 0)
        deflateBit = 1U << i;
      else
        return false;
    }
    return true;
  }

  Handle file_, id_;
  std::size_t skipped_ = 0;
  bool isUsable_ = false;
};

[[noreturn]] void fail(std::string_view call, std::string_view layer) {
  throw NetcdfError(joined(call, "(", layer, ")"), nc_strerror(NC_EHDFERR));
}

// ---- Reading

class Reader : public NcChunkReader {
 public:
  Reader(const std::string& path, const std::string& layer)
      : name_(layer), dataset_(path, layer, H5F_ACC_RDONLY) {
    if (!file_.open(path, FileUnit::Access::read)) fail("nf90_open", layer);
  }
  bool fits(std::size_t rows, std::size_t columns) const {
    return dataset_.isUsable() && dataset_.size[1] == rows && dataset_.size[2] == columns;
  }

  // Chunks that are read in part only stay for the next call.
  void readRows(std::size_t band, std::size_t first, std::span<float> cells,
                double noData) override {
    const std::size_t columns = dataset_.size[2], rowsOfChunk = dataset_.chunk[1];
    const std::size_t end = first + cells.size() / columns;
    for (std::size_t row = first; row < end;) {
      const std::size_t begin = row / rowsOfChunk * rowsOfChunk;
      const std::size_t whole = end == dataset_.size[1] ? end : end / rowsOfChunk * rowsOfChunk;
      std::size_t next = whole;
      if (row != begin || next <= row) {
        next = std::min(begin + rowsOfChunk, end);
        keep(band, begin, noData);
        const auto from = kept_.begin() + static_cast<std::ptrdiff_t>((row - begin) * columns);
        std::copy_n(from, (next - row) * columns, cells.begin());
      } else {
        unpack(band, row, cells.first((next - row) * columns), noData);
      }
      cells = cells.subspan((next - row) * columns);
      row = next;
    }
  }

 private:
  struct Chunk {
    std::size_t row, column;
    haddr_t address = HADDR_UNDEF;  // in the file; undefined: never written
    hsize_t size = 0;
    unsigned leftOut = 0;  // the filters that did nothing for it
  };
  struct Buffers {
    std::vector<std::byte> packed, plain;
    StripUnpacker inflate{tiffDeflate};
  };

  void keep(std::size_t band, std::size_t row, double noData) {
    if (!kept_.empty() && keptBand_ == band && keptRow_ == row) return;
    const std::size_t rows = std::min<std::size_t>(dataset_.chunk[1], dataset_.size[1] - row);
    kept_.resize(rows * dataset_.size[2]);
    unpack(band, row, kept_, noData);
    keptBand_ = band;
    keptRow_ = row;
  }

  // The rows begin with a chunk and end with one.
  void unpack(std::size_t band, std::size_t first, std::span<float> cells, double noData) {
    const std::vector<Chunk> chunks = findChunks(band, first, cells.size() / dataset_.size[2]);
    std::atomic<std::size_t> next = 0;
    inThreads(std::min<std::int64_t>(std::ssize(chunks), threadCount()), [&] {
      Buffers buffers;
      for (std::size_t i = next++; i < chunks.size(); i = next++) {
        const std::size_t place = (chunks[i].row - first) * dataset_.size[2] + chunks[i].column;
        unpack(chunks[i], band, cells.subspan(place), noData, buffers);
      }
    });
  }

  std::vector<Chunk> findChunks(std::size_t band, std::size_t first, std::size_t rows) const {
    const Hdf5Lock lock;
    std::vector<Chunk> chunks;
    const std::size_t begin = band / dataset_.chunk[0] * dataset_.chunk[0];
    for (std::size_t row = first; row < first + rows; row += dataset_.chunk[1]) {
      for (std::size_t column = 0; column < dataset_.size[2]; column += dataset_.chunk[2]) {
        Chunk& chunk = chunks.emplace_back(Chunk{row, column});
        if (band < dataset_.size[0] &&
            H5Dget_chunk_info_by_coord(dataset_.id(), dataset_.counts({begin, row, column}),
                                       &chunk.leftOut, &chunk.address, &chunk.size) < 0)
          fail("nf90_get_var", name_);
      }
    }
    return chunks;
  }

  // `cells` begins where the chunk does.
  void unpack(const Chunk& chunk, std::size_t band, std::span<float> cells, double noData,
              Buffers& buffers) const {
    const std::size_t columns = dataset_.size[2];
    const std::size_t width = std::min<std::size_t>(dataset_.chunk[2], columns - chunk.column);
    const std::size_t height =
        std::min<std::size_t>(dataset_.chunk[1], dataset_.size[1] - chunk.row);
    const std::byte* numbers = chunk.address == HADDR_UNDEF ? nullptr : plainBytes(chunk, buffers);
    const bool isShuffled = (dataset_.shuffleBit & ~chunk.leftOut) != 0;
    std::size_t number = band % dataset_.chunk[0] * dataset_.chunk[1] * dataset_.chunk[2];
    for (std::size_t row = 0; row < height; ++row, number += dataset_.chunk[2]) {
      const std::span<float> line = cells.subspan(row * columns, width);
      if (!numbers)
        std::ranges::fill(line, noValue);
      else if (isShuffled)
        unshuffle(numbers + number, dataset_.cellsOfChunk(), line);
      else
        std::memcpy(line.data(), numbers + number * sizeof(float), line.size_bytes());
      if (numbers) clearNoData(line, noData);
    }
  }

  // Without Deflate, but perhaps shuffled.
  const std::byte* plainBytes(const Chunk& chunk, Buffers& buffers) const {
    const std::size_t size = dataset_.cellsOfChunk() * sizeof(float);
    const bool isDeflated = (dataset_.deflateBit & ~chunk.leftOut) != 0;
    constexpr std::size_t highestRatio = 1100;  // of Deflate
    if (isDeflated ? size / highestRatio > chunk.size : size != chunk.size)
      fail("nf90_get_var", name_);
    buffers.packed.resize(chunk.size);
    if (!file_.readAt(static_cast<std::int64_t>(chunk.address), buffers.packed.data(), chunk.size))
      fail("nf90_get_var", name_);
    if (!isDeflated) return buffers.packed.data();
    buffers.plain.resize(size);
    if (!buffers.inflate.unpack(buffers.packed, buffers.plain)) fail("nf90_get_var", name_);
    return buffers.plain.data();
  }

  std::string name_;
  Dataset dataset_;
  FileUnit file_;
  std::vector<float> kept_;  // rows of chunks
  std::size_t keptBand_ = 0, keptRow_ = 0;
};

}  // namespace

std::unique_ptr<NcChunkReader> ncOpenChunks(const std::string& file, const std::string& layer,
                                            std::size_t rows, std::size_t columns) {
  const Hdf5Lock lock;
  auto reader = std::make_unique<Reader>(file, layer);
  return reader->fits(rows, columns) ? std::move(reader) : nullptr;
}

// ---- Writing

void ncWriteChunks(const std::string& file, const std::string& layer, std::size_t band,
                   std::span<const float> cells, int level) {
  constexpr std::string_view call = "nf90_put_var";
  const Dataset dataset = [&] {
    const Hdf5Lock lock;
    return Dataset(file, layer, H5F_ACC_RDWR);
  }();
  if (!dataset.isUsable()) fail(call, layer);
  if (band >= dataset.size[0]) {
    const Hdf5Lock lock;
    if (H5Dset_extent(dataset.id(), dataset.counts({band + 1, dataset.size[1], dataset.size[2]})) <
        0)
      fail(call, layer);
  }

  struct Packer {
    std::vector<std::byte> plain;
    StripPacker deflate;
    std::span<const std::byte> packed{};
  };
  const std::size_t count = dataset.cellsOfChunk();
  const std::size_t chunks = (cells.size() + count - 1) / count;
  inOrder(
      static_cast<std::int64_t>(chunks),
      [&] {
        return Packer{std::vector<std::byte>(count * sizeof(float)),
                      StripPacker(tiffDeflate, level)};
      },
      [&](Packer& packer, std::int64_t number) {
        const std::size_t first = static_cast<std::size_t>(number) * count;
        const std::size_t length = std::min(count, cells.size() - first);
        if (length < count) std::ranges::fill(packer.plain, std::byte{0});
        shuffle(cells.subspan(first, length), count, packer.plain.data());
        packer.packed = packer.deflate.pack(packer.plain);
      },
      [&](const Packer& packer, std::int64_t number) {
        const Hdf5Lock lock;
        const hsize_t row = static_cast<hsize_t>(number) * dataset.chunk[1];
        errno = 0;
        if (H5Dwrite_chunk(dataset.id(), H5P_DEFAULT, 0, dataset.counts({band, row, 0}),
                           packer.packed.size(), packer.packed.data()) < 0)
          ncCheckStatus(errno != 0 ? errno : NC_EHDFERR, joined(call, "(", layer, ")"));
      });
}

}  // namespace vortan
