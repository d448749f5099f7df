/*
 * Checks how cellmorph samples a grid along lines (-brkline) and widens lines to polygons
 * (-linetopolygon). Each test writes its lines as a MapInfo layer, runs the program in the same
 * folder and compares the layers it leaves there as text, feature by feature and in order. The
 * records share one set of four columns, so their values have to follow that order.
 */
#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

// The record 1.5,0,4,"wall" thus has Z 1.5, dZ 0, Width 4 and the option wall. The layers made
// from it show the values in the same order.
const std::vector<std::string> breaklineColumns{"Z Float", "dZ Float", "Width Float",
                                                "Options Char(20)"};

class CellmorphBreaklines : public LayerOperations {};

TEST_F(CellmorphBreaklines, SampleTheGridAsWidthAndOptionsAsk) {
  // The expected values fit nodes 10 m apart that read row and column as digits, from 0 at 110
  // 210: 22 at 130 230, and 42 two rows north of it. Width 12 at 135 235 takes the nodes 22, 23,
  // 32 and 33, whose mean is 110 / 4 = 27.5. Width 22 at 130 230 finds the same four cells by
  // their centres, each 7.07 m away and so within a radius of 11. 99999 stands where nothing is
  // found.
  const struct {
    const char *start, *width, *options, *z;
  } cases[] = {
      {"130 230", "0", "", "22"},           // the cell south-west of the node
      {"135 235", "0", "", "22"},           // half way it is still that node
      {"135.5 235.5", "0", "", "33"},       //
      {"104 230", "0", "", "99999"},        // no node west of it
      {"135 235", "12", "", "27.5"},        // four nodes
      {"135 235", "12", "MAXimum", "33"},   //
      {"135 235", "12", "min", "22"},       //
      {"144 255", "12", "min", "43"},       // two of them without data
      {"130 230", "20", "max perp", "42"},  // two cells on each side
      {"130 230", "20", "min perp", "2"},   //
      {"130 230", "20", "perp", "22"},      //
      {"130 230", "22", "", "27.5"},        // cells around it by their centres
      {"130 230", "22", "max", "33"},       //
      {"101 201", "20", "max", "0"},        // a circle that leaves the grid
      {"500 500", "20", "max", "99999"},    //
  };
  for (const auto& c : cases) {
    const std::string start = c.start, x = start.substr(0, start.find(' '));
    const std::string y = start.substr(start.find(' ') + 1);
    // The line runs due east, so "perp" looks north and south of the start. Only the first
    // feature, the point at the start, is compared.
    const std::string end = std::to_string(std::stod(x) + 1000) + " " + y;
    writeMapInfoLayer(
        folder, "b", breaklineColumns,
        {{"Line " + start + " " + end, std::string("0,0,") + c.width + ",\"" + c.options + "\""}});
    ASSERT_EQ(run({"-brkline", "b.mif", "dem.asc"}).status, 0);
    EXPECT_EQ(featuresOf(folder.path("b_brkline.mif")).at(0),
              std::string(c.z) + "|0|0|" + c.options + "|POINT (" + start + ")")
        << c.start << " " << c.width << " " << c.options;
  }
}

TEST_F(CellmorphBreaklines, AreNamedAfterTheirInputWhateverOutSays) {
  writeMapInfoLayer(folder, "b", breaklineColumns, {{"Line 110 210 130 210", "0,0,0,\"\""}});
  const ProgramResult result = run({"-brkline", "b.mif", "-out", "c.mif", "dem.asc"});
  EXPECT_TRUE(result.printed("\nCHECK - This operation names its outputs itself")) << result.output;
  EXPECT_TRUE(folder.has("b_brkline.mif") && !folder.has("c.mif"));
}

