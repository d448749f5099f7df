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
  folder.write("small.asc", asciiGrid({"0.0004 0 1"}, "0"));
  check({"-out", "out.asc"});
}

const GridCase cases[] = {
    {"Difference", {"-dif", "zero.asc", "usual.asc"}, "out.asc", "5 - 0"},
    {"DifferenceClasses", {"-dif", "zero.asc", "usual.asc"}, "out_wd.asc", "- -99 -"},
    {"DifferenceOfEqualGrids", {"-dif", "zero.asc", "zero.asc"}, "out.asc", "0 - 0"},
    {"Minimum", {"-min", "zero.asc", "usual.asc"}, "out.asc", "0 2 3"},
    {"MaximumOfTheSeaBed", {"-max", "sea.asc", "deep.asc"}, "out.asc", "-999 -1200.5 -9999"},
    {"TransformIntoTheFileValue", {"-trans_c-5", "zero.asc"}, "out.asc", "0 - -2"},
    {"RoundedToTheFileValue", {"-trans_m1", "small.asc"}, "out.asc", "0 - 1"},
};

INSTANTIATE_TEST_SUITE_P(All, CellsWithoutData, testing::ValuesIn(cases), nameOfCase);

}  // namespace
}  // namespace vortan::test
