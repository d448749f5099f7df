/*
 * Checks which compression settings take effect for a grid format. They are kept per format from
 * one call to the next, so the order of the cases and tests matters.
 */
#include "grid/compression.h"

#include <gtest/gtest.h>

#include "grid/formats.h"

namespace vortan::test {
namespace {

constexpr int none = 1, lzw = 5, deflate = 8;

TEST(GridCompression, AppliesWhereTheMethodUsesIt) {
  const struct {
    int format, method;
    std::string_view name;
    int level, predictor;  // of 6 and 2
  } cases[] = {
      {GRID_FORMAT_ASC, lzw, "NONE", 0, 1},       {GRID_FORMAT_NC, none, "NONE", 0, 1},
      {GRID_FORMAT_NC, deflate, "DEFLATE", 6, 1}, {GRID_FORMAT_GPKG, deflate, "DEFLATE", 0, 1},
      {GRID_FORMAT_GPKG, lzw, "LZW", 1, 2},       {GRID_FORMAT_TIF, none, "NONE", 0, 1},
      {GRID_FORMAT_TIF, lzw, "LZW", 1, 2},        {GRID_FORMAT_TIF, deflate, "DEFLATE", 6, 2},
  };
  // Asked before the loop sets it: this is the value that a GeoPackage starts with.
  EXPECT_EQ(gridGetPredictor(GRID_FORMAT_GPKG), 2);
  // Each case stores level 6 and predictor 2, but what is read back depends on method and format:
  // for TIFF, level 6 with deflate, 1 with LZW and 0 with none.
  for (const auto& c : cases) {
    gridSetCompressionMethod(c.method, c.format);
    gridSetCompressionLevel(6, c.format);
    gridSetPredictor(2, c.format);
    EXPECT_EQ(gridGetCompressionName(c.format), c.name) << c.format;
    EXPECT_EQ(gridGetCompressionLevel(c.format), c.level) << c.format << c.name;
    EXPECT_EQ(gridGetPredictor(c.format), c.predictor) << c.format << c.name;
  }
}

TEST(GridCompression, IgnoresUnknownCodes) {
  gridSetCompressionMethod(deflate, GRID_FORMAT_TIF);
  gridSetCompressionLevel(6, GRID_FORMAT_TIF);
  constexpr int packBits = 32773;
  gridSetCompressionMethod(packBits, GRID_FORMAT_TIF);
  // Deflate levels end at 9, so the 6 stays.
  gridSetCompressionLevel(10, GRID_FORMAT_TIF);
  EXPECT_EQ(gridGetCompressionMethod(GRID_FORMAT_TIF), deflate);
  EXPECT_EQ(gridGetCompressionLevel(GRID_FORMAT_TIF), 6);
}

}  // namespace
}  // namespace vortan::test
