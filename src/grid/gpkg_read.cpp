// Grids in GeoPackages, read: coverages of 32-bit real numbers. They are cut into tiles, which
// count from the north-west; each is a TIFF image in a row of the grid's table.
#include <algorithm>
#include <cmath>
#include <mutex>

#include "common/files/data_name.h"
#include "common/gpkg/catalogue.h"
#include "common/text/about.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"
#include "grid/readable_copy.h"
#include "grid/tiff/image.h"
#include "host/threads.h"

namespace vortan {
namespace {

// What the first value of a tag must be; an image may lack the tag.
struct Rule {
  int tag;
  std::int64_t allowed[2];
  std::string_view message;  // the value found follows
};
constexpr Rule rules[] = {
    {tagBitsPerSample,
     {32, 32},
     "GPKG raster must use x32 float data format. Number of bits per sample found: "},
    {tagCompression,
     {tiffPlain, tiffLzw},
     "GPKG raster format only allows LZW compression or no commpression. Compression type found: "},
    {tagSamplesPerPixel,
     {1, 1},
     "GPKG raster must only use 1 sample per pixel. Number of samples per pixel found: "},
    {tagPredictor,
     {1, 2},
     "VORTAN currently only supports horizontal difference predictors or no predictor. Predictor "
     "found: "},
    {tagSampleFormat, {3, 3}, "GPKG raster must use x32 float data format. Sample format found: "},
};

void gpkgGridCheckTileTiff(const TiffSource& image, const TIF_HEADER_TYPE& header,
                           std::int64_t width, std::int64_t height, std::string_view advice) {
  const auto require = [&](bool isTrue, const auto&... message) {
    if (!isTrue) throw GridError(joined("ERROR 0636 - ", message..., advice));
  };
  const std::int64_t images = tifCountDirectories(image);
  require(images == 1,
          "GPKG raster format only allows one IFD in TIF data structure - number of IFDs = ",
          strFromInt(images));
  const TIF_DIR_TYPE* offsets = header.find(tagStripOffsets);
  const std::int64_t strips = offsets ? std::ssize(offsets->integers) : 0;
  require(strips == 1,
          "GPKG raster format only allows one strip in TIF data structure - number of strips = ",
          strFromInt(strips));
  const std::int64_t imageWidth = header.value(tagImageWidth, width);
  require(imageWidth == width, "GPKG raster tile width (", strFromInt(width),
          ") does not equal TIF image width (", strFromInt(imageWidth), ")");
  const std::int64_t imageHeight = header.value(tagImageLength, height);
  require(imageHeight == height, "GPKG raster tile height (", strFromInt(height),
          ") does not equal TIF image length (", strFromInt(imageHeight), ")");
  require(header.find(tagCompression), "Unable to determine compression type in GPKG raster.");
  for (const Rule& rule : rules) {
    const std::int64_t value = header.value(rule.tag, rule.allowed[0]);
    require(std::ranges::find(rule.allowed, value) != std::end(rule.allowed), rule.message,
            strFromInt(value));
  }
}

// Tables share the connection to their file, which serves one thread at a time.
std::mutex connections;

// 0 when it can't be counted.
std::int64_t wholeCells(double length, double cellSize) {
  const double cells = std::round(length / cellSize);
  return std::abs(cells) < 1e12 ? static_cast<std::int64_t>(cells) : 0;
}

std::int64_t floorOf(std::int64_t dividend, std::int64_t divisor) {
  return dividend / divisor - (dividend % divisor < 0 ? 1 : 0);
}

class GpkgReader : public GridReader {
 public:
  explicit GpkgReader(const std::string& file) : file_(file) {}

  std::vector<GridLayer> layers() override {
    std::vector<GridLayer> grids;
    for (const std::string& name : gpkgListLayers(file_))
      if (gpkgTableDataType(DataName(file_, name).text()) == GpkgKind::raster)
        grids.push_back({.name = name});
    return grids;
  }

  GridHeader readHeader(const GridLayer& layer) override {
    table_ =
        gpkgOpenTable(DataName(file_, layer.name).text(), {}, LayerMode::input, GpkgKind::raster);
    header_ = {};
    header_.projection = {gpkgProjection(gpkgReadProjection(*table_))};
    advice_ = adviseCopy(
        table_->reference(),
        {.isFirstBand = true, .isInDegrees = header_.projection.wkt.starts_with("GEOG")});
    readPlace();
    readKind();
    band_.clear();
    nextRow_ = 0;
    return header_;
  }

  void readRows(std::span<float> cells) override {
    while (!cells.empty()) {
      std::size_t count = bandSize(cells.size());
      if (band_.empty() && count <= cells.size()) {
        readBand(cells.last(count));
      } else {
        if (band_.empty()) {
          band_.resize(count);
          readBand(band_);
        }
        // The northern rows come last in both.
        count = std::min(cells.size(), band_.size());
        std::ranges::copy(std::span(band_).last(count), cells.last(count).begin());
        band_.resize(band_.size() - count);
      }
      cells = cells.first(cells.size() - count);
    }
  }

