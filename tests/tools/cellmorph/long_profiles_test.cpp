#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

TEST_F(LayerOperations, LongProfileAlongALine) {
  writeMapInfoLayer(folder, "lines", {"Name Char(30)"},
                    {{"Point 120 220", "\"no line\""},
                     {"Pline Multiple 1\n 2\n110 230\n150 230", "\"creek/1\""},
                     {"Line 120 210 120 210", "\"creek/1\""}});
  const std::vector<std::string> arguments{"-lp", "lines.mif", "-lpmd25", "-cpsd20", "dem.asc"};
  const ProgramResult result = run(arguments);
  ASSERT_EQ(result.status, 0);
  // A vertex half way; two cells on each side for the invert, three for a bank.
  EXPECT_EQ(folder.read("lines_creek_1.csv"),
            "\"Chainage\",\"Invert\",\"Left Bank\",\"Right Bank\"\n"
            "        0.00,   0.000,  50.000,  20.000\n"
            "       20.00,   2.000,  52.000,  22.000\n"
            "       40.00,   4.000,  44.000,  24.000\n");
  EXPECT_TRUE(folder.has("lines_creek_1_2.csv"));
}

TEST_F(LayerOperations, LongProfileWithACheckLayer) {
  writeMapInfoLayer(folder, "lines", {"Name Char(30)"}, {{"Line 110 230 900 230", "\"a\""}});
  ASSERT_EQ(run({"-lp", "lines.mif", "-lpmd1000", "-cpsd20", "-check", "dem.asc"}).status, 0);
  EXPECT_EQ(
      featuresOf(folder.path("lines_LP_check.mif")),
      (Lines{"99999|Invert|a|0|LINESTRING (110 210,110 250)",
             "99999|Left Bank|a|0|LINESTRING (110 230,110 260)",
             "99999|Right Bank|a|0|LINESTRING (110 230,110 200)",
             "99999|Invert|a|790|LINESTRING (900 210,900 250)",
             "99999|Left Bank|a|790|LINESTRING (900 230,900 260)",
             "99999|Right Bank|a|790|LINESTRING (900 230,900 200)", "0|Invert|a|0|POINT (105 205)",
             "50|Left Bank|a|0|POINT (110 260)", "20|Right Bank|a|0|POINT (110 230)"}));
  // No cell lies near the far end.
  EXPECT_NE(folder.read("lines_a.csv").find("\n      790.00,99999.000,-99999.000,-99999.000\n"),
            std::string::npos);
}

TEST_F(LayerOperations, LongProfileLooksAcrossTheLineWhereItsLastVertexStandsTwice) {
  writeMapInfoLayer(folder, "lines", {"Name Char(30)"},
                    {{"Pline 3\n110 230\n150 230\n150 230", "\"a\""}});
  ASSERT_EQ(run({"-lp", "lines.mif", "-cpsd1e9", "dem.asc"}).status, 0);
  EXPECT_EQ(folder.read("lines_a.csv"),
            "\"Chainage\",\"Invert\",\"Left Bank\",\"Right Bank\"\n"
            "        0.00,   0.000,  50.000,  20.000\n"
            "       40.00,   4.000,  44.000,  24.000\n"
            "       40.00,   4.000,  44.000,  24.000\n");
}

TEST_F(LayerOperations, LongProfileInDegreesHasVerticesOfItsOwn) {
  folder.write("g.asc", "ncols 2\nnrows 1\nxllcorner 145\nyllcorner -33\ncellsize 0.00002\n7 8\n");
  writeMapInfoLayer(
      folder, "lines", {"Name Char(30)"},
      {{"Pline 3\n145.00001 -32.99999\n145.00002 -32.99999\n145.00003 -32.99999", "\"a\""}});
  ProgramResult result = run({"-lp", "lines.mif", "-cpsd0", "g.asc"});
  EXPECT_EQ(result.status, 0);
  EXPECT_FALSE(result.printed("WARNING")) << result.output;
  result = run({"-lp", "lines.mif", "-cpsd0", "dem.asc"});
  EXPECT_TRUE(result.printed("WARNING - No value lies along a.")) << result.output;
}

TEST_F(LayerOperations, LongProfileOfAnEndlessLineIsRefused) {
  const struct {
    const char *y, *message;
  } cases[] = {
      {"-1e14", "ERROR - A spacing of 100. gives too many vertices before vertex 3 of line 1"},
      {"-1e18", "ERROR - Object 1 of lines.mif has no usable coordinates at vertex 3"}};
  for (const auto& c : cases) {
    writeMapInfoLayer(folder, "lines", {"Name Char(30)"},
                      {{std::string("Pline 3\n110 230\n150 230\n150 ") + c.y, "\"a\""}});
    const ProgramResult result = run({"-lp", "lines.mif", "dem.asc"});
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(result.printed(c.message)) << result.output;
  }
}

TEST_F(LayerOperations, LongProfileOfALineInPartsIsRefused) {
  writeMapInfoLayer(folder, "lines", {"Name Char(30)"},
                    {{"Pline Multiple 2\n 2\n0 0\n1 1\n 2\n2 2\n3 3", "\"a\""}});
  const ProgramResult result = run({"-lp", "lines.mif", "dem.asc"});
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(
      result.printed("ERROR - Combined polylines not yet supported.  Please disaggregate."));
}

}  // namespace
}  // namespace vortan::test
