/*
 * Checks how text grids and float grids are read, and how rows of cells are laid out as text. Many
 * tests write a small file into the fixture's folder, then read it through the layer calls or run
 * cellmorph on it, and compare cells, messages or files. Grid values begin with the southern row,
 * so the last line of a text comes first in the expected cells. Input that can't be read must end
 * in RunEnd.
 */
#include "grid/asc.h"

#include <gtest/gtest.h>

#include <cmath>

#include "common/files/run.h"
#include "grid/layers.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

using Cells = std::vector<float>;

// The header has to be read before the cells. A read that throws skips the close and leaves the
// layer open, so a loop that expects RunEnd may have to reset the layers itself.
Grid readGrid(const std::string& path) {
  int id = gridOpenLayer(path, LayerMode::input);
  gridReadHeader(id);
  Grid grid = gridRead(id);
  gridCloseLayer(id);
  return grid;
}

// GoogleTest builds a new object for each test, so each has its own folder. The layers outlive the
// object and are reset on both sides.
class GridFiles : public testing::Test {
 protected:
  void SetUp() override { gridInitialise(); }
  void TearDown() override { gridInitialise(); }
  const TemporaryFolder folder;
};

TEST_F(GridFiles, ReadAsciiHeadersAsOthersWriteThem) {
  folder.write("a.asc",
               "NCOLS         2\r\nNROWS 1\r\nXLLCENTER 100\r\nyllcorner 1e3\r\n"
               "# cellsize 10.0\r\n 1 2 \r\n");
  const Grid grid = readGrid(folder.path("a.asc"));
  // XLLCENTER names the middle of the first cell: 100 less half the cell size of 10 gives 95,
  // while yllcorner is taken as it stands. The cell size counts although its line starts with #.
  // Without a NODATA line, noData is -999.
  EXPECT_EQ(std::tuple(grid.rows, grid.columns, grid.xll, grid.yll, grid.dx, grid.noData),
            std::tuple(1, 2, 95.0, 1000.0, 10.0, -999.0));
  EXPECT_EQ(comparable(grid.values), (Cells{1, 2}));
}

TEST_F(GridFiles, ReadAsciiRowsHoweverTheLinesAreBroken) {
  const std::string header = "ncols 3\nnrows 2\nxllcorner 0\nyllcorner 0\ncellsize 1\n";
  // All six spell the same two rows. A row may run over several lines, and what follows its last
  // value on a line is dropped, like the 99. A comma parts the values in 1,2,3 but marks decimals
  // in 1,0 2,00 3, where blanks part them.
  const std::string texts[] = {
      "1 2 3\n4 5 6\n",           "  1\t2 3  \n\n4 5\n6 99\nrest", "1\n2\n3\n4\n5\n6",
      "1,2,3\r\n4 , 5.0E0,6\r\n", "1 2 3 99\n+4 .5D1 600.e-2 99",  "1,0 2,00 3\n4, 5, 6\n",
  };
  for (const std::string& text : texts) {
    folder.write("a.asc", header + text);
    EXPECT_EQ(comparable(readGrid(folder.path("a.asc")).values), (Cells{4, 5, 6, 1, 2, 3})) << text;
  }
  folder.write("a.asc", "ncols 1\nnrows 1\nxllcorner 0,5\nyllcorner 0\ncellsize 2,5\n1,5");
  const Grid decimals = readGrid(folder.path("a.asc"));
  EXPECT_EQ(std::tuple(decimals.xll, decimals.dx, decimals.values[0]), std::tuple(0.5, 2.5, 1.5F));
  folder.write("a.asc", header + "3*7\n,1,,\n");
  // 3*7 stands for three cells of 7. In the second row the commas leave out the first and third
  // value, which gives empty cells.
  EXPECT_EQ(comparable(readGrid(folder.path("a.asc")).values),
            (Cells{GridFile::empty, 1, GridFile::empty, 7, 7, 7}));
}

TEST_F(GridFiles, SayThatAsciiTextsHoldMoreThanTheirHeaderSays) {
  const std::pair<std::string, std::string> cases[] = {
      {"1 2 3 4", "WARNING - Rows of a.asc hold more values"},
      {"1,2,3,4", "WARNING - Rows of a.asc hold more values"},
      {"1 2 3\n\n4 5 6\n", "WARNING - a.asc holds more rows"},
      {"1 2 3\n\n \x1A\n", ""}};
  for (const auto& [rows, warning] : cases) {
    folder.write("a.asc", "ncols 3\nnrows 1\nxllcorner 0\nyllcorner 0\ncellsize 1\n" + rows);
    const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-count", "a.asc"});
    EXPECT_TRUE(result.printed(warning)) << result.output;
    EXPECT_EQ(result.printed("WARNING"), !warning.empty()) << result.output;
  }
}