 private:
  // The row that one of the tables about the file's contents has for the grid.
  SQLITE_STATEMENT find(std::string_view what, std::string_view where, std::string_view sql) const {
    return gpkgStep(joined("ERROR 0636 - stepping statement ", what, " - "), *table_, [&] {
      SQLITE_STATEMENT row(table_->connection(), sql);
      row.bind(1, table_->name);
      if (!row.step())
        throw GridError(
            joined("ERROR 0636 - could not find ", where, " - ", table_->reference().text()));
      return row;
    });
  }

  void readPlace() {
    const SQLITE_STATEMENT extent =
        find("grid extent", "grid extents gpkg_contents",
             "SELECT min_x, min_y, max_x, max_y FROM gpkg_contents "
             "WHERE table_name = ? AND min_x + min_y + max_x + max_y IS NOT NULL");
    // The finest level that has tiles: grids that were replaced may have left finer ones.
    const SQLITE_STATEMENT matrix =
        find("grid cell size", "cell size gpkg_tile_matrix",
             joined("SELECT zoom_level, tile_width, tile_height, pixel_x_size, pixel_y_size, "
                    "matrix_width, matrix_height, zoom_level IN (SELECT zoom_level FROM ",
                    sqliteName(table_->name),
                    ") AS has_tiles FROM gpkg_tile_matrix WHERE table_name = ? COLLATE NOCASE "
                    "ORDER BY has_tiles DESC, zoom_level DESC"));
    if (matrix.integer(7) == 0)
      throw GridError(
          joined("ERROR 0636 - could not find tile data - ", table_->reference().text()));
    const SQLITE_STATEMENT corner =
        find("matrix set extents", "tile extents gpkg_tile_matrix_set",
             "SELECT min_x, max_y FROM gpkg_tile_matrix_set WHERE table_name = ? COLLATE NOCASE");

    level_ = matrix.integer(0);
    tileColumns_ = matrix.integer(1);
    tileRows_ = matrix.integer(2);
    constexpr std::int64_t most = 10'000;
    if (std::min(tileColumns_, tileRows_) < 1 || std::max(tileColumns_, tileRows_) > most)
      throw GridError(
          joined("ERROR 0636 - Missing grid header information from gpkg_tile_matrix - ",
                 table_->reference().text()));
    header_.xll = extent.real(0);
    header_.yll = extent.real(1);
    header_.dx = matrix.real(3);
    header_.dy = matrix.real(4);
    header_.columns = wholeCells(extent.real(2) - header_.xll, header_.dx);
    header_.rows = wholeCells(extent.real(3) - header_.yll, header_.dy);
    // A damaged extent may ask for more memory than there is.
    if (header_.columns / tileColumns_ > matrix.integer(5) ||
        header_.rows / tileRows_ > matrix.integer(6))
      throw GridError(
          joined("ERROR 0636 - extent in gpkg_contents is larger than gpkg_tile_matrix has tiles "
                 "for - ",
                 table_->reference().text()));
    firstColumn_ = wholeCells(header_.xll - corner.real(0), header_.dx);
    firstRow_ = wholeCells(corner.real(1) - extent.real(3), header_.dy);
  }

  void readKind() {
    const SQLITE_STATEMENT kind =
        find("null value", "null value in gpkg_2d_gridded_coverage_ancillary",
             "SELECT datatype, scale, offset, coalesce(precision, 1), "
             "coalesce(grid_cell_encoding, 'grid-value-is-center'), data_null "
             "FROM gpkg_2d_gridded_coverage_ancillary "
             "WHERE tile_matrix_set_name = ? COLLATE NOCASE");
    const auto require = [&](int column, bool isSupported, std::string_view supported,
                             std::string_view found, std::string_view end = "") {
      if (!isSupported)
        throw GridError(joined("ERROR 0636 - VORTAN currently only supports ", supported,
                               " for GPKG grids. ", found, " = ", end, kind.text(column), end,
                               advice_));
    };
    const auto requireNumber = [&](int column, double value, std::string_view supported,
                                   std::string_view found) {
      require(column, std::abs(kind.real(column) - value) <= 0.0001, supported, found);
    };
    require(0, strEqualNoCase(kind.text(0), "float"), "'float' data type", "Data type", "'");
    requireNumber(1, 1, "'scale = 1.0'", "Scale");
    requireNumber(2, 0, "'offset = 0.0'", "Offset");
    requireNumber(3, 1, "'precision = 1.0'", "Precision");
    require(4, kind.text(4) == "grid-value-is-center" || kind.text(4) == "grid-value-is-area",
            "'grid-value-is-center' and 'grid-value-is-area' cell encoding", "Cell encoding", "'");
    hasNoData_ = kind.type(5) != SQLITE_STATEMENT::Type::null;
    if (hasNoData_) header_.noData = kind.real(5);
  }

