#include "grid/tiff/image.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>
#include <limits>
#include <string>

#include "grid/grid.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr int differences = 2;  // the predictor
constexpr std::int64_t cellSize = sizeof(float);

// Strips can be small, so threads take several of them at a time.
class Steps {
 public:
  Steps(std::int64_t firstStrip, std::int64_t endStrip)
      : first_(firstStrip),
        end_(endStrip),
        size_(std::clamp<std::int64_t>((endStrip - firstStrip) / (4 * threadCount()), 1, 32)) {}

  std::int64_t count() const { return (end_ - first_ + size_ - 1) / size_; }
  std::int64_t begin(std::int64_t step) const { return first_ + step * size_; }
  std::int64_t end(std::int64_t step) const { return std::min(begin(step + 1), end_); }

 private:
  std::int64_t first_, end_, size_;
};

std::string_view asText(std::span<const std::byte> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

bool usesPredictor(std::int64_t compression) {
  return compression == tiffLzw || compression == tiffDeflate;
}

// ---- Reading

constexpr std::int64_t mostExpansion = 4096;  // of a packed strip, by any codec
constexpr std::int64_t mostCells = std::numeric_limits<std::int64_t>::max() / cellSize;

[[noreturn]] void failForData() {
  throw GridError("ERROR 0653 - Uncompressing data - data may be corrupt");
}

}  // namespace

TiffBand::TiffBand(const TiffSource& source, const TIF_HEADER_TYPE& header, double noData)
    : source_(source),
      order_(header.byteOrder),
      compression_(static_cast<int>(header.value(tagCompression, tiffPlain))),
      hasDifferences_(usesPredictor(compression_) && header.value(tagPredictor, 1) == differences),
      rows_(header.value(tagImageLength, 0)),
      columns_(header.value(tagImageWidth, 0)),
      // Without the tag, or with its largest value, all rows are one strip.
      storedRowsPerStrip_(std::min(header.value(tagRowsPerStrip, rows_), rows_)),
      // Any row of a plain strip can be read alone.
      rowsPerStrip_(compression_ == tiffPlain ? 1 : storedRowsPerStrip_),
      noData_(noData) {
  const TIF_DIR_TYPE* offsets = header.find(tagStripOffsets);
  const TIF_DIR_TYPE* sizes = header.find(tagStripByteCounts);
  if (!offsets || !sizes || rows_ < 1 || columns_ < 1 || storedRowsPerStrip_ < 1 ||
      columns_ > mostCells / rows_)
    throw GridError("ERROR 0635 - Unexpected issue reading TIF Header");

  const std::int64_t count = (rows_ - 1) / storedRowsPerStrip_ + 1;
  if (std::min(std::ssize(offsets->integers), std::ssize(sizes->integers)) < count) failForData();
  for (std::int64_t i = 0; i < count; ++i) {
    const Strip strip{offsets->integers[static_cast<std::size_t>(i)],
                      sizes->integers[static_cast<std::size_t>(i)]};
    const std::int64_t rows = std::min(storedRowsPerStrip_, rows_ - i * storedRowsPerStrip_);
    const std::int64_t least =
        rows * columns_ * cellSize / (compression_ == tiffPlain ? 1 : mostExpansion);
    if (strip.size != 0 && (strip.size < least || !source.holds(strip.offset, strip.size)))
      failForData();
    strips_.push_back(strip);
  }
}

TiffBand::Strip TiffBand::strip(std::int64_t number) const {
  const std::int64_t row = number * rowsPerStrip_;
  const Strip& strip = strips_[static_cast<std::size_t>(row / storedRowsPerStrip_)];
  if (compression_ != tiffPlain || strip.size == 0) return strip;
  const std::int64_t size = columns_ * cellSize;
  return {strip.offset + row % storedRowsPerStrip_ * size, size};
}

// What one thread needs.
class TiffBand::Unpacker {
 public:
  explicit Unpacker(const TiffBand& band) : band_(band), codec_(band.compression_) {}

