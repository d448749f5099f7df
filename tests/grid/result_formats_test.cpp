// The formats that are only written: .vgo, .wrr and grids as GIS layers.
#include <gtest/gtest.h>

#include "common/files/claims.h"
#include "common/files/output_file.h"
#include "common/files/run.h"
#include "common/gis/layer.h"
#include "common/text/bytes.h"
#include "grid/layers.h"
#include "support/grids.h"
#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

// What one call of a program that writes results hands over.
struct Result {
  std::vector<float> cells;  // the southern row first
  std::vector<std::string> options = {};
  std::int64_t step = 1;
  std::optional<double> time = {};
};

// Two columns at (100, 200) with cells of 10.
void write(const std::string& name, const std::vector<std::string>& headerOptions,
           const std::vector<Result>& results) {
  // One layer id takes all the results in turn, and the header is given again before each array,
  // as step, time and options can differ from one result to the next. A test can read the files
  // once this function has closed the layer.
  int id = gridOpenLayer(name, LayerMode::output);
  for (const Result& result : results) {
    // Each result sets its own count of rows, so four cells give two rows and two cells give one.
    // The last test in this file relies on this to hand over headers that disagree.
    const std::int64_t rows = std::ssize(result.cells) / 2;
    std::vector<std::string> options = headerOptions;
    options.insert(options.end(), result.options.begin(), result.options.end());
    gridWriteHeader(id, {.rows = rows, .columns = 2, .xll = 100, .yll = 200, .dx = 10, .dy = 10},
                    options, {.band = result.step, .time = result.time});
    std::vector<float> cells = result.cells;
    gridWriteFromArray_real4(id, cells);
  }
  gridCloseLayer(id);
}

// Reads count values that lie one after another from offset. Each is copied out with substr first,
// so offset needs no alignment. An offset beyond the end of bytes makes substr throw, which fails
// the test.
template <typename Value>
std::vector<Value> valuesAt(const std::string& bytes, std::size_t offset, std::size_t count) {
  std::vector<Value> values;
  for (std::size_t i = 0; i < count; ++i)
    values.push_back(fromBytes<Value>(bytes.substr(offset + i * sizeof(Value)).data()));
  return values;
}
using Ints = std::vector<std::int32_t>;
using Reals = std::vector<float>;

constexpr float none = noValue;

// Six results become four records. Of the two for step 1 at time 0 the first is kept, and of the
// two without a time also the first, so 2, 3, 6 and 7 are nowhere in the expected records.
TEST(VgoGrids, HoldOneRecordForEachTimeAndForTheHighestValues) {
  const TemporaryFolder folder;
  const std::vector<std::string> options = {"STATIC=NO",     "START_TIME=0", "END_TIME=2",
                                            "TIME_INT=3600", "INC_MAX=YES",  "RESULT_N=4"};
  write(folder.path("speed.vgo"), options,
        {{{1, none}, {}, 1, 0.0},
         {{2, 3}, {}, 1, 0.0},  // the step was written
         {{4, 5}},              // the highest values
         {{6, 7}},
         {{8, none}, {}, 2, 1.5},
         {{9, 9}, {"TIME=2"}, 3}});
  const std::string file = folder.read("speed.vgo");
  constexpr std::size_t recordSize = 192;
  // 384 bytes come before the records. A record has 64 bytes that begin with its time and two
  // blocks of 64 bytes, each with room for 16 floats, so 64 + 2 * 64 = 192.
  ASSERT_EQ(file.size(), 384 + 4 * recordSize);
  EXPECT_EQ(valuesAt<std::int32_t>(file, 0, 9), (Ints{2, 1004, 64, 4, 0, 0, 1, 3, 1}));
  EXPECT_EQ(valuesAt<std::int64_t>(file, 64, 1)[0], 16);
  // These are START_TIME, END_TIME and TIME_INT from the header options.
  EXPECT_EQ(valuesAt<float>(file, 128, 3), (Reals{0, 2, 3600}));
  EXPECT_EQ(valuesAt<float>(file, 192, 1), Reals{-999});
  EXPECT_EQ(valuesAt<std::int32_t>(file, 256, 2), (Ints{2, 1}));
  EXPECT_EQ(valuesAt<std::int64_t>(file, 288, 2), (std::vector<std::int64_t>{2, 16}));
  EXPECT_EQ(valuesAt<double>(file, 320, 4), (std::vector<double>{100, 200, 10, 10}));
  // Time, then the two cells as they stand in each of the two blocks. 99999 is the time of the
  // highest values. The last record has its time from the option TIME=2, as its result carries
  // none.
  const Reals expected[] = {
      {0, 1, -999, 1, 1}, {99999, 4, 5, 4, 5}, {1.5, 8, -999, 8, 8}, {2, 9, 9, 9, 9}};
  for (std::size_t i = 0; i < 4; ++i) {
    const std::size_t begin = 384 + i * recordSize;
    Reals record = valuesAt<float>(file, begin, 1);
    // The blocks begin at 64 and at 192 - 64 = 128, and with one result for each time both hold
    // the same values.
    for (const std::size_t offset : {std::size_t{64}, recordSize - 64}) {
      const Reals values = valuesAt<float>(file, begin + offset, 2);
      record.insert(record.end(), values.begin(), values.end());
    }
    EXPECT_EQ(record, expected[i]);
    // Two cells leave 16 - 2 = 14 floats of the first block, which must be filled with -999.
    EXPECT_EQ(valuesAt<float>(file, begin + 72, 14), Reals(14, -999));
  }
}

