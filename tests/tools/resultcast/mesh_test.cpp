// .2dm files in their three forms, and the mesh as an output.
#include <gtest/gtest.h>

#include "support/grids.h"
#include "support/layers.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using Lines = std::vector<std::string>;

class ResultcastMesh : public testing::Test, protected Resultcast {};

TEST_F(ResultcastMesh, BecomesALayerOrAGrid) {
  ASSERT_EQ(run({"-mif", "x.2dm"}).status, 0);
  const Lines features = featuresOf(folder.path("x.2dm.mif"));
  ASSERT_EQ(features.size(), meshCells + meshNodes);
  EXPECT_EQ(features[1], "1,2|2|0|1|NA|POLYGON ((10 0,10 10,20 10,20 0,10 0))");
  EXPECT_EQ(features[3], "ND|1|0|-1|H|POINT (0 0)");
  EXPECT_EQ(features[9], "ND|7|0|-1|T|POINT (30 0)");
  EXPECT_TRUE(folder.read("x.2dm.mid").starts_with("\"1,1\",         1,     0.000,    1,\"NA\"\n"));
  EXPECT_EQ(outputs({"-asc", "x.2dm"}), "x.2dm_g005.asc");
  EXPECT_EQ(outputs({"-asc", "-out", "ground", "x.2dm"}), "ground.asc");
}

TEST_F(ResultcastMesh, IsReadInEachForm) {
  const std::string shortNodes = "ND 1 0 0 1\nND 2 10 0 2\nND 3 10 10 3\nND 4 0 10 4\n";
  const std::string before2005 = "MESH2D    0 0 0 1 1 10 10";
  const struct {
    std::string mesh;
    std::string cells;
  } cases[] = {
      {"MESH2D\nE4Q 1 1 2 3 4 1\n" + shortNodes, "2.5"},
      {"MESH2D\nE4Q 1 1 2 3 4 1\n" + shortNodes + "ND 5 0 0 1\x1A", "2.5"},
      {before2005 + "\r\nE4Q 1 1 2 3 4 1 1 1\r\n" + shortNodes, "2.5"},
      // What only fills a column may be missing.
      {"MESH2D\nE4Q 1 1 2 3 4\n" + shortNodes, "2.5"},
      {before2005 + "\nE4Q 1 1 2 3 4 1\n" + shortNodes, "2.5"},
      // The CR doesn't make it one of the longer form.
      {before2005 + std::string(57, '0') + "\r\nE4Q 1 1 2 3 4 1 1 1\r\n" + shortNodes, "2.5"},
      // Levels with a flag are lowered.
      {meshHeader(1) + "ND 1 0 0 1 1 0 0 0\nND 2,10,0,2,0,0,0,0\nND 4 0 10 4 0 0 0 0\n"
                       "ND 3 1D1 10 3 0 0 0 0\nE4Q 1 1 2 3 4 1 1 1 0\n",
       "2.25"},
      // Nine nodes: the middle of the side and the centre count, too.
      {meshHeader() + "E9Q 1 1 5 2 6 3 7 4 8 9 1 1 1 0\n"
                      "ND 1 0 0 0 0 0 0 0\nND 2 20 0 0 0 0 0 0\nND 3 20 20 0 0 0 0 0\n"
                      "ND 4 0 20 0 0 0 0 0\nND 5 10 0 0 0 0 0 0\nND 6 20 10 0 0 0 0 0\n"
                      "ND 7 10 20 0 0 0 0 0\nND 8 0 10 0 0 0 0 0\nND 9 10 10 4 0 0 0 0\n",
       "1 1|1 1"},
  };
  for (const auto& each : cases) {
    folder.write("form.2dm", each.mesh);
    EXPECT_EQ(run({"-asc", "-grid10", "-out", "form", "form.2dm"}).status, 0) << each.mesh;
    EXPECT_EQ(rowsOf(folder.path("form.asc")), each.cells) << each.mesh;
  }
}

