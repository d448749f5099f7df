/*
 * Moves float cells between memory and the chunks of an HDF5 dataset: the library only transfers
 * the packed bytes, and the packing itself is done here, chunk by chunk. `Dataset` opens the layer
 * and decides whether its layout and filters can be handled, and both directions depend on that
 * answer. A read goes from `readRows` through `unpack` to `unpackChunk`, which fetches bytes under
 * the lock, then inflates and unshuffles them outside it. A write shuffles and deflates first and
 * takes the lock to store the result. `Hdf5Lock` has to be held around calls of the HDF5 library.
 */
#include "grid/netcdf/chunks.h"

#include <hdf5.h>
#include <netcdf.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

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
    // With a `count` of 4, the bytes of number 1 go to places 1, 5, 9 and 13. The stride is
    // `count`, not `cells.size()`, so a span shorter than the chunk still lands in the right
    // places and leaves the rest of each plane untouched.
    for (std::size_t plane = 0; plane < planes; ++plane)
      bytes[plane * count + i] = static_cast<std::byte>(bits >> (8 * plane));
  }
}
// `bytes` may point at a later number than the first of the chunk: starting at number n shifts the
// place in every plane by n alike. A single row can thus be taken out of the middle, as long as
// `count` stays that of the entire chunk.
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
  // `lock_` is constructed before this body runs, so the setting is changed under the lock too.
  Hdf5Lock() { H5Eset_auto2(H5E_DEFAULT, nullptr, nullptr); }

 private:
  // Recursive, because locks nest: a `Handle` that ends within a locked scope takes the lock
  // again.
  std::scoped_lock<std::recursive_mutex> lock_{ncLock()};
};

// An identifier of that library, given back at the end.
class Handle {
 public:
  Handle(hid_t id = H5I_INVALID_HID) : id_(id) {}
  // A copy would give the same reference back twice.
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  ~Handle() {
    const Hdf5Lock lock;
    // Failed calls return negative identifiers, which hold nothing to give back.
    if (id_ >= 0) H5Idec_ref(id_);
  }
  operator hid_t() const { return id_; }

 private:
  hid_t id_;
};