TEST_F(GridFiles, EndTheRunWhenCellsAreMissing) {
  const std::string whole = asciiGrid({"1 2 3", "4 5 6"});
  // Cuts the text at each length from nothing to three characters short of the whole, so that it
  // ends within the header as well as among the cells.
  for (std::size_t length = 0; length < whole.size() - 2; ++length) {
    folder.write("a.asc", whole.substr(0, length));
    EXPECT_THROW(readGrid(folder.path("a.asc")), RunEnd) << length;
    gridInitialise();
  }
}

// Whatever a damaged file says, it is read or refused.
TEST_F(GridFiles, SurviveDamage) {
  const std::string ascii = asciiGrid({"1 2.5 3", "4 -999 6"});
  const std::string header = ascii.substr(0, ascii.rfind("\n1 2.5")) + "\nbyteorder LSBFIRST\n";
  // The cells for the damaged headers: 2 rows of 3 columns with 4 bytes each.
  folder.write("a.flt", std::string(24, '\1'));
  for (const auto& [name, read, whole] :
       {std::tuple("a.asc", "a.asc", ascii), std::tuple("a.hdr", "a.flt", header)}) {
    for (std::size_t i = 0; i < whole.size(); ++i) {
      for (const char damage : {'9', '-', '\n', ',', '*', '/', 'e', '\0', '\xFF'}) {
        std::string text = whole;
        text[i] = damage;
        folder.write(name, text);
        try {
          const Grid grid = readGrid(folder.path(read));
          // Damage may leave a header that still makes sense, but then there must be as many
          // values as it says. An exception other than RunEnd fails the test.
          EXPECT_EQ(grid.cellCount(), std::ssize(grid.values));
        } catch (const RunEnd&) {
        }
        gridInitialise();
      }
    }
  }
}

TEST_F(GridFiles, EndTheRunBeforeTakingMemoryForCellsThatAreNotThere) {
  const std::string place = "\nxllcorner 0\nyllcorner 0\ncellsize 1\n";
  // The first asks for 1.6e13 cells, 64 TB as floats. The other products wrap round in 64 bits:
  // 2^32 * 2^32 becomes 0, and (2^62 + 1) * 4 becomes 4, which the 502 values of the text would
  // satisfy.
  for (const std::string& text :
       {"ncols 4000000\nnrows 4000000" + place + "1 2 3\n",
        // More cells than a number can count, where the text could be long enough.
        "ncols 4294967296\nnrows 4294967296" + place + "500*1 2 3\n",
        "ncols 4611686018427387905\nnrows 4" + place + "500*1 2 3\n"}) {
    folder.write("a.asc", text);
    EXPECT_THROW(readGrid(folder.path("a.asc")), RunEnd) << text;
  }
}

TEST_F(GridFiles, RefuseAPlaceThatIsNone) {
  for (const std::string place :
       {"xllcorner nan\nyllcorner 0\ncellsize 1", "xllcorner 0\nyllcorner -inf\ncellsize 1",
        "xllcorner 1e30\nyllcorner 0\ncellsize 1", "xllcorner 0\nyllcorner 0\ncellsize inf",
        "xllcorner 0\nyllcorner 0\ncellsize 1e10"}) {
    folder.write("a.asc", "ncols 2\nnrows 1\n" + place + "\n1 2\n");
    EXPECT_THROW(readGrid(folder.path("a.asc")), RunEnd) << place;
  }
}

