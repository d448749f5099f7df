// Whatever value a file gives to its cells without data, no valid cell is taken for one.
#include "tools/cellmorph/grid_cases.h"

namespace vortan::test {
namespace {

class CellsWithoutData : public GridCases {};

TEST_P(CellsWithoutData, TakeNoValidCellWithThem) {
  folder.write("zero.asc", asciiGrid({"5 0 3"}, "0"));
  folder.write("usual.asc", asciiGrid({"0 2 3"}, "-9999"));
  folder.write("sea.asc", asciiGrid({"-999 nan -9999"}, "nan"));
  folder.write("deep.asc", asciiGrid({"-1400 -1200.5 3.4e38"}, "3.4e38"));
  folder.write("lowest.asc", asciiGrid({"-3.4028235e38 2 -3.40282e38"}, "-3.40282e+38"));
  folder.write("small.asc", asciiGrid({"0.0004 0 1"}, "0"));
  check({"-out", "out.asc"});
}

const GridCase cases[] = {
    {"Difference", {"-dif", "zero.asc", "usual.asc"}, "out.asc", "5 - 0"},
    {"DifferenceClasses", {"-dif", "zero.asc", "usual.asc"}, "out_wd.asc", "- -99 -"},
    {"DifferenceOfEqualGrids", {"-dif", "zero.asc", "zero.asc"}, "out.asc", "0 - 0"},
    {"Minimum", {"-min", "zero.asc", "usual.asc"}, "out.asc", "0 2 3"},
    {"MinimumBesideTheLowestNumber", {"-min", "lowest.asc", "zero.asc"}, "out.asc", "5 2 3"},
    {"MaximumOfTheSeaBed", {"-max", "sea.asc", "deep.asc"}, "out.asc", "-999 -1200.5 -9999"},
    {"TransformIntoTheFileValue", {"-trans_c-5", "zero.asc"}, "out.asc", "0 - -2"},
    {"RoundedToTheFileValue", {"-trans_m1", "small.asc"}, "out.asc", "0 - 1"},
};

INSTANTIATE_TEST_SUITE_P(All, CellsWithoutData, testing::ValuesIn(cases), nameOfCase);

TEST(NoDataValue, IsTheOneThatWasAskedFor) {
  const struct {
    std::string value, output, rows;
    float noData;
    std::string warning;
  } values[] = {
      {"-9999", "b.asc", "0 - 5", -9999, ""},
      {"0", "b.asc", "- - 5", 0, "WARNING - 0 stands for no data in b.asc, but cells with data"},
      {"0", "b.tif", "0.0002 - 5", 0, ""},
      {"5", "b.tif", "0.0002 - -", 5,
       "WARNING - 5 stands for no data in b.tif, but cells with data"},
      {"-1e38", "b.tif", "0.0002 - 5", -1e38F, ""},
      {"-3.4028235e38", "b.nc", "0.0002 - 5", -3.4028235e38F, ""},
      {"-1e38", "b.asc", "0 - 5", -999, "WARNING - Cells without data hold -999 in b.asc, as they"},
      {"nan", "b.tif", "0.0002 - 5", -999,
       "WARNING - Cells without data hold -999 in b.tif, as they"},
  };
  for (const auto& [value, output, rows, noData, warning] : values) {
    const TemporaryFolder folder;
    folder.write("a.asc", asciiGrid({"0.0002 -1 5"}, "-1"));
    const ProgramResult run =
        runIn(folder, "cellmorph", {"-b", "-conv", "-ndv", value, "-out", output, "a.asc"});
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(rowsOf(folder.path(output)), rows) << value;
    EXPECT_EQ(static_cast<float>(readGridFile(folder.path(output)).noData), noData) << value;
    EXPECT_EQ(run.printed("WARNING"), !warning.empty()) << run.output;
    EXPECT_TRUE(run.printed(warning)) << run.output;
  }
}

}  // namespace
}  // namespace vortan::test