// A file that the netCDF library has open can be opened again in the same way only, which differs
// between its versions.
hid_t openFile(const std::string& path, unsigned mode) {
  // The caller holds the lock, and owns the identifier that is returned.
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
    // A failed opening needs no check of its own: with an invalid identifier the calls below fail
    // too, and the negative rank leads to the early return, which leaves the dataset unusable.
    const Handle space(H5Dget_space(id_)), type(H5Dget_type(id_));
    const Handle properties(H5Dget_create_plist(id_));
    const int rank = H5Sget_simple_extent_ndims(space);
    if ((rank != 2 && rank != 3) || H5Tequal(type, H5T_IEEE_F32LE) <= 0 ||
        H5Pget_layout(properties) != H5D_CHUNKED)
      return;
    // A layer with rows and columns only has rank 2, so 1 is skipped: the library fills the places
    // 1 and 2, and the bands keep their default of 1. The rest of the code can then treat both
    // ranks alike.
    skipped_ = static_cast<std::size_t>(3 - rank);
    H5Sget_simple_extent_dims(space, size.data() + skipped_, nullptr);
    H5Pget_chunk(properties, rank, chunk.data() + skipped_);
    isUsable_ = readFilters(properties) && hasSoundChunks();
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
  // No chunk has 4 GiB, but a damaged file may say so.
  bool hasSoundChunks() const {
    // Counted in floating point, since a product of three 64-bit lengths could wrap around to a
    // small number and pass.
    double bytes = sizeof(float);
    for (const hsize_t length : chunk) bytes *= static_cast<double>(length);
    return bytes < 0x1p32;
  }

  bool readFilters(hid_t properties) {
    const int count = H5Pget_nfilters(properties);
    for (int i = 0; i < count; ++i) {
      unsigned flags = 0, settings = 0;
      std::size_t settingCount = 0;
      const H5Z_filter_t filter = H5Pget_filter2(properties, static_cast<unsigned>(i), &flags,
                                                 &settingCount, nullptr, 0, nullptr, &settings);
      // Shuffling has to come before Deflate, as reading undoes them in the reverse order; another
      // filter or order makes the layer unusable. The bit is the filter's position: shuffle at 0
      // and Deflate at 1 give the masks 1 and 2, the same numbering that a chunk's own mask of
      // left-out filters uses.
      if (filter == H5Z_FILTER_SHUFFLE && deflateBit == 0)
        shuffleBit = 1U << i;
      else if (filter == H5Z_FILTER_DEFLATE && deflateBit == 0)
        deflateBit = 1U << i;
      else
        return false;
    }
    return true;
  }

  // The order matters: `id_` is opened from `file_`, so the file must be initialised first, and it
  // is given back last.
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
      : name_(layer), dataset_(path, layer, H5F_ACC_RDONLY) {}
  bool fits(std::size_t rows, std::size_t columns) const {
    return dataset_.isUsable() && dataset_.size[1] == rows && dataset_.size[2] == columns;
  }

  // Chunks that are read in part only stay for the next call.
  void readRows(std::size_t band, std::size_t first, std::span<float> cells,
                double noData) override {
    const std::size_t columns = dataset_.size[2], height = dataset_.chunk[1];
    const std::size_t end = first + cells.size() / columns;
    // The end of the last chunk that can be unpacked straight into `cells`. With chunks of 10 rows
    // in a layer of 25, an `end` of 23 gives 20, but an `end` of 25 stays 25, because the short
    // last chunk is then wanted completely.
    const std::size_t wholeEnd = end == dataset_.size[1] ? end : end / height * height;
    for (std::size_t row = first; row < end;) {
      const std::size_t begin = row / height * height;
      const bool isWhole = row == begin && row < wholeEnd;
      // Reading rows 5 to 22 of that layer takes three steps: 5 to 9 by way of `kept_`, 10 to 19
      // directly, and 20 to 22 by way of `kept_` again. Whole chunks are taken in one go, so that
      // `unpack` can share them out.
      const std::size_t next = isWhole ? wholeEnd : std::min(begin + height, end);
      const std::span<float> part = cells.first((next - row) * columns);
      if (isWhole) {
        unpack(band, row, part, noData);
      } else {
        keep(band, begin, noData);
        std::ranges::copy(std::span(kept_).subspan((row - begin) * columns, part.size()),
                          part.begin());
      }
      cells = cells.subspan(part.size());
      row = next;
    }
  }

 private:
  struct Buffers {
    std::vector<std::byte> packed, plain;
    StripUnpacker inflate{tiffDeflate};
    // Set by the library for each chunk it reads, with the bits of `shuffleBit` and `deflateBit`.
    unsigned leftOut = 0;  // the filters that did nothing for a chunk
  };

  void keep(std::size_t band, std::size_t row, double noData) {
    // A caller that goes down the layer a few rows at a time asks for the same row of chunks
    // repeatedly, and it is unpacked once only.
    if (!kept_.empty() && keptBand_ == band && keptRow_ == row) return;
    // The last row of chunks may reach beyond the layer: at row 20 of 25, with chunks of 10, only
    // 5 rows are kept.
    const std::size_t rows = std::min<std::size_t>(dataset_.chunk[1], dataset_.size[1] - row);
    kept_.resize(rows * dataset_.size[2]);
    unpack(band, row, kept_, noData);
    keptBand_ = band;
    keptRow_ = row;
  }

  // The rows begin with a chunk and end with one.
  void unpack(std::size_t band, std::size_t first, std::span<float> cells, double noData) {
    const std::size_t columns = dataset_.size[2];
    // Rounded up, so a narrower remainder counts as a chunk: 250 columns in chunks of 100 give 3.
    // Chunk number 4 is then in the second row of chunks and begins at column 100.
    const std::size_t acrossRows = (columns + dataset_.chunk[2] - 1) / dataset_.chunk[2];
    const std::size_t rows = cells.size() / columns;
    const std::size_t chunks = (rows + dataset_.chunk[1] - 1) / dataset_.chunk[1] * acrossRows;
    const auto unpackOne = [&](Buffers& buffers, std::int64_t number) {
      const auto i = static_cast<std::size_t>(number);
      const std::size_t row = i / acrossRows * dataset_.chunk[1];
      const std::size_t column = i % acrossRows * dataset_.chunk[2];
      unpackChunk({band, first + row, column}, cells.subspan(row * columns + column), noData,
                  buffers);
    };
    const auto newBuffers = [] { return Buffers(); };
    // The chunks cover separate cells, so they can be unpacked at the same time without a lock on
    // `cells`.
    inAnyOrder(static_cast<std::int64_t>(chunks), newBuffers, unpackOne);
  }

  // `cells` begins where the chunk does.
  void unpackChunk(const std::array<hsize_t, 3>& place, std::span<float> cells, double noData,
                   Buffers& buffers) const {
    const auto& [bands, rows, columns] = dataset_.chunk;
    // Chunks at the right and lower edges are stored in full size, but only the part inside the
    // layer is copied.
    const std::size_t width = std::min(columns, dataset_.size[2] - place[2]);
    const std::size_t height = std::min(rows, dataset_.size[1] - place[1]);
    const std::byte* numbers = plainBytes(place, buffers);
    // Must follow `plainBytes`, which sets `leftOut` for this chunk. A filter may be declared for
    // the layer and still have been skipped for a single chunk.
    const bool isShuffled = (dataset_.shuffleBit & ~buffers.leftOut) != 0;
    // The first number of the wanted band within the chunk: band 6 in chunks of 4 bands is the
    // third one there, so two bands are skipped. From row to row it moves by the chunk's full
    // width, not by the clipped `width`.
    std::size_t number = place[0] % bands * rows * columns;
    for (std::size_t row = 0; row < height; ++row, number += columns) {
      const std::span<float> line = cells.subspan(row * dataset_.size[2], width);
      if (!numbers)
        std::ranges::fill(line, noValue);
      else if (isShuffled)
        unshuffle(numbers + number, dataset_.cellsOfChunk(), line);
      else
        std::memcpy(line.data(), numbers + number * sizeof(float), line.size_bytes());
      if (numbers) clearNoData(line, noData);
    }
  }

  // Without Deflate, but perhaps shuffled. nullptr: the chunk was never written.
  const std::byte* plainBytes(const std::array<hsize_t, 3>& place, Buffers& buffers) const {
    if (!readPacked(place, buffers)) return nullptr;
    if ((dataset_.deflateBit & ~buffers.leftOut) == 0) {
      // Without Deflate the size is known exactly, and a shorter chunk would be read past its end.
      if (buffers.packed.size() != dataset_.cellsOfChunk() * sizeof(float)) fail(call_, name_);
      return buffers.packed.data();
    }
    constexpr std::size_t highestRatio = 1100;  // of Deflate
    // Checked before the memory is taken: a chunk of 1,100,000 cells with fewer than 1000 packed
    // bytes is refused.
    if (dataset_.cellsOfChunk() / highestRatio > buffers.packed.size()) fail(call_, name_);
    buffers.plain.resize(dataset_.cellsOfChunk() * sizeof(float));
    if (!buffers.inflate.unpack(buffers.packed, buffers.plain)) fail(call_, name_);
    return buffers.plain.data();
  }

  bool readPacked(const std::array<hsize_t, 3>& place, Buffers& buffers) const {
    // A band beyond the present end counts as never written, so its cells become NaN instead of an
    // error.
    if (place[0] >= dataset_.size[0]) return false;
    const Hdf5Lock lock;
    // The library wants the corner of the chunk. Rows and columns are on one already, but the band
    // may lie inside: band 6 in chunks of 4 becomes 4.
    const std::array<hsize_t, 3> begin{place[0] / dataset_.chunk[0] * dataset_.chunk[0], place[1],
                                       place[2]};
    hsize_t size = 0;
    if (H5Dget_chunk_storage_size(dataset_.id(), dataset_.counts(begin), &size) < 0 || size == 0) {
      // It is broken or was never written, which only a look at all chunks tells.
      haddr_t address = HADDR_UNDEF;
      if (H5Dget_chunk_info_by_coord(dataset_.id(), dataset_.counts(begin), nullptr, &address,
                                     &size) < 0 ||
          address != HADDR_UNDEF)
        fail(call_, name_);
      return false;
    }
    // The lock lasts until the bytes are read; inflating happens after it in `plainBytes`, which
    // lets other threads read meanwhile.
    buffers.packed.resize(size);
    if (H5Dread_chunk(dataset_.id(), H5P_DEFAULT, dataset_.counts(begin), &buffers.leftOut,
                      buffers.packed.data()) < 0)
      fail(call_, name_);
    return true;
  }

  static constexpr std::string_view call_ = "nf90_get_var";
  std::string name_;
  Dataset dataset_;
  std::vector<float> kept_;  // rows of chunks
  std::size_t keptBand_ = 0, keptRow_ = 0;
};

}  // namespace