  // Rows are read in bands, which end where a row of tiles ends: the last one within that many
  // cells, or the next one.
  std::size_t bandSize(std::size_t most) const {
    const std::int64_t first = firstRow_ + nextRow_;
    const std::int64_t rows = static_cast<std::int64_t>(most) / header_.columns;
    const std::int64_t tileRow =
        std::max(floorOf(first, tileRows_) + 1, floorOf(first + rows, tileRows_));
    const std::int64_t end = std::min(tileRow * tileRows_ - firstRow_, header_.rows);
    return static_cast<std::size_t>((end - nextRow_) * header_.columns);
  }

  void readBand(std::span<float> band) {
    const std::int64_t end = nextRow_ + std::ssize(band) / header_.columns;
    const std::int64_t firstTile = floorOf(firstColumn_, tileColumns_);
    const std::int64_t tilesInRow =
        floorOf(firstColumn_ + header_.columns - 1, tileColumns_) + 1 - firstTile;
    const std::int64_t firstTileRow = floorOf(firstRow_ + nextRow_, tileRows_);
    const std::int64_t lastTileRow = floorOf(firstRow_ + end - 1, tileRows_);
    const std::int64_t count = (lastTileRow + 1 - firstTileRow) * tilesInRow;
    struct Buffers {
      std::vector<std::byte> image;
      std::vector<float> tile;
    };
    const auto newBuffers = [] { return Buffers(); };
    const auto readTile = [&](Buffers& buffers, std::int64_t number) {
      const std::int64_t column = firstTile + number % tilesInRow;
      const std::int64_t row = firstTileRow + number / tilesInRow;
      const bool isThere = readImage(column, row, buffers.image);
      if (isThere) unpack(buffers.image, buffers.tile);
      place(isThere ? buffers.tile.data() : nullptr, column, row, end, band);
    };
    inAnyOrder(count, newBuffers, readTile);
    nextRow_ = end;
  }

  // Copies what the tile shows of the band, which ends before that row. Without a tile there is no
  // data.
  void place(const float* tile, std::int64_t column, std::int64_t row, std::int64_t end,
             std::span<float> band) const {
    const std::int64_t west = column * tileColumns_ - firstColumn_;
    const std::int64_t north = row * tileRows_ - firstRow_;
    const std::int64_t from = std::max<std::int64_t>(west, 0);
    const std::int64_t width = std::min(west + tileColumns_, header_.columns) - from;
    for (std::int64_t y = std::max(north, nextRow_); y < std::min(north + tileRows_, end); ++y) {
      float* const to = band.data() + (end - 1 - y) * header_.columns + from;
      if (tile)
        std::copy_n(tile + (north + tileRows_ - 1 - y) * tileColumns_ + from - west, width, to);
      else
        std::fill_n(to, width, noValue);
    }
  }

  // False when the file has no such tile.
  bool readImage(std::int64_t column, std::int64_t row, std::vector<std::byte>& image) const {
    const std::scoped_lock lock(connections);
    return gpkgStep("ERROR 0636 - stepping statement for tile data - ", *table_, [&] {
      SQLITE_STATEMENT tile(table_->connection(),
                            joined("SELECT tile_data FROM ", sqliteName(table_->name),
                                   " WHERE zoom_level = ? AND tile_column = ? AND tile_row = ?"));
      tile.bindAll(level_, column, row);
      if (!tile.step()) return false;
      const SQLITE_STATEMENT::Blob bytes = tile.blob(0);
      image.assign(bytes.begin(), bytes.end());
      return true;
    });
  }

  void unpack(std::span<const std::byte> image, std::vector<float>& tile) const {
    if (image.empty())
      throw GridError(joined("Should not be here [nbytes<1] - please contact ", supportAddress));
    const TiffSource source(image);
    const TIF_HEADER_TYPE tags = tifReadHeader(source);
    gpkgGridCheckTileTiff(source, tags, tileColumns_, tileRows_, advice_);
    tile.resize(static_cast<std::size_t>(tileColumns_ * tileRows_));
    tifReadData_real4(source, tags, tile, hasNoData_ ? header_.noData : noValue);
  }

  std::string file_;
  std::unique_ptr<GPKG_TABLE> table_;
  GridHeader header_;
  std::string advice_;  // for a grid that can't be read
  bool hasNoData_ = false;
  std::int64_t level_ = 0;
  std::int64_t tileColumns_ = 0, tileRows_ = 0;  // of cells, in each tile
  // Where the grid begins among the cells of all tiles: columns from the west, rows from the north.
  std::int64_t firstColumn_ = 0, firstRow_ = 0;
  std::int64_t nextRow_ = 0;
  std::vector<float> band_;  // the rest of the last band: rows before that one
};

}  // namespace

std::unique_ptr<GridReader> openGpkgInput(const std::string& file) {
  return std::make_unique<GpkgReader>(file);
}

}  // namespace vortan