// A name ending in _WD makes a file of one byte for each cell that tells whether the cell has a
// value: 0.25, 3 and -4 give 1, none gives 0. INT=YES stores whole numbers in bytes instead.
TEST(VgoGrids, KnowWaterDepthsByTheirNames) {
  const TemporaryFolder folder;
  write(folder.path("creek_WD.vgo"), {"RESULT_N=2"}, {{{0.25, none, 3, -4}}});
  write(folder.path("codes.vgo"), {"INT=YES"}, {{{300.7F, none, 3, -1.5}}});
  const std::string depths = folder.read("creek_WD.vgo"), codes = folder.read("codes.vgo");
  ASSERT_EQ(depths.size(), 384 + 192);
  EXPECT_EQ(valuesAt<std::int32_t>(depths, 0, 5), (Ints{2, 2, 64, 1, 1}));
  EXPECT_EQ(depths.substr(384 + 64, 6), std::string("\1\0\1\1\0\0", 6));
  // Fractions are cut off and the lowest byte is kept: 300.7 becomes 300 = 0x12C and is stored as
  // 0x2C, and -1.5 becomes -1, stored as 0xFF. The length 6 is needed because the text has zero
  // bytes in it.
  EXPECT_EQ(codes.substr(384 + 64, 6), std::string("\x2c\0\3\xff\0\0", 6));

  // Classes aren't depths, though their name has the same end.
  folder.write("a.asc", asciiGrid({"1 -999"}));
  folder.write("b.asc", asciiGrid({"-999 1"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-dif", "-out", "d.vgo", "a.asc", "b.asc"}).status,
            0);
  // The classes 99 and -99 must come back as floats. Had the ending _wd chosen the format, there
  // would be bytes of 0 and 1 here.
  EXPECT_EQ(valuesAt<float>(folder.read("d_wd.vgo"), 384 + 64, 2), (Reals{99, -99}));
}

// One layer id feeds two files: the first array goes to the magnitudes and the one with DIR=YES to
// the angles. Both names come from the ending of the given one, and a name without a known ending
// just gets mag or ang added.
TEST(VgoGrids, SplitVectors) {
  const struct {
    std::string file, magnitude, angle;
  } cases[] = {{"a_v.vgo", "a_Vm.vgo", "a_Va.vgo"},
               {"a_Q.vgo", "a_qmag.vgo", "a_qang.vgo"},
               {"a_WI.vgo", "a_WImag.vgo", "a_WIang.vgo"},
               {"speed.vgo", "speedmag.vgo", "speedang.vgo"}};
  for (const auto& [file, magnitude, angle] : cases) {
    const TemporaryFolder folder;
    write(folder.path(file), {"VECTOR=YES", "HAZ=YES"}, {{{1, 2}}, {{3, 4}, {"DIR=YES"}}});
    EXPECT_EQ(folder.names(),
              (std::vector{std::min(magnitude, angle), std::max(magnitude, angle)}));
    EXPECT_EQ(valuesAt<std::int32_t>(folder.read(magnitude), 4, 1), Ints{3000});
    // 448 = 384 + 64 is the first block of the first record.
    EXPECT_EQ(valuesAt<float>(folder.read(magnitude), 448, 2), (Reals{1, 2}));
    EXPECT_EQ(valuesAt<std::int32_t>(folder.read(angle), 4, 1), Ints{2000});
    EXPECT_EQ(valuesAt<float>(folder.read(angle), 448, 2), (Reals{3, 4}));
  }
}

// Each cell has six places for results without a time, and at each time step a cell has three
// more. Results may arrive in any order: the one with RESULT_N=7 is handed over after two steps
// and still lands before them.
TEST(WrrGrids, CollectResultsCellByCell) {
  const TemporaryFolder folder;
  constexpr float empty = -9999.99F;
  write(folder.path("a.wrr"), {},
        {{{1, none, 3, 4}, {"RESULT_N=0"}},
         {{5, 6, 7, 8}, {"RESULT_N=3"}, 1, 0.5},
         {{9, 10, 11, 12}, {"RESULT_N=3", "VEC_Y=YES"}, 1, 0.5},
         {{13, 14, 15, 16}, {"RESULT_N=1"}, 2, 1.0},
         {{0, 0, 0, 0}, {"RESULT_N=2"}, 2, 1.0},  // no place for it
         {{17, 18, 19, 20}, {"RESULT_N=7", "HAZ=YES"}},
         {{21, 22, 23, 24}, {"RESULT_N=1", "STATIC=NO", "TIME=1.5"}}});
  const std::string file = folder.read("a.wrr");
  // 116 bytes of header, 4 cells of 6 floats, then 3 steps, each a time and 4 cells of 3 floats:
  // 116 + 96 + 3 * 52 = 368.
  ASSERT_EQ(file.size(), 116 + 4 * 24 + 3 * (4 + 4 * 12));
  EXPECT_EQ(valuesAt<std::int32_t>(file, 0, 2), (Ints{2, 116}));
  EXPECT_EQ(valuesAt<double>(file, 8, 2), (std::vector<double>{100, 200}));
  EXPECT_EQ(valuesAt<std::int32_t>(file, 24, 2), (Ints{2, 2}));
  EXPECT_EQ(valuesAt<double>(file, 32, 2), (std::vector<double>{10, 10}));
  EXPECT_EQ(valuesAt<std::int32_t>(file, 48, 2), (Ints{6, 3}));
  EXPECT_EQ(valuesAt<double>(file, 56, 3), (std::vector<double>{0, 1, 0}));
  // The nine places in the order of the floats, six and then three. RESULT_N=7 fills the one
  // marked -6, RESULT_N=1 the first place of a step, and the two parts of RESULT_N=3 the second
  // and third.
  EXPECT_EQ(valuesAt<std::int32_t>(file, 80, 9), (Ints{0, -3, -1, -2, -7, -6, -3, -1, -2}));
  // The northern row first.
  EXPECT_EQ(valuesAt<float>(file, 116, 24),
            (Reals{3, empty, empty, empty, empty, 19, 4,     empty, empty, empty, empty, 20,
                   1, empty, empty, empty, empty, 17, empty, empty, empty, empty, empty, 18}));
  // The steps begin at 116 + 96 = 212 and follow at intervals of 52 bytes, so at 264 and 316. In
  // the north-western cell 7 and 11 are the two parts of the vector.
  EXPECT_EQ(valuesAt<float>(file, 212, 13),
            (Reals{0.5, empty, 7, 11, empty, 8, 12, empty, 5, 9, empty, 6, 10}));
  EXPECT_EQ(valuesAt<float>(file, 264, 4), (Reals{1, 15, empty, empty}));
  EXPECT_EQ(valuesAt<float>(file, 316, 4), (Reals{1.5, 23, empty, empty}));
}

// A header without an array leaves the older file as it was, except for .wrr, which is written
// with all its places empty: 116 + 6 cells * 24 = 260 bytes.
TEST(Grids, WithoutValuesReplaceNothingButResultFiles) {
  const TemporaryFolder folder;
  for (const std::string name : {"a.asc", "a.flt", "a.gpkg", "a.nc", "a.tif", "a.vgo", "a.wrr"}) {
    folder.write(name, "older");
    noteTypedOutput(folder.path(name));
    int id = gridOpenLayer(folder.path(name), LayerMode::output);
    gridWriteHeader(id, {.rows = 3, .columns = 2, .xll = 0, .yll = 0, .dx = 1, .dy = 1});
    gridCloseLayer(id);
    EXPECT_EQ(folder.read(name) == "older", name != "a.wrr") << name;
  }
  const std::string file = folder.read("a.wrr");
  ASSERT_EQ(file.size(), 260);
  EXPECT_EQ(valuesAt<std::int32_t>(file, 24, 2), (Ints{2, 3}));
  EXPECT_EQ(valuesAt<float>(file, 116, 36), Reals(36, -9999.99F));
}

TEST(GisGrids, ArePointsWithTheirValues) {
  const TemporaryFolder folder;
  // 1234567.125 needs all 24 significant bits of a float, so any rounding on the way to the layer
  // would show. The cell with -999 gets no point, and the others lie at the centres of their
  // cells.
  folder.write("a.asc", asciiGrid({"1234567.125 -999", "0.5 -2"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-out", "d_max.gis", "a.asc"}).status, 0);
  EXPECT_EQ(fieldsOf(folder.path("d_max_P.shp")), "max Real");
  EXPECT_EQ(featuresOf(folder.path("d_max_P.shp")),
            (std::vector<std::string>{"0.5|POINT (105 205)", "1234567.125|POINT (105 215)",
                                      "-2|POINT (115 205)"}));
}

// To the north; at rest; without data; to the west.
const std::vector<Result> vectors = {{{0, 0, none, -1}}, {{1, 0, 1, 0}, {"VEC_Y=YES"}}};

TEST(GisGrids, ShowVectorsAsArrows) {
  const TemporaryFolder folder;
  write(folder.path("run_V.gis"), {"VECTOR=YES", "ARROW_LENGTH=2", "ARROW_WIDTH=0.1"}, vectors);
  // The names of the components are cut to the ten characters that a shapefile allows.
  EXPECT_EQ(fieldsOf(folder.path("run_V_R.shp")),
            "V Real,X_componen Real,Y_componen Real,Angle Real,Bearing Real");
  const std::vector<std::string> arrows = featuresOf(folder.path("run_V_R.shp"));
  // Only two of the four cells have an arrow, as the one at rest and the one without data are left
  // out.
  ASSERT_EQ(arrows.size(), 2U);
  // Angles count from the east against the clock and bearings from the north with it, so north is
  // 90 and 0. The arrow is 2 cells = 20 long and centred on its cell at (105, 205), so it runs
  // from y = 195 to 215.
  EXPECT_TRUE(arrows[0].starts_with("1|0|1|90|0|POLYGON ((104 195,")) << arrows[0];
  EXPECT_NE(arrows[0].find(",105 215,"), std::string::npos) << arrows[0];  // the tip
  EXPECT_TRUE(arrows[1].starts_with("1|-1|0|180|270|POLYGON ((125 214,")) << arrows[1];
}

TEST(GisGrids, ShowVectorsAsTurnedSymbols) {
  const TemporaryFolder folder;
  gisSettings().gridExtension = ".mif";
  write(folder.path("run.gis"), {"VECTOR=YES", "VECTOR_FIELDS=2", "VECTOR_SYMBOLS=YES"}, vectors);
  // The settings are shared by the whole process, so they are put back before another test writes
  // a layer.
  gisSettings() = {};
  const std::string layer = folder.read("run.mif");
  EXPECT_NE(layer.find("Symbol (100,16711680,  7,\"MapInfo Cartographic\",0,   0)"),
            std::string::npos)
      << layer;
  // Unlike with arrows, the cell at rest keeps its symbol here, with an empty bearing.
  EXPECT_EQ(folder.read("run.mid"), "       1.000,   0.0\n       0.000,\n       1.000, 270.0\n");
}

TEST(ResultGrids, OfOneFileHaveTheSameCells) {
  const TemporaryFolder folder;
  for (const char* name : {"a.vgo", "a.wrr", "a.gis"}) {
    EXPECT_THROW(
        write(folder.path(name), {"VECTOR=YES"}, {{{1, 2, 3, 4}}, {{5, 6}, {"VEC_Y=YES"}}}),
        RunEnd);
    // The exception left the layer open, so it is closed here while the outputs count as given up.
    // That has to leave no file behind, not even a partial one.
    const OutputsGivenUp failed(true);
    gridCloseAll();
  }
  EXPECT_EQ(folder.names(), std::vector<std::string>{});
}

}  // namespace
}  // namespace vortan::test