TEST_F(GridFiles, LieInPlaceToTheirFarEdgeWhenCellsAreSmall) {
  for (const double size : {10.0, 1.0 / 3600, 0.3 / 111'320}) {
    const GridHeader place{
        .rows = 1, .columns = 30'000, .xll = 153.123456789, .yll = -27, .dx = size, .dy = size};
    const std::string name = folder.path(std::to_string(size) + ".flt");
    Grid grid(place, 1.0F);
    int id = gridOpenLayer(name, LayerMode::output);
    gridWriteHeader(id, grid);
    gridWriteFromArray_real4(id, grid.values);
    gridCloseLayer(id);
    const GridFile seen = readGridFile(name);
    // An error in the cell size counts 30'000 times at the far edge. To stay within a hundredth of
    // a cell there, the file must keep the size to about one part in three million.
    EXPECT_NEAR(seen.xll + 30'000 * seen.cellSize, place.xll + 30'000 * size, size / 100) << size;
  }
}

// The .hdr file names the place by the centre of the first cell, which isn't what is read here.
TEST_F(GridFiles, OfAnotherKindOfHeaderAreReadAfterWhatIsAdvised) {
  folder.write("a.asc", asciiGrid({"1 2 3", "4 -999 6"}));
  ASSERT_EQ(std::system(
                ("cd '" + folder.path() + "' && gdal_translate -q -of EHdr -ot Float32 a.asc a.flt")
                    .c_str()),
            0);
  EXPECT_EQ(rowsAfterAdvice(folder, "a.flt"), "1 2 3|4 - 6");
}

TEST_F(GridFiles, WithTwoCellSizesAreReadAfterWhatIsAdvised) {
  folder.write("a.asc",
               "ncols 4\nnrows 2\nxllcorner 0\nyllcorner 0\ndx 10\ndy 5\nNODATA_value -9\n"
               "1 2 -9 4\n1 2 -9 4\n");
  // The cells become 5 by 5, so each column is split in two. Between the old centres at 5 and 15
  // the new ones at 7.5 and 12.5 get 1.25 and 1.75. Where the neighbour is empty or there is none,
  // the old value stays: 1, 2 and 4.
  EXPECT_EQ(rowsAfterAdvice(folder, "a.asc"), "1 1.25 1.75 2 - - 4 4|1 1.25 1.75 2 - - 4 4");
}

TEST_F(GridFiles, AreReadAsPowerShellWritesText) {
  const auto write = [&](const char* name, const std::string& text) {
    // The mark FF FE and a zero byte after each character make this UTF-16, low byte first.
    std::string bytes = "\xFF\xFE";
    for (const char c : text) (bytes += c) += '\0';
    folder.write(name, bytes);
  };
  write("a.asc", asciiGrid({"1 2 3", "4 -999 6"}));
  write("a.prj", "PROJCS[\"here\"]\r\n");
  const ProgramResult run = runIn(folder, "cellmorph", {"-b", "-conv", "-out", "b.flt", "a.asc"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_EQ(rowsOf(folder.path("b.flt")), "1 2 3|4 - 6");
  EXPECT_EQ(folder.read("b.prj"), "PROJCS[\"here\"]\n");
}

struct Text {
  Cells cells;  // of one row
  AscForm form;
  std::string line;
  float noData = -999;
};

TEST_F(GridFiles, LayOutAsciiValuesByTheLargestOne) {
  const float none = -999;
  // The largest number sets one width for the row, with room for a sign and a blank: 1234.500 has
  // 8 characters, so its cells take 10. Without given decimals, a row that reaches only 0.0051 is
  // written with exponents. A given width of 10 grows to 11 for -1234.5000, so that a blank still
  // parts the cells.
  const Text texts[] = {
      {{0, 150.25F, none}, {}, "    0.000  150.250 -999.000"},
      {{1234.5F, none}, {}, "  1234.500  -999.000"},
      {{0, 0}, {}, "  0.000  0.000"},
      {{-5.25F, 0.0625F, -0.0001F}, {}, " -5.250  0.062 -0.000"},
      {{12, none, 9.96F}, {.decimals = 0}, "   12. -999.   10."},
      {{1.5F, 2.25F, none}, {.decimals = 1}, "    1.5    2.2 -999.0"},
      {{0.001F, 0.0051F, none}, {}, "  0.1000E-02  0.5100E-02 -0.9990E+03"},
      {{0, 0.0051F}, {}, "  0.0000E+00  0.5100E-02"},
      {{0.0051F, -0.002F, none}, {.decimals = 5}, "    0.00510   -0.00200 -999.00000"},
      {{2.5F, -10.4F, none}, {.isInteger = true}, "    3  -10 -999"},
      {{3e19F, -2e6F, 1},
       {.decimals = 0},
       "  30000001041030971392.              -2000000.                     1."},
      // With these decimals it would be another number than in the header.
      {{1.5F, -9999.99F}, {.decimals = 1}, "  1.5 -9999.99", -9999.99F},
      {{1.5F, -99999.9F}, {}, "  1.500 -99999.9", -99999.9F},
      {{1.5F, -999.5F}, {.isInteger = true}, "  2 -999.5", -999.5F},
      {{1.5F, -3.4e38F}, {}, "  1.500 -3.4e+38", -3.4e38F},
      // The width is given.
      {{0.25F, 0.0001F}, {.decimals = 4, .width = 10}, "    0.2500    0.0001"},
      {{0.0005F, none}, {.decimals = 4, .width = 10}, "    0.0005 -999.0000"},
      {{1234.5F, none}, {.decimals = 4, .width = 10}, " 1234.5000 -999.0000"},
      {{-1234.5F, 1}, {.decimals = 4, .width = 10}, " -1234.5000     1.0000"},
  };
  for (const Text& text : texts) {
    const std::string path = folder.path("row.txt");
    FileUnit unit;
    ASSERT_TRUE(unit.open(path, FileUnit::Access::replace));
    writeAscCells(unit, {.rows = 1, .columns = std::ssize(text.cells), .noData = text.noData},
                  text.cells, text.form);
    ASSERT_TRUE(unit.close());
    EXPECT_EQ(folder.read("row.txt"), text.line + "\n");
  }
}

TEST_F(GridFiles, WriteTheSameTextForAnyNumberOfThreads) {
  std::string rows;
  for (int row = 0; row < 3000; ++row) {
    for (int column = 0; column < 150; ++column)
      rows += std::to_string((row * 37 + column * 11) % 1000) + ".25 ";
    rows += "\n";
  }
  folder.write("a.asc", "ncols 150\nnrows 3000\nxllcorner 0\nyllcorner 0\ncellsize 1\n" + rows);
  for (const std::string threads : {"1", "7"}) {
    ASSERT_EQ(runIn(folder, "cellmorph",
                    {"-b", "-trans_m2", "a.asc", "-out", threads, "-CO", "NUM_THREADS=" + threads})
                  .status,
              0);
  }
  EXPECT_EQ(folder.read("1.asc"), folder.read("7.asc"));
  // The last cell of the text, in row 2999 and column 149: (2999 * 37 + 149 * 11) % 1000 is 602,
  // and -trans_m2 doubles the 602.25.
  EXPECT_EQ(cellsOf(folder.path("1.asc"))[150 * 2999 + 149], 2 * 602.25F);
}

TEST_F(GridFiles, ReadFloatGridsInBothByteOrders) {
  const std::string header = "ncols 2\nnrows 2\nxllcorner 0\nyllcorner 0\ncellsize 1\n";
  // The length is given because the bytes include zeros, and the string would otherwise end at the
  // first. Both files hold the same numbers, northern row first.
  folder.write("a.flt", std::string("\0\0\x80\x3F\0\0\0\x40\0\0\x40\x40\0\0\x80\x40", 16));
  folder.write("a.hdr", header + "nbits 32\n");
  folder.write("b.flt", std::string("\x3F\x80\0\0\x40\0\0\0\x40\x40\0\0\x40\x80\0\0", 16));
  folder.write("b.hdr", "byteorder MSBFIRST\n" + header);
  EXPECT_EQ(comparable(readGrid(folder.path("a.flt")).values), (Cells{3, 4, 1, 2}));
  EXPECT_EQ(comparable(readGrid(folder.path("b.flt")).values), (Cells{3, 4, 1, 2}));

  folder.write("b.hdr", "byteorder M\n" + header);
  EXPECT_EQ(comparable(readGrid(folder.path("b.flt")).values), (Cells{3, 4, 1, 2}));

  for (const std::string layout : {"NBITS 64", "nbits 16", "pixeltype signedint", "nbands 2"}) {
    folder.write("a.hdr", header + layout + "\n");
    EXPECT_THROW(readGrid(folder.path("a.flt")), RunEnd) << layout;
    gridInitialise();
  }
  folder.write("a.hdr", header + "PIXELTYPE     FLOAT\nNBANDS 1\n");
  readGrid(folder.path("a.flt"));

  // One byte less than 2 x 2 cells of 4 bytes take.
  folder.write("a.flt", std::string(15, '\0'));
  EXPECT_THROW(readGrid(folder.path("a.flt")), RunEnd);
}

}  // namespace
}  // namespace vortan::test