TEST_F(ResultcastMesh, OfNineNodesGivesRegionsWithTheirDepth) {
  const std::string node = " 0 0 0 0\n";
  folder.write("n.2dm", meshHeader() + "E9Q 1 1 2 3 4 5 6 7 8 9 1 1 1 0\nE3T 2 1 2 9 1 0 0 0 S\n" +
                            "ND 1 0 0 4" + node + "ND 2 5 0 4" + node + "ND 3 10 0 4" + node +
                            "ND 4 10 5 4" + node + "ND 5 10 10 4" + node + "ND 6 5 10 4" + node +
                            "ND 7 0 10 4" + node + "ND 8 0 5 4" + node + "ND 9 5 5 4" + node);
  folder.write("n_h.dat",
               datFile({{1, std::vector<float>(9, 3), {1, 1}}}, "Water Level", false, 9, 2));
  ASSERT_EQ(run({"-mif", "-region", "-out", "n", "n_h.dat"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("n.mif")), (Lines{"3|4|-1|POLYGON ((0 0,10 0,10 10,0 10,0 0))",
                                                     "3|4|0|POLYGON ((0 0,5 5,5 0,0 0))"}));
  folder.write("n_V.dat", datFile({{1, std::vector<float>(18, 1), {1, 0}}}, "Flow", true, 9, 2));
  ASSERT_EQ(run({"-mif", "-region", "-out", "n", "n_V.dat"}).status, 0);
  EXPECT_EQ(folder.read("n.mid"), "     1.414,    45.000\n");
}

TEST_F(ResultcastMesh, IsRefusedWhenItIsDamaged) {
  const std::string good = "MESH2D\nND 1 0 0 1\nND 2 10 0 2\nND 3 10 10 3\n";
  const struct {
    std::string mesh;
    std::string error;
  } cases[] = {
      {"mesh2d\n", "ERROR - Did not find \"MESH2D\" in first 6 characters of first line\n"},
      {good + "E3T 1 1 2\n", "ERROR - Reading .2dm file from following line in .2dm file\n"},
      {good + "E3T 1 1 2 4 1\n",
       "ERROR - Element 1 of the .2dm file names node 4, which isn't there.\n"},
      {good + "E3T 2 1 2 3 1\n",
       "ERROR - Number of cells does not match results file. Expecting number of cells:            "
       "1\n"},
      {good + "E9Q 1 1 2 3 1 2 3 1 2 3 1\n",
       "ERROR - Unexpected 9 point quad in FV or pre 2005 mesh.\n"},
      {good + "E2L 1 1 2 1\n", "ERROR - bad.2dm has no elements of 3, 4 or 9 nodes.\n"},
      {good + "E3T 1 1 2 3 1\nE6T 2 1 2 3 1 2 3 1\n",
       "ERROR - Elements of 6 nodes (E6T) can't be read.\n"},
      {good + "E8Q 1 1 2 3 1 2 3 1 2 1\n", "ERROR - Elements of 8 nodes (E8Q) can't be read.\n"},
      {good + "E3T 1 1 2 -2147483648 1\n",
       "ERROR - Reading .2dm file from following line in .2dm file\n"},
      {good + "E3T 1 1 2 4 1\nND 4 nan 0 1\n",
       "ERROR - Reading .2dm file from following line in .2dm file\n"},
      {good + "E3T 1 1 2 4 1\nND 4 0 inf 1\n",
       "ERROR - Reading .2dm file from following line in .2dm file\n"},
      {good + "E3T 1 1 2 4 1\nND 4 6e18 6e18 1\n",
       "ERROR - The mesh is too large for a grid with cells of 1.\n"},
  };
  for (const auto& each : cases) {
    folder.write("bad.2dm", each.mesh);
    const ProgramResult result = run({"-asc", "-grid1", "bad.2dm"});
    EXPECT_EQ(result.status, 1);
    EXPECT_EQ(result.errors, each.error);
  }
}

}  // namespace
}  // namespace vortan::test
