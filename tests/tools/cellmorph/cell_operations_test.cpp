// The operations that work on single cells: extent, share, count, blocks, classes, products,
// points.
#include "tools/cellmorph/grid_cases.h"

namespace vortan::test {
namespace {

class CellOperations : public GridCases {};

TEST_P(CellOperations, WriteTheGrid) {
  // The third value of the last row, like that of the first, is missing. 0.00005 is there to test
  // very small depths: it counts as dry in the extent, and its product 0.0001 is written as 0.
  folder.write("a.asc", asciiGrid({"0 0.5 -999", "1 -2 3", "4 0.00005 -999"}));
  folder.write("b.asc", asciiGrid({"2 2 2", "2 -999 2", "2 2 2"}));
  // Limits belong to the class below them: 0.5 is in class 1, 1 in class 2 and 3 in class 3. 4
  // lies above the last limit and gets class 4. The empty rows at the end add no class.
  folder.write("classes.csv", "limit,name\n0.5,'Very low'\n1,Low\n3,High\n\n,\n");
  // Points 0.6 apart in both directions, separated by blanks or commas and with an empty line
  // between them. 0.3 0.9 comes three times: 4 replaces 7, and the last line, without a height,
  // changes nothing. Text behind the height is ignored.
  folder.write("points.xyz",
               "0.3 0.3 1\n0.9,0.3,2\n0.3 1.5 3\n\n0.9 0.9 -999\n0.3 0.9 7\n"
               "0.3,0.9,4,spot height 4\n0.9,1.5,,without height\n0.3,0.9,\n,,,\n");
  folder.write("fine.xyz", "0 0 1\n0.25 0 2\n0.5 0.25 3\n0 0.25 -9999\n");
  // One second of arc is 0.00027778 degrees. Rounded to six places the steps come out as 0.000278
  // and 0.000277, which must still count as one spacing.
  folder.write("degrees.xyz",
               "153.000278 -27 1\n153.000556 -27 2\n153.000833 -27 3\n153.000833 -26.999722 4\n");
  // Rounding to whole numbers makes the steps 3 or 4. A spacing of 3.2 fits them all: 9.6 becomes
  // 10 and 25.6 becomes 26. Each point has to get a column of its own, without gaps.
  folder.write("rounded.xyz",
               "0 0 1\n3 0 2\n6 0 3\n10 0 4\n13 0 5\n16 0 6\n19 0 7\n22 0 8\n26 3 9\n");
  // Commas are decimal signs here, since blanks or tabs separate the values: the first point is
  // 0.5 0.5 with height 0.05.
  folder.write("commas.xyz", "0,5 0,5 0,05\n1,5\t0,5\t2\n0,5  1,5  3,25\n");
  folder.write("third.asc", asciiGrid({"0.333333"}));
  check();
}

// Each case gives its name, the arguments, the file to look at and its cells, with "|" between
// rows and "-" for no data. Fuzzy is the share of grids that have a value, so a 0 counts and a
// cell missing in one of two gives 0.5. Resizing forms blocks of two from the lower-left corner
// and skips missing cells: 1, -2, 4 and 0.00005 average 0.75, and the top row is left with blocks
// one cell high.
const GridCase cases[] = {
    {"Extent", {"-fe", "a.asc"}, "a_extent.asc", "- 1 -|1 1 1|1 - -"},
    {"Fuzzy", {"-fuzzy", "a.asc", "b.asc"}, "a_fuzzy.asc", "1 1 0.5|1 0.5 1|1 1 0.5"},
    {"ResizeByAverage", {"-resize2", "a.asc"}, "a_resize2.asc", "0.25 -|0.75 3"},
    {"ResizeByMinimum", {"-resize2", "-rm_min", "a.asc"}, "a_resize2.asc", "0 -|-2 3"},
    {"ResizeByMaximum", {"-resize2", "-rm_max", "a.asc"}, "a_resize2.asc", "0.5 -|4 3"},
    {"Classify", {"-classify", "classes.csv", "a.asc"}, "a_classified.asc", "1 1 -|2 1 3|4 1 -"},
    {"Multiply", {"-multiply", "a.asc", "b.asc"}, "a_mlt_b.asc", "0 1 -|2 - 6|8 0 -"},
    {"MultiplyIntoThirdName",
     {"-multiply", "a.asc", "b.asc", "c.asc"},
     "c.asc",
     "0 1 -|2 - 6|8 0 -"},
    {"Points", {"-xyz", "-asc", "points.xyz"}, "points_xyz_to_grid.asc", "3 -|4 -|1 2"},
    {"PointsCloserThanHalfAMetre",
     {"-xyz", "-asc", "fine.xyz"},
     "fine_xyz_to_grid.asc",
     "- - 3|1 2 -"},
    {"PointsAnArcSecondApart",
     {"-xyz", "-asc", "degrees.xyz"},
     "degrees_xyz_to_grid.asc",
     "- - 4|1 2 3"},
    {"PointsWithDecimalCommas",
     {"-xyz", "-asc", "commas.xyz"},
     "commas_xyz_to_grid.asc",
     "3.25 -|0.05 2"},
    {"UsualDecimals", {"-trans_m1", "-decimal-1", "third.asc"}, "third_trans.asc", "0.333"},
    {"PointsWithRoundedPlaces",
     {"-xyz", "-asc", "rounded.xyz"},
     "rounded_xyz_to_grid.asc",
     "- - - - - - - - 9|1 2 3 4 5 6 7 8 -"},
};

INSTANTIATE_TEST_SUITE_P(All, CellOperations, testing::ValuesIn(cases), nameOfCase);

TEST(WetCells, AreCountedAboveTheThreshold) {
  const TemporaryFolder folder;
  // Without a threshold all three values count. With 0.1 the cell that equals it is left out,
  // which gives 2.
  folder.write("depth.asc", asciiGrid({"0.1 0.2", "-999 3"}));
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-count", "depth.asc"}).status, 0);
  EXPECT_EQ(folder.read("depth_count.txt"),
            "Input grid file: depth\nNumber of wet cells:              3\n");
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-count", "-cd0.1", "depth.asc"}).status, 0);
  EXPECT_EQ(folder.read("depth_count.txt"),
            "Input grid file: depth\nNumber of wet cells:              2\n");
  // Counts of the layers of one file don't replace each other.
  const char* layer = "run.gpkg >> depth";
  // The layer has to be made before it can be counted. Its file and layer names both go into the
  // name of the count, so depth_count.txt is left alone.
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-out", layer, "depth.asc"}).status, 0);
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-count", layer}).status, 0);
  EXPECT_TRUE(folder.read("run_depth_count.txt").starts_with("Input grid file: run_depth\n"));
}

TEST(ClassifiedAsciiGrid, HoldsItsClassesAndWholeNumbers) {
  const TemporaryFolder folder;
  // With limits 0.5, 1 and 2 the classes are 1 and 2 in the first row; the missing cell becomes 0,
  // and 9 falls into the added class "Above".
  folder.write("v.asc", asciiGrid({"0.5 0.7", "-999 9"}));
  // An unquoted name ends at the first blank, so the remark in brackets is dropped. Quoted names
  // keep inner blanks but lose those at the end, and a doubled quote stands for one.
  folder.write("plain.csv",
               "limit,name\n0.5 Slow/dry (or so, at least)\n1,'Quite fast '\n2,\"6\"\" deep\"\n");
  folder.write("colours.csv",
               "Speed; by limits\n0.5  'Very slow ' 1 2 3\n0.6 slow/fast 4 5 6\n"
               "1,Children's limit,0,0,255\n");

  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-classify", "plain.csv", "-grc", "v.asc"}).status,
            0);
  // Without given colours red rises in equal steps over the four classes: 255 / 4 = 63.75 is cut
  // to 63, then follow 127, 191 and 255.
  EXPECT_EQ(folder.read("v_classified.asc"),
            "ncols         2\nnrows         2\nxllcorner         100.000\n"
            "yllcorner         200.000\ncellsize   10.00\nnClasses  4\n"
            "  1 \"Slow/dry\"   63   0   0\n  2 \"Quite fast\"  127   0   0\n"
            "  3 \"6\" deep\"  191   0   0\n  4 \"Above\"  255   0   0\n   1   2\n   0   4\n");