TEST_F(CellmorphBreaklines, GetFurtherVerticesAndACheckLayer) {
  // The first line has dZ 15 and legs of 20 m, so each leg is halved, at 120 230 and 130 240. Its
  // doubled vertex stays double and yields two points. There the line turns from east to north,
  // and the expected 31 is the node at 120 240, square to the diagonal between both directions.
  writeMapInfoLayer(folder, "b_L", breaklineColumns,
                    {{"Pline 4\n110 230\n130 230\n130 230\n130 250", "0,15,20,\"max perp\""},
                     {"Line 130 230 130 232", "0,0,20,\"\""},
                     {"Line 150 260 130 260", "0,0,0,\"top\""}});
  // The same lines as a shapefile, for the second half of the test.
  convertLayer(folder.path("b_L.mif"), folder.path("s_L.shp"));
  const ProgramResult result = run({"-brkline", "b_L.mif", "-check", "dem.asc"});
  ASSERT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("WARNING - Duplicate Vertices along line."));
  EXPECT_EQ(
      featuresOf(folder.path("b_L_brkline.mif")),
      (Lines{"40|0|0|max perp|POINT (110 230)", "41|0|0|max perp|POINT (120 230)",
             "31|0|0|max perp|POINT (130 230)", "31|0|0|max perp|POINT (130 230)",
             "34|0|0|max perp|POINT (130 240)", "44|0|0|max perp|POINT (130 250)",
             "99999|0|20|max perp|LINESTRING (110 230,120 230,130 230,130 230,130 240,130 250)",
             "27.5|0|0||POINT (130 230)", "27.5|0|0||POINT (130 232)",
             "99999|0|20||LINESTRING (130 230,130 232)",
             "52|0|0|top|POINT (130 260)",  // the other end has no data
             "99999|0|0|top|LINESTRING (150 260,130 260)"}));
  const Lines check = featuresOf(folder.path("b_L_check_brkline.mif"));
  // Width 20 with "perp" reaches two nodes to each side of 110 230, hence a line from 110 210 to
  // 110 250. Its highest value, 40, is shown at 105 245, the centre of the cell south-west of node
  // 110 250.
  EXPECT_EQ(check.at(0), "99999|-99|max perp|LINESTRING (110 210,110 250)");
  EXPECT_EQ(check.at(1), "40|1|max perp|POINT (105 245)");
  // Only the beginning is compared, so the vertices of the ring are left open.
  EXPECT_EQ(check.back().substr(0, 17), "27.5|4||POLYGON (");

  // Shapefiles have a file for each kind of geometry.
  ASSERT_EQ(run({"-brkline", "s_L.shp", "-check", "dem.asc"}).status, 0);
  // Six points of the first line, two of the second and one of the third, whose other end has no
  // data.
  EXPECT_EQ(featuresOf(folder.path("s_brkline_P.shp")).size(), 9U);
  EXPECT_EQ(featuresOf(folder.path("s_brkline_L.shp")).size(), 3U);
  EXPECT_EQ(featuresOf(folder.path("s_check_brkline_R.shp")).size(), 2U);
}

TEST_F(CellmorphBreaklines, BecomePolygonsOfTheirWidth) {
  // Width 4 puts the edges 2 m to each side. The last line has no length and yields no polygon.
  writeMapInfoLayer(folder, "lines", breaklineColumns,
                    {{"Line 0 0 10 0", "1.5,0,4,\"wall\""},
                     {"Pline 4\n0 100\n10 100\n10 100\n20 100", "0,0,4,\"\""},
                     {"Line 50 50 50 50", "0,0,4,\"a place\""}});
  // Points change the vertices they lie on. The one without a level has no effect, nor has 7,
  // which lies 0.01 off its vertex. 6 has no width, so the edge stays 2 m away. 8 brings width 6,
  // which moves the edges to 103 and 97 there and on to the end of the line, and it appears four
  // times because that vertex is doubled.
  writeMapInfoLayer(folder, "points", breaklineColumns,
                    {{"Point 0 0", ",0,9,\"no level\""},
                     {"Point 0.009 0.009", "5,0,0,\"\""},
                     {"Point 0 0", "6,0,0,\"\""},
                     {"Point 10.01 0", "7,0,0,\"\""},
                     {"Point 10 100", "8,0,6,\"\""}});
  ASSERT_EQ(run({"-linetopolygon", "lines.mif", "points.mif"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("lines_tin.mif")),
            (Lines{"1.5|0|-1|wall|POLYGON ((0 2,10 2,10 -2,0 -2,0 2))", "6|0|0|wall|POINT (0 2)",
                   "6|0|0|wall|POINT (0 -2)",
                   "0|0|-1||POLYGON ((0 102,10 103,10 103,20 103,20 97,10 97,10 97,0 98,0 102))",
                   "8|0|0||POINT (10 103)", "8|0|0||POINT (10 103)", "8|0|0||POINT (10 97)",
                   "8|0|0||POINT (10 97)"}));

  // Replaces the lines but keeps points.mif. A width of 0 is an error and not an empty polygon.
  writeMapInfoLayer(folder, "lines", breaklineColumns, {{"Line 0 0 10 0", "1.5,0,0,\"wall\""}});
  const ProgramResult result = run({"-linetopolygon", "lines.mif", "points.mif"});
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(result.printed("ERROR - shape_width not defined"));
}

}  // namespace
}  // namespace vortan::test
