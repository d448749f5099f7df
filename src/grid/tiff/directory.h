// The header and the image directory of a TIFF file: classic TIFF and BigTIFF, in either byte
// order. Offsets count from the start of the file or of the bytes in memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"
#include "common/text/bytes.h"
#include "grid/formats.h"

namespace vortan {

// Where the bytes of an image come from: an open file, or memory. Several threads may read at once.
class TiffSource {
 public:
  explicit TiffSource(FileUnit& file) : file_(&file), size_(file.size()) {}
  explicit TiffSource(std::span<const std::byte> bytes) : bytes_(bytes), size_(std::ssize(bytes)) {}

  bool isFile() const { return file_ != nullptr; }
  std::int64_t size() const { return size_; }
  bool holds(std::int64_t offset, std::int64_t count) const {
    return offset >= 0 && count >= 0 && offset <= size_ && count <= size_ - offset;
  }
  // Those of a file are read into the buffer. Throws GridError when they aren't all there.
  std::span<const std::byte> bytes(std::int64_t offset, std::int64_t count,
                                   std::vector<std::byte>& buffer) const;

 private:
  FileUnit* file_ = nullptr;
  std::span<const std::byte> bytes_;
  std::int64_t size_;
};

enum TiffTag : int {
  tagNewSubfileType = 254,
  tagImageWidth = 256,
  tagImageLength = 257,
  tagBitsPerSample = 258,
  tagCompression = 259,
  tagPhotometricInterpretation = 262,
  tagFillOrder = 266,
  tagStripOffsets = 273,
  tagSamplesPerPixel = 277,
  tagRowsPerStrip = 278,
  tagStripByteCounts = 279,
  tagPlanarConfiguration = 284,
  tagPredictor = 317,
  tagTileWidth = 322,
  tagTileLength = 323,
  tagTileOffsets = 324,
  tagTileByteCounts = 325,
  tagExtraSamples = 338,
  tagSampleFormat = 339,
  tagModelPixelScale = 33550,
  tagModelTiepoint = 33922,
  tagModelTransformation = 34264,
  tagGeoKeyDirectory = 34735,
  tagGeoDoubleParams = 34736,
  tagGeoAsciiParams = 34737,
  tagGdalMetadata = 42112,
  tagGdalNoData = 42113
};

enum TiffFieldType : int {
  tiffAscii = 2,
  tiffShort = 3,
  tiffLong = 4,
  tiffDouble = 12,
  tiffLong8 = 16
};

// One entry: a tag with its values. The type of the field decides which list holds them; values of
// unknown types and of UNDEFINED (7) are passed over.
struct TIF_DIR_TYPE {
  int tag = 0;
  int type = 0;
  std::vector<std::int64_t> integers{};  // BYTE, SHORT, LONG, LONG8 and their signed forms
  std::vector<double> reals{};  // FLOAT, DOUBLE; RATIONAL and SRATIONAL, which are only read
  std::string text{};           // ASCII, as stored: with its closing zero byte
};

struct TIF_HEADER_TYPE {
  ByteOrder byteOrder = machineByteOrder;
  bool isBig = false;         // BigTIFF
  std::int64_t ifdCount = 1;  // number of the directory in the file
  std::vector<TIF_DIR_TYPE> entries;

  // The first entry of that tag, as the others are ignored; nullptr when there is none.
  const TIF_DIR_TYPE* find(int tag) const;
  // Its first whole number.
  std::int64_t value(int tag, std::int64_t valueWithoutTag) const;
};

// Adds the tags of a projection, unless it is empty.
void tifAddGeoKeys(TIF_HEADER_TYPE& header, const GridProjection::GeoKeys& keys);

// The header and the directory of one band, counted from 1; overviews and masks don't count. Throws
// GridError.
TIF_HEADER_TYPE tifReadHeader(const TiffSource& source, std::int64_t band = 1);
std::int64_t tifCountDirectories(const TiffSource& source);
// Whether another image in the file says which cells of the band hold data.
bool tifHasMask(const TiffSource& source, std::int64_t band);

// The header, the directory, which must be sorted by tag, and the values that lie behind it: the
// start of a file with one image. The length depends on the number of values alone.
std::vector<std::byte> tifWriteHeader(const TIF_HEADER_TYPE& header);

}  // namespace vortan