  ASSERT_EQ(runIn(folder, "cellmorph",
                  {"-b", "-classify", "colours.csv", "-grc", "-RGB", "-out", "c.asc", "v.asc"})
                .status,
            0);
  // Names and colours come from the table, whether blanks or commas separate its columns. The
  // apostrophe in "Children's limit" is part of the name and opens no quotation.
  EXPECT_NE(
      folder.read("c.asc").find("  1 \"Very slow\"    1   2   3\n  2 \"slow/fast\"    4   5   6\n"
                                "  3 \"Children's limit\"    0   0 255\n"),
      std::string::npos);
}

TEST(FloodExtent, SaysWhichInputsItDoesNotUse) {
  const TemporaryFolder folder;
  for (const char* name : {"a.asc", "b.asc", "c.asc"}) folder.write(name, asciiGrid({"1"}));
  // runIn starts no shell, so the program receives the question mark and has to find the files
  // itself. The extent is made from the first one only.
  const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-fe", "?.asc"});
  EXPECT_TRUE(result.printed("Without effect:\n  b.asc\n  c.asc\n")) << result.output;
  EXPECT_TRUE(folder.has("a_extent.asc") && !folder.has("b_extent.asc"));
}

TEST(Histogram, CountsValuesUpToEachLimit) {
  const TemporaryFolder folder;
  // 0.05 and 0.1 are in the first bin, because a limit belongs to it, 0.3 is in the second, none
  // in the third and 2 above. The missing cell isn't counted, so each value makes 25 percent.
  folder.write("d_1.5m.asc", asciiGrid({"0.05 0.1 0.3 2 -999"}));
  folder.write("bins.csv", "limit,label\n0.1,Shallow\n0.5,'Medium, wet'\n1,Very deep, and more\n");
  const ProgramResult result =
      runIn(folder, "cellmorph", {"-b", "-histogram", "bins.csv", "d_1.5m.asc"});
  EXPECT_TRUE(result.printed("\n   up to 0.1: Shallow\n   up to 0.5: Medium, wet\n"));
  EXPECT_TRUE(result.printed("Found 4 non-null values.")) << result.output;
  // The name of the output is cut at the first dot of d_1.5m.asc. A quoted label keeps its comma
  // and is quoted again, while an unquoted one ends at the comma.
  EXPECT_EQ(folder.read("d_1_histogram.csv"),
            "\"Bin\",\"Label\",\"Count\",\"Percentage\"\n"
            "0.1,Shallow,           2, 50.00\n0.5,\"Medium, wet\",           1, 25.00\n"
            "1.,Very deep,           0,  0.00\nAbove 1.,Above 1.,           1, 25.00\n");
}

// A run that has to fail. `message` is a part of what it prints to standard output, and `name`
// becomes part of the test's name.
struct Refusal {
  const char* name;
  std::vector<std::string> arguments;
  const char* message;
};

class RefusedOperations : public testing::TestWithParam<Refusal> {};

// Every case finds all the files below, though it uses one or two of them. The list of names is
// taken after they are written, so any file added or removed by the failed run shows up.
TEST_P(RefusedOperations, SayWhyAndWriteNothing) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  folder.write("wide.asc", asciiGrid({"1 2 3"}));
  folder.write("one.csv", "limit,name\n1,Low\n");
  folder.write("falling.csv", "limit,name\n1,Low\n0.5,High\n");
  folder.write("words.csv", "limit,name\n1,Low\nhigh,High\n");
  folder.write("semicolons.csv", "limit;name\n0,5;Low\n1,0;High\n");
  folder.write("row.xyz", "0 0 1\n2 0 1\n");
  folder.write("broken.xyz", "0 0 1\n2 0\n");
  folder.write("single.xyz", "0 0 1\n");
  // No two neighbours share a step, so no spacing can be found.
  folder.write("scattered.xyz", "0 0 1\n0.7 0.7 2\n410.3 120.9 1\n");
  // Places with two decimals all lie on a lattice of 0.01, but so fine a lattice says nothing
  // about a grid and must not be taken for one.
  folder.write("decimals.xyz",
               "3.28 1.77 1\n5.91 0.42 1\n0.06 4.13 1\n2.57 3.64 1\n2.58 0.99 1\n4.42 4.14 1\n");
  // The steps are 1 in x but 1.5 in y, and cells have to be square.
  folder.write("oblong.xyz", "0 0 1\n1 0 1\n2 0 1\n0 1.5 1\n1 1.5 1\n2 3 1\n");
  // The first three points are sound. The fourth has 1e20 as a coordinate, and the message has to
  // name its line.
  folder.write("mark.xyz", "0 0 1\n2 0 1\n2 2 1\n4 1e20 1\n");
  const std::vector<std::string> before = folder.names();
  std::vector<std::string> arguments = GetParam().arguments;
  arguments.insert(arguments.begin(), "-b");
  const ProgramResult result = runIn(folder, "cellmorph", arguments);
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(result.printed(GetParam().message)) << result.output;
  EXPECT_EQ(folder.names(), before);
}

