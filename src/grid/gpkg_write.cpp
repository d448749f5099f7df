// Grids in GeoPackages, written: a square of tiles, which begins at the grid's north-western
// corner. Tiles without any cell of the grid are left out.
#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "common/files/data_name.h"
#include "common/gpkg/metadata.h"
#include "common/text/text.h"
#include "grid/compression.h"
#include "grid/formats.h"
#include "grid/tiff/image.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::int64_t tileSize = 256;

// The finest level is a square of tiles; each coarser one has half as many in a row. Only the
// finest has images.
std::int64_t tilesInRow(const GridHeader& header) {
  const std::int64_t cells = std::max(header.rows, header.columns);
  return static_cast<std::int64_t>(
      std::bit_ceil(static_cast<std::uint64_t>((cells + tileSize - 1) / tileSize)));
}

void gpkgGridWriteHeader(GPKG_TABLE& table, const GridHeader& header) {
  const SQLITE_DATABASE& connection = table.connection();
  gpkgReplaceTable(table);
  gpkgStep("ERROR 0636 - Creating Table ", table, [&] {
    connection.execute(
        joined("CREATE TABLE ", sqliteName(table.name),
               " (id INTEGER PRIMARY KEY AUTOINCREMENT, zoom_level INTEGER NOT NULL, tile_column "
               "INTEGER NOT NULL, tile_row INTEGER NOT NULL, tile_data BLOB NOT NULL, "
               "UNIQUE (zoom_level, tile_column, tile_row))"));
  });
  gpkgStep("ERROR 0636 - Writing geopackage projection for ", table,
           [&] { table.srsId = gpkgProjectionId(connection, header.projection); });

  const double width = static_cast<double>(header.columns) * header.dx;
  const double north = header.yll + static_cast<double>(header.rows) * header.dy;
  gpkgStep("ERROR 0636 - Writing geopackage gpkg_contents for ", table, [&] {
    gpkgWriteGPKGContents(table, {header.xll, header.xll + width, header.yll, north});
  });
  gpkgStep("ERROR 0636 - Writing geopackage gpkg_2d_gridded_coverage extension for ", table,
           [&] { gpkgWriteGriddedCoverageExtension(table); });

  const auto insert = [&](std::string_view into, std::string_view row, const auto&... values) {
    gpkgStep(joined("ERROR 0636 - Writing header information into table '", into, "' for grid - "),
             table, [&] { connection.execute(joined("INSERT INTO ", into, " ", row), values...); });
  };
  const std::int64_t finest = tilesInRow(header);
  const auto cells = static_cast<double>(finest * tileSize);
  insert("gpkg_tile_matrix_set",
         "(table_name, srs_id, min_x, min_y, max_x, max_y) VALUES (?, ?, ?, ?, ?, ?)", table.name,
         table.srsId, header.xll, north - cells * header.dy, header.xll + cells * header.dx, north);
  int level = 0;
  for (std::int64_t tiles = 1; tiles <= finest; tiles *= 2) {
    const auto size = static_cast<double>(finest / tiles);
    insert("gpkg_tile_matrix",
           "(table_name, zoom_level, matrix_width, matrix_height, tile_width, tile_height, "
           "pixel_x_size, pixel_y_size) VALUES (?1, ?2, ?3, ?3, ?4, ?4, ?5, ?6)",
           table.name, level++, tiles, tileSize, size * header.dx, size * header.dy);
  }
  insert("gpkg_2d_gridded_coverage_ancillary",
         "(tile_matrix_set_name, datatype, scale, offset, precision, data_null, "
         "grid_cell_encoding, field_name, quantity_definition) "
         "VALUES (?, 'float', 1.0, 0.0, 1.0, ?, 'grid-value-is-center', 'Height', 'Height')",
         table.name, header.noData);
}

// One tile, as the file takes it.
struct Tile {
  std::vector<std::byte> image;
  double least, greatest, mean, deviation;  // of its values; NaN, which is stored as NULL: none
};

void measure(std::span<const float> cells, float noData, Tile& tile) {
  constexpr double infinity = std::numeric_limits<double>::infinity();
  double count = 0, sum = 0, squares = 0;
  tile.least = infinity;
  tile.greatest = -infinity;
  const auto forValues = [&](auto step) {
    for (const float cell : cells)
      if (cell != noData) step(static_cast<double>(cell));
  };
  forValues([&](double value) {
    count += 1;
    sum += value;
    tile.least = std::min(tile.least, value);
    tile.greatest = std::max(tile.greatest, value);
  });
  if (count == 0) tile.least = tile.greatest = noValue;
  tile.mean = sum / count;
  forValues([&](double value) { squares += (value - tile.mean) * (value - tile.mean); });
  tile.deviation = std::sqrt(squares / count);
}

// Tiles count from 0, row by row; only those with cells of the grid do.
class TilePacker {
 public:
  TilePacker(const GridHeader& header, std::span<const float> cells)
      : header_(header), cells_(cells) {}