std::unique_ptr<NcChunkReader> ncOpenChunks(const std::string& file, const std::string& layer,
                                            std::size_t rows, std::size_t columns) {
  // Held to the end, so that opening, checking and, for a layer that does not fit, closing happen
  // without another thread in between.
  const Hdf5Lock lock;
  auto reader = std::make_unique<Reader>(file, layer);
  return reader->fits(rows, columns) ? std::move(reader) : nullptr;
}

// ---- Writing

void ncWriteChunks(const std::string& file, const std::string& layer, std::size_t band,
                   std::span<const float> cells, int level) {
  constexpr std::string_view call = "nf90_put_var";
  // The lock ends with this lambda. If it lasted for the entire function, other threads would wait
  // for it when they store their chunks.
  const Dataset dataset = [&] {
    const Hdf5Lock lock;
    return Dataset(file, layer, H5F_ACC_RDWR);
  }();
  if (!dataset.isUsable()) fail(call, layer);
  // Writing past the last band makes the layer longer first. `dataset.size` keeps the old number
  // of bands.
  if (band >= dataset.size[0]) {
    const Hdf5Lock lock;
    if (H5Dset_extent(dataset.id(), dataset.counts({band + 1, dataset.size[1], dataset.size[2]})) <
        0)
      fail(call, layer);
  }

  struct Packer {
    std::vector<std::byte> plain;
    StripPacker deflate;
    // A view that carries the result from the packing step to the writing step; it does not own
    // the bytes.
    std::span<const std::byte> packed{};
  };
  const std::size_t count = dataset.cellsOfChunk();
  // Runs of `count` cells are chunks only because each chunk holds whole rows of one band. For
  // 2500 cells and chunks of 1000 there are 3, the last with 500 cells.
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
        // A short last chunk is still stored in full size. `shuffle` leaves the places after
        // `length` as they are, and they may hold numbers of an earlier chunk.
        if (length < count) std::ranges::fill(packer.plain, std::byte{0});
        shuffle(cells.subspan(first, length), count, packer.plain.data());
        packer.packed = packer.deflate.pack(packer.plain);
      },
      [&](const Packer& packer, std::int64_t number) {
        const Hdf5Lock lock;
        const hsize_t row = static_cast<hsize_t>(number) * dataset.chunk[1];
        // Cleared first, so that a value found after a failure comes from this call, such as a
        // full disk; without one, the general HDF5 error is reported.
        errno = 0;
        // The mask 0 tells the library that no filter was left out, so the bytes must be both
        // shuffled and deflated.
        if (H5Dwrite_chunk(dataset.id(), H5P_DEFAULT, 0, dataset.counts({band, row, 0}),
                           packer.packed.size(), packer.packed.data()) < 0)
          ncCheckStatus(errno != 0 ? errno : NC_EHDFERR, joined(call, "(", layer, ")"));
      });
}

}  // namespace vortan