// Where the reason matters the message is given up to the line or column concerned, so a failure
// for another reason doesn't pass. A single row of points has no step in y and is refused as
// unequal spacing, while a single point has no spacing at all.
const Refusal refusals[] = {
    {"OneClass", {"-classify", "one.csv", "a.asc"}, "ERROR - Less than two classes found."},
    {"FallingLimits",
     {"-histogram", "falling.csv", "a.asc"},
     "ERROR - Bins not in increasing order."},
    {"WordAsLimit",
     {"-classify", "words.csv", "a.asc"},
     "ERROR - Reading following line in classes file:\n\nhigh,High\n"},
    {"WordAsLimitOfColours",
     {"-classify", "words.csv", "-RGB", "-grc", "a.asc"},
     "ERROR 0010 - Could not convert \"high\" in column  1 in line below to a real value for the "
     "limit field.\nLine = high,High\n"},
    {"TableWithSemicolons",
     {"-classify", "semicolons.csv", "a.asc"},
     "ERROR - The columns of semicolons.csv are separated by"},
    {"LayerNamedAsACoordinate",  // before anything is computed
     {"-max", "-out", "x.nc", "a.asc"},
     "To set use -asc or -flt.\n\nERROR 0641 - No layer can have this name: x.nc >> x"},
    {"FormatWithoutDriver",
     {"-statMax", "-out", "max.grib", "a.asc", "a.asc"},
     "ERROR 0631 - .grib is not a supported GRID file format."},
    {"ScatteredPoints", {"-xyz", "-asc", "scattered.xyz"}, "ERROR - No regular spacing"},
    {"PointsAnywhereWithTwoDecimals",
     {"-xyz", "-asc", "decimals.xyz"},
     "ERROR - No regular spacing"},
    {"PointsInAnOblongLattice", {"-xyz", "-asc", "oblong.xyz"}, "ERROR - Detected dx and dy"},
    {"PointMarkedAsMissing",
     {"-xyz", "-asc", "mark.xyz"},
     "ERROR - Reading line number in .xyz file: 4"},
    {"ResizeByNothing", {"-resize0", "a.asc"}, "ERROR - "},
    {"ProductOfOne", {"-multiply", "a.asc"}, "ERROR - Multiply function requires two input grids."},
    {"ProductOfUnequal", {"-multiply", "a.asc", "wide.asc"}, "number of columns"},
    {"PointsInOneRow", {"-xyz", "-asc", "row.xyz"}, "ERROR - Detected dx and dy not the same."},
    {"PointWithoutHeight",
     {"-xyz", "-asc", "broken.xyz"},
     "ERROR - Reading line number in .xyz file: 2"},
    {"SinglePoint", {"-xyz", "-asc", "single.xyz"}, "ERROR - No regular spacing"},
};

// GoogleTest accepts only letters, digits and underscores in these names, and each has to be
// unique.
INSTANTIATE_TEST_SUITE_P(All, RefusedOperations, testing::ValuesIn(refusals),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace vortan::test
