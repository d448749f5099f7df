#include "grid/tiff/image.h"

#include <gdal_priv.h>
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

#include "host/threads.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

using Cells = std::vector<float>;

// Ground with a lake and a few odd values, the northern row first.
Cells ground(int columns, int rows) {
  Cells cells;
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column)
      cells.push_back(std::max(3.0F, 100 * std::sin(static_cast<float>(row * column) / 900)));
  }
  cells[0] = -999.0F;
  cells.back() = 1e30F;
  return cells;
}

Cells southernRowFirst(const Cells& cells, std::size_t columns) {
  Cells turned;
  for (std::size_t end = cells.size(); end > 0; end -= columns)
    turned.insert(turned.end(), cells.begin() + static_cast<std::ptrdiff_t>(end - columns),
                  cells.begin() + static_cast<std::ptrdiff_t>(end));
  return turned;
}

void writeWithGdal(const std::string& path, Cells cells, int columns, int rows,
                   const std::string& options) {
  GDALAllRegister();
  const CPLStringList list(CSLTokenizeString(options.c_str()));
  const GDALDatasetUniquePtr file(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
      path.c_str(), columns, rows, 1, GDT_Float32, list.List()));
  ASSERT_EQ(file->GetRasterBand(1)->RasterIO(GF_Write, 0, 0, columns, rows, cells.data(), columns,
                                             rows, GDT_Float32, 0, 0),
            CE_None);
}

TEST(TiffImages, AreReadAsGdalWritesThem) {
  constexpr int columns = 211, rows = 97;
  const TemporaryFolder folder;
  const Cells cells = ground(columns, rows);
  for (const std::string options :
       {"", "BLOCKYSIZE=97", "BLOCKYSIZE=10 ENDIANNESS=BIG", "COMPRESS=LZW BLOCKYSIZE=40",
        "COMPRESS=LZW PREDICTOR=2 BIGTIFF=YES", "COMPRESS=DEFLATE BLOCKYSIZE=97",
        "COMPRESS=DEFLATE PREDICTOR=2 ENDIANNESS=BIG BIGTIFF=YES BLOCKYSIZE=7",
        "COMPRESS=PACKBITS BLOCKYSIZE=13", "TILED=YES",
        "COMPRESS=LZW PREDICTOR=2 TILED=YES BLOCKXSIZE=64 BLOCKYSIZE=32",
        "COMPRESS=DEFLATE ENDIANNESS=BIG TILED=YES BLOCKXSIZE=80 BLOCKYSIZE=16"}) {
    writeWithGdal(folder.path("a.tif"), cells, columns, rows, options);
    FileUnit file;
    ASSERT_TRUE(file.open(folder.path("a.tif"), FileUnit::Access::read));
    const TiffSource source(file);
    const TIF_HEADER_TYPE header = tifReadHeader(source);
    Cells whole(cells.size());
    tifReadData_real4(source, header, whole, noValue);
    EXPECT_EQ(whole, southernRowFirst(cells, columns)) << options;

    // Row by row and in bands that end within a strip.
    TiffBand band(source, header, noValue);
    Cells fromNorth;
    for (std::int64_t row = 0, height = 1; row < rows; row += height, height = row % 11 + 1) {
      height = std::min(height, rows - row);
      Cells part(static_cast<std::size_t>(height * columns));
      band.readRows(row, part);
      part = southernRowFirst(part, columns);
      fromNorth.insert(fromNorth.end(), part.begin(), part.end());
    }
    EXPECT_EQ(fromNorth, cells) << options;
  }
}

TEST(TiffImages, HoldNothingWhereTheFileLeavesStripsOut) {
  const TemporaryFolder folder;
  GDALAllRegister();
  const CPLStringList list(CSLTokenizeString("SPARSE_OK=TRUE BLOCKYSIZE=2"));
  {
    const GDALDatasetUniquePtr file(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        folder.path("a.tif").c_str(), 2, 4, 1, GDT_Float32, list.List()));
    float row[] = {5, 7};
    ASSERT_EQ(file->GetRasterBand(1)->RasterIO(GF_Write, 0, 3, 2, 1, row, 2, 1, GDT_Float32, 0, 0),
              CE_None);
  }
  const std::string bytes = folder.read("a.tif");
  const TiffSource source(std::as_bytes(std::span(bytes)));
  Cells cells(8);
  tifReadData_real4(source, tifReadHeader(source), cells, 6);
  EXPECT_EQ(Cells(cells.begin(), cells.begin() + 4), (Cells{5, 7, 0, 0}));
  for (std::size_t i = 4; i < 8; ++i) EXPECT_TRUE(std::isnan(cells[i]));
}

TEST(TiffImages, AreReadByGdal) {
  constexpr int columns = 300, rows = 200;
  const TemporaryFolder folder;
  const Cells cells = ground(columns, rows);
  const Cells turned = southernRowFirst(cells, columns);
  for (const TiffPacking packing :
       {TiffPacking{tiffPlain, 2}, TiffPacking{tiffLzw, 1}, TiffPacking{tiffLzw, 2},
        TiffPacking{tiffDeflate, 1, 9}, TiffPacking{tiffDeflate, 2, 0}}) {
    const std::vector<std::byte> image = tifWriteImage(rows, columns, turned, packing);
    folder.write("a.tif", {reinterpret_cast<const char*>(image.data()), image.size()});
    EXPECT_EQ(cellsOf(folder.path("a.tif")), cells) << packing.compression << packing.predictor;

    std::string files[2];
    for (const int threads : {1, 7}) {
      setThreadCount(threads);
      FileUnit file;
      ASSERT_TRUE(file.open(folder.path("b.tif"), FileUnit::Access::replace));
      tifWriteData_real4(file, tifImageHeader(rows, columns, 3, packing), turned, packing.level);
      ASSERT_TRUE(file.close());
      files[threads == 7] = folder.read("b.tif");
    }
    setThreadCount(0);
    EXPECT_EQ(cellsOf(folder.path("b.tif")), cells) << packing.compression << packing.predictor;
    EXPECT_TRUE(files[0] == files[1]);
  }
}

// Whatever a damaged image says, it is read or refused.
TEST(TiffImages, SurviveDamage) {
  const TemporaryFolder folder;
  const Cells cells = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
  std::vector<std::string> images;
  for (const int compression : {tiffPlain, tiffLzw, tiffDeflate}) {
    const std::vector<std::byte> bytes = tifWriteImage(4, 3, cells, {.compression = compression});
    images.emplace_back(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  }
  writeWithGdal(folder.path("a.tif"), ground(18, 17), 18, 17,
                "COMPRESS=LZW TILED=YES BLOCKXSIZE=16 BLOCKYSIZE=16");
  images.push_back(folder.read("a.tif"));

  const auto read = [](std::string_view bytes) {
    try {
      const TiffSource source(std::as_bytes(std::span(bytes)));
      const TIF_HEADER_TYPE header = tifReadHeader(source);
      TiffBand band(source, header, -999);
      if (band.columns() > 100000 / band.rows()) return;
      Cells values(static_cast<std::size_t>(band.rows() * band.columns()));
      band.readRows(0, values);
    } catch (const GridError&) {
    }
  };
  setThreadCount(1);
  for (const std::string& whole : images) {
    for (std::size_t i = 0; i < whole.size(); ++i) {
      read(whole.substr(0, i));
      for (const int damage : {0, 1, 3, 16, 127, 128, 255}) {
        std::string bytes = whole;
        bytes[i] = static_cast<char>(damage);
        read(bytes);
      }
    }
  }
  setThreadCount(0);
}

}  // namespace
}  // namespace vortan::test