  std::int64_t count() const { return columns_ * ((header_.rows + tileSize - 1) / tileSize); }
  std::int64_t column(std::int64_t number) const { return number % columns_; }
  std::int64_t row(std::int64_t number) const { return number / columns_; }

  void pack(std::int64_t number, Tile& tile) const {
    const auto noData = static_cast<float>(header_.noData);
    const std::int64_t west = column(number) * tileSize;
    const std::int64_t end = header_.rows - row(number) * tileSize;
    std::vector<float> cells(tileSize * tileSize, noData);
    for (std::int64_t y = std::max<std::int64_t>(0, end - tileSize); y < end; ++y)
      std::copy_n(cells_.data() + y * header_.columns + west,
                  std::min(tileSize, header_.columns - west),
                  cells.data() + (y - end + tileSize) * tileSize);
    measure(cells, noData, tile);
    tile.image = tifWriteImage(tileSize, tileSize, cells, packing_);
  }

 private:
  const GridHeader& header_;
  std::span<const float> cells_;
  std::int64_t columns_ = (header_.columns + tileSize - 1) / tileSize;
  TiffPacking packing_{gridGetCompressionMethod(GRID_FORMAT_GPKG),
                       gridGetPredictor(GRID_FORMAT_GPKG)};
};

void gpkgGridWriteFromArray(const GPKG_TABLE& table, const GridHeader& header,
                            std::span<const float> cells) {
  const SQLITE_DATABASE& connection = table.connection();
  // All grids of the file share the table of what is known about tiles, and some programs look
  // there for the tile's number alone.
  const std::int64_t firstId = 1 + connection.queryInteger(
                                       "SELECT max(ifnull(max(id), 0), ifnull(max(tpudt_id), 0)) "
                                       "FROM gpkg_2d_gridded_tile_ancillary");
  SQLITE_STATEMENT about(connection,
                         "INSERT INTO gpkg_2d_gridded_tile_ancillary "
                         "(id, tpudt_name, tpudt_id, scale, offset, min, max, mean, std_dev) "
                         "VALUES (?1, ?2, ?1, 1.0, 0.0, ?3, ?4, ?5, ?6)");
  SQLITE_STATEMENT insert(connection, joined("INSERT INTO ", sqliteName(table.name),
                                             " (id, zoom_level, tile_column, tile_row, tile_data) "
                                             "VALUES (?, ?, ?, ?, ?)"));
  const TilePacker packer(header, cells);
  const std::int64_t width = tilesInRow(header);
  const int level = std::countr_zero(static_cast<std::uint64_t>(width));
  const auto write = [&](std::int64_t number, const Tile& tile) {
    const std::int64_t column = packer.column(number), row = packer.row(number);
    const std::int64_t id = firstId + row * width + column;
    about.run(id, table.name, tile.least, tile.greatest, tile.mean, tile.deviation);
    insert.run(id, level, column, row, SQLITE_STATEMENT::Blob(tile.image));
  };

  // Threads pack several tiles before they wait for their turn to write.
  const std::int64_t size = std::clamp<std::int64_t>(packer.count() / (4 * threadCount()), 1, 16);
  const auto forTiles = [&](std::int64_t piece, std::vector<Tile>& tiles, const auto& work) {
    std::int64_t number = piece * size;
    for (Tile& tile : tiles)
      if (number < packer.count()) work(number++, tile);
  };
  inOrder((packer.count() + size - 1) / size,
          [&] { return std::vector<Tile>(static_cast<std::size_t>(size)); },
          [&](std::vector<Tile>& tiles, std::int64_t piece) {
            forTiles(piece, tiles,
                     [&](std::int64_t number, Tile& tile) { packer.pack(number, tile); });
          },
          [&](std::vector<Tile>& tiles, std::int64_t piece) { forTiles(piece, tiles, write); });
}

class GpkgWriter : public GridWriter {
 public:
  explicit GpkgWriter(const std::string& file) : file_(file) {}

  void write(const GridHeader& header, const GridLayer& layer, std::span<const float> cells,
             const GRID_PARAMS_TYPE&) override {
    tables_.push_back(
        gpkgOpenTable(DataName(file_, layer.name).text(), {}, LayerMode::output, GpkgKind::raster));
    GPKG_TABLE& table = *tables_.back();
    gpkgGridWriteHeader(table, header);
    gpkgStep("ERROR 0636 - Writing tile data for grid - ", table,
             [&] { gpkgGridWriteFromArray(table, header, cells); });
  }

  std::string fileName() const override { return file_; }

  void commitTransaction() override {
    if (tables_.empty()) return;
    const GPKG_TABLE& table = *tables_.back();
    gpkgStep("ERROR 0636 - committing to geopackage: ", table, [&] { table.database->commit(); });
  }

  void close() override {
    for (const auto& table : tables_) gpkgCloseTable(*table);
  }

 private:
  std::string file_;
  std::vector<std::unique_ptr<GPKG_TABLE>> tables_;
};

}  // namespace

std::unique_ptr<GridWriter> openGpkgOutput(const std::string& file) {
  return std::make_unique<GpkgWriter>(file);
}

}  // namespace vortan