  // The bit patterns of the values, the northern row first.
  std::vector<std::uint32_t>& unpack(std::int64_t number) {
    const Strip strip = band_.strip(number);
    const std::int64_t rows =
        std::min(band_.rowsPerStrip_, band_.rows_ - number * band_.rowsPerStrip_);
    values_.resize(static_cast<std::size_t>(rows * band_.columns_));
    if (strip.size == 0) {
      std::ranges::fill(values_, std::bit_cast<std::uint32_t>(noValue));
      return values_;
    }
    const auto packed = band_.source_.bytes(strip.offset, strip.size, buffer_);
    if (!codec_.unpack(packed, std::as_writable_bytes(std::span(values_)))) failForData();
    if (band_.order_ != machineByteOrder) {
      for (std::uint32_t& value : values_) value = reversedBytes(value);
    }
    if (band_.hasDifferences_) addUp();
    return values_;
  }

 private:
  void addUp() {
    for (auto row = values_.begin(); row != values_.end(); row += band_.columns_) {
      std::uint32_t sum = 0;
      for (std::uint32_t& value : std::span(row, static_cast<std::size_t>(band_.columns_)))
        value = sum += value;
    }
  }

  const TiffBand& band_;
  StripUnpacker codec_;
  std::vector<std::byte> buffer_;
  std::vector<std::uint32_t> values_;
};

void TiffBand::readRows(std::int64_t first, std::span<float> cells) {
  const std::int64_t end = first + std::ssize(cells) / columns_;
  const auto copy = [&](std::int64_t strip, std::span<const std::uint32_t> values) {
    const std::int64_t top = strip * rowsPerStrip_;
    const auto width = static_cast<std::size_t>(columns_);
    for (std::int64_t row = std::max(top, first); row < std::min(top + rowsPerStrip_, end); ++row) {
      const auto to = cells.subspan(static_cast<std::size_t>(end - 1 - row) * width, width);
      const auto from = values.subspan(static_cast<std::size_t>(row - top) * width, width);
      std::memcpy(to.data(), from.data(), to.size_bytes());
      clearNoData(to, noData_);
    }
  };

  const std::int64_t endStrip = (end - 1) / rowsPerStrip_ + 1;
  const bool endsWithin = end % rowsPerStrip_ != 0 && end != rows_;
  std::int64_t firstStrip = first / rowsPerStrip_;
  if (firstStrip == begunStrip_) copy(firstStrip++, begun_);
  const Steps steps(firstStrip, endStrip);
  std::atomic<std::int64_t> next = 0;
  inThreads(std::min<std::int64_t>(steps.count(), threadCount()), [&] {
    Unpacker unpacker(*this);
    for (std::int64_t step = next++; step < steps.count(); step = next++) {
      for (std::int64_t strip = steps.begin(step); strip < steps.end(step); ++strip) {
        std::vector<std::uint32_t>& values = unpacker.unpack(strip);
        copy(strip, values);
        if (!endsWithin || strip != endStrip - 1) continue;
        begunStrip_ = strip;
        begun_.swap(values);
      }
    }
  });
}

void tifReadData_real4(const TiffSource& source, const TIF_HEADER_TYPE& header,
                       std::span<float> cells, double noData) {
  TiffBand(source, header, noData).readRows(0, cells);
}

// ---- Writing

namespace {

// Where and how long the strips are: the writer fills it in.
std::vector<std::int64_t>& integersOf(TIF_HEADER_TYPE& header, int tag) {
  return std::ranges::find(header.entries, tag, &TIF_DIR_TYPE::tag)->integers;
}

// What one thread needs.
class Packer {
 public:
  Packer(const TIF_HEADER_TYPE& header, std::span<const float> cells, int level)
      : cells_(cells),
        rows_(header.value(tagImageLength, 0)),
        columns_(header.value(tagImageWidth, 0)),
        rowsPerStrip_(header.value(tagRowsPerStrip, 0)),
        hasDifferences_(header.value(tagPredictor, 1) == differences),
        codec_(static_cast<int>(header.value(tagCompression, tiffPlain)), level) {}

  std::span<const std::byte> pack(std::int64_t strip) {
    const std::int64_t end = rows_ - strip * rowsPerStrip_;
    values_.clear();
    for (std::int64_t row = end; row > std::max<std::int64_t>(end - rowsPerStrip_, 0); --row)
      append(cells_.subspan(static_cast<std::size_t>((row - 1) * columns_),
                            static_cast<std::size_t>(columns_)));
    return codec_.pack(std::as_bytes(std::span(values_)));
  }

 private:
  void append(std::span<const float> row) {
    std::uint32_t west = 0;
    for (const float cell : row) {
      const auto value = std::bit_cast<std::uint32_t>(cell);
      values_.push_back(value - west);
      if (hasDifferences_) west = value;
    }
  }

  std::span<const float> cells_;
  std::int64_t rows_, columns_, rowsPerStrip_;
  bool hasDifferences_;
  StripPacker codec_;
  std::vector<std::uint32_t> values_;
};

}  // namespace

TIF_HEADER_TYPE tifImageHeader(std::int64_t rows, std::int64_t columns, std::int64_t rowsPerStrip,
                               const TiffPacking& packing) {
  constexpr std::int64_t mostClassicCells = 125'000'000;
  const bool isBig = rows * columns > mostClassicCells;
  const auto strips = static_cast<std::size_t>((rows - 1) / rowsPerStrip + 1);
  const auto sizeType = [](std::int64_t value) { return value < 65536 ? tiffShort : tiffLong; };
  const bool hasDifferences =
      packing.predictor == differences && usesPredictor(packing.compression);
  return {.isBig = isBig,
          .entries = {
              {tagImageWidth, sizeType(columns), {columns}},
              {tagImageLength, sizeType(rows), {rows}},
              {tagBitsPerSample, tiffShort, {32}},
              {tagCompression, tiffShort, {packing.compression}},
              {tagPhotometricInterpretation, tiffShort, {1}},  // black is zero
              {tagStripOffsets, isBig ? tiffLong8 : tiffLong, std::vector<std::int64_t>(strips)},
              {tagSamplesPerPixel, tiffShort, {1}},
              {tagRowsPerStrip, tiffShort, {rowsPerStrip}},
              {tagStripByteCounts, tiffLong, std::vector<std::int64_t>(strips)},
              {tagPlanarConfiguration, tiffShort, {1}},
              {tagPredictor, tiffShort, {hasDifferences ? differences : 1}},
              {tagSampleFormat, tiffShort, {3}}}};  // real numbers
}

void tifWriteData_real4(FileUnit& file, TIF_HEADER_TYPE header, std::span<const float> cells,
                        int level) {
  std::vector<std::int64_t>& offsets = integersOf(header, tagStripOffsets);
  std::vector<std::int64_t>& sizes = integersOf(header, tagStripByteCounts);
  file.write(std::string(tifWriteHeader(header).size(), '\0'));

  struct Work {
    Packer packer;
    std::string packed = {};
  };
  const Steps steps(0, std::ssize(offsets));
  const auto pack = [&](Work& work, std::int64_t step) {
    work.packed.clear();
    for (std::int64_t strip = steps.begin(step); strip < steps.end(step); ++strip) {
      const std::span<const std::byte> bytes = work.packer.pack(strip);
      sizes[static_cast<std::size_t>(strip)] = std::ssize(bytes);
      work.packed += asText(bytes);
    }
  };
  const auto write = [&](const Work& work, std::int64_t step) {
    std::int64_t offset = file.position();
    for (std::int64_t strip = steps.begin(step); strip < steps.end(step); ++strip) {
      offsets[static_cast<std::size_t>(strip)] = offset;
      offset += sizes[static_cast<std::size_t>(strip)];
    }
    file.write(work.packed);
  };
  const auto newWork = [&] { return Work{Packer(header, cells, level)}; };
  inOrder(steps.count(), newWork, pack, write);
  file.patch(0, asText(tifWriteHeader(header)));
}

std::vector<std::byte> tifWriteImage(std::int64_t rows, std::int64_t columns,
                                     std::span<const float> cells, const TiffPacking& packing) {
  TIF_HEADER_TYPE header = tifImageHeader(rows, columns, rows, packing);
  Packer packer(header, cells, packing.level);
  const std::span<const std::byte> strip = packer.pack(0);
  integersOf(header, tagStripOffsets) = {std::ssize(tifWriteHeader(header))};
  integersOf(header, tagStripByteCounts) = {std::ssize(strip)};
  std::vector<std::byte> bytes = tifWriteHeader(header);
  bytes.insert(bytes.end(), strip.begin(), strip.end());
  return bytes;
}

}  // namespace vortan
