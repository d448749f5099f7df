// SMS .dat files: which times and flags count, names of outputs, layers and tables.
#include <gtest/gtest.h>

#include "support/grids.h"
#include "support/layers.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using Lines = std::vector<std::string>;

const std::vector<float> levels{1, 1, 1, 0.005F, 1, 1, 2, 2, 2};

class ResultcastDat : public testing::Test, protected Resultcast {};

TEST_F(ResultcastDat, WritesTheWetNodesWithTheirDepth) {
  folder.write("x_h.dat", datFile({{1, levels, {1, 0, 1}}}));
  ASSERT_EQ(run({"-mif", "-t1", "x_h.dat"}).status, 0);
  EXPECT_EQ(fieldsOf(folder.path("x_h_t1.0000.mif")),
            "WaterLevel Real,GroundLevel Real,Depth Real");
  EXPECT_EQ(featuresOf(folder.path("x_h_t1.0000.mif")),
            (Lines{"1|0|1|POINT (0 0)", "1|0|1|POINT (10 0)", "1|0|1|POINT (10 10)",
                   "2|0|2|POINT (30 0)", "2|0|2|POINT (30 10)", "2|0|2|POINT (40 0)"}));

  // Without mesh parts and nodes that the user doesn't want.
  ASSERT_EQ(run({"-mif", "-cd0", "-rmp", "1d", "-out", "ground", "x_h.dat"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("ground.mif")).size(), 4u);
  ASSERT_EQ(run({"-mif", "-ptsT", "-out", "channel", "x_h.dat"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("channel.mif")).size(), 3u);
}

TEST_F(ResultcastDat, DrawsVectorsAsArrowsAndSymbols) {
  std::vector<float> flow(2 * meshNodes, 0);
  flow[0] = 3;
  flow[1] = 4;
  flow[3] = -1;  // node 2
  folder.write("x_V.dat", datFile({{1, flow, {1, 1, 1}}}, "Velocity", true));
  ASSERT_EQ(run({"-mif", "x_V.dat"}).status, 0);
  const Lines points = featuresOf(folder.path("x_V_t1.0000.mif"));
  ASSERT_EQ(points.size(), meshNodes);
  EXPECT_EQ(points[0], "5|53.1|POINT (0 0)");
  EXPECT_EQ(points[1], "1|-90|POINT (10 0)");
  // A speed of 1 is one cell of 10 m; no arrow for still water.
  ASSERT_EQ(run({"-mif", "-arrow", "-out", "arrows", "x_V.dat"}).status, 0);
  const Lines arrows = featuresOf(folder.path("arrows.mif"));
  ASSERT_EQ(arrows.size(), 2u);
  // Its head's corners lie 15 degrees beside it, at a third of its length.
  EXPECT_EQ(arrows[1], "1|POLYGON ((10 5,10 -5,10.86273 -1.780247,9.13727 -1.780247,10 -5,10 5))");
  EXPECT_EQ(run({"-mif", "-arrow", "x_h.dat"}).status, 1);
}

TEST_F(ResultcastDat, KeepsTheLastFlagsAndTellsTimesApart) {
  const std::vector<float> values{1, 2, 6, 4, 3, 5, 0, 2, 4};
  folder.write("x_d.dat", datFile({{0, values},
                                   {0.5F, values, {0, 1, 1}},
                                   {0.50002F, values},
                                   {99999, values, {1, 1, 1}}}));
  EXPECT_EQ(outputs({"-asc", "-grid10", "-t.5", "-sgs", "x_d.dat"}), "x_d_t0.5000.asc");
  ASSERT_EQ(run({"-asc", "-grid10", "-sgs", "x_d.dat"}).status, 0);
  EXPECT_EQ(rowsOf(folder.path("x_d_t0.0000.asc")), "2.5 4 - 3");
  EXPECT_EQ(rowsOf(folder.path("x_d_t0.5000.asc")), "- 4 - 3");
  EXPECT_EQ(rowsOf(folder.path("x_d_t0.5000_2.asc")), "- 4 - 3");
  EXPECT_EQ(rowsOf(folder.path("x_dMax.asc")), "2.5 4 - 3");
}

TEST_F(ResultcastDat, NamesOutputs) {
  const std::vector<DatStep> steps{
      {1, levels}, {2.5F, levels}, {99999.1F, levels}, {100000.3F, levels}};
  folder.write("x_h.dat", datFile(steps));
  const struct {
    std::vector<std::string> options;
    std::string files;
  } cases[] = {
      {{"-asc", "-grid5", "-t1"}, "x_h_t1.0000_g005.asc"},
      {{"-asc", "-grid2.5", "-t1"}, "x_h_t1.0000_g002.50.asc"},
      {{"-asc", "-t1"}, "x_h_t1.0000_g005.asc"},
      {{"-asc", "-grid10", "-sgs", "-t100000.3"}, "xtime_exceed_0.30.asc"},
      {{"-asc", "-t1", "-out", "maps/flood.asc"}, "maps/flood.asc"},
      {{"-mif", "-t1", "-out", "flood.shp"}, "flood.shp.mid flood.shp.mif"},
      {{"-asc", "-grid10", "-out", "maps/flood"},
       "maps/flood_t1.0000_g010.asc maps/flood_t2.5000_g010.asc maps/flood_t99999.1016_g010.asc "
       "xtime_exceed_0.30_g010.asc"},
      {{"-asc", "-grid10", "-sgs", "-sec", "-t3600"}, "x_h_t3600.0000.asc"},
      {{"-asc", "-grid10", "-sgs", "-sec", "-tmax"}, "x_h_t99999.1016.asc"},
      {{"-asc", "-grid10", "-sgs", "-dttol0.6", "-t2"}, "x_h_t2.5000.asc"},
      {{"-txt"}, "x_h.txt"},
  };
  for (auto [options, files] : cases) {
    options.push_back("x_h.dat");
    EXPECT_EQ(outputs(options), files);
  }
  EXPECT_EQ(run({"-asc", "-t1.2", "x_h.dat"}).errors,
            "ERROR - Could not find specified timestep in .dat file.\n");
}

TEST_F(ResultcastDat, DoesNotMixAnglesOfBothSigns) {
  // 180 is the mean of 350 and 10. In the channel's triangle the nearest corner counts.
  folder.write("x_dir.dat", datFile({{1, {350, 350, 10, 350, 350, 10, 350, 10, -5}}}));
  ASSERT_EQ(run({"-asc", "-grid10", "-va", "-out", "angle", "x_dir.dat"}).status, 0);
  EXPECT_EQ(rowsOf(folder.path("angle.asc")), "-10 180 - -10");
}

TEST_F(ResultcastDat, WritesTablesOfElements) {
  folder.write("x_h.dat", datFile({{1.5F, {1, 2, 6, 4, 3, 5, 1, 2, 4}}}));
  ASSERT_EQ(run({"-txt", "x_h.dat"}).status, 0);
  EXPECT_EQ(folder.read("x_h.txt"),
            "1.50\n         1,      2.50\n         2,      4.00\n         3,      2.33\n");
}

TEST_F(ResultcastDat, TakesValuesOfCells) {
  folder.write("x_h.dat", datFile({{1, {5, 6, 7}, {1, 0, 1}}}, "", false, meshCells));
  ASSERT_EQ(run({"-mif", "-cc", "x_h.dat"}).status, 0);
  EXPECT_EQ(
      featuresOf(folder.path("x_h_t1.0000.mif")),
      (Lines{"1|5|POLYGON ((0 0,0 10,10 10,10 0,0 0))", "3|7|POLYGON ((30 0,30 10,40 0,30 0))"}));
  ASSERT_EQ(run({"-txt", "-cc", "x_h.dat"}).status, 0);
  EXPECT_EQ(folder.read("x_h.txt").substr(0, 26), "1.00\n         1,      5.00");
  EXPECT_EQ(run({"-asc", "-cc", "x_h.dat"}).errors,
            "ERROR - mif or shp option only for cell centred .dat files\n");
}

TEST_F(ResultcastDat, RefusesWhatItCannotConvert) {
  const std::string whole = datFile({{1, levels, {1, 1, 1}}, {2, levels}});
  folder.write("x_h.dat", whole.substr(0, whole.size() - 20));
  EXPECT_EQ(run({"-mif", "-t1", "x_h.dat"}).status, 0);
  EXPECT_EQ(run({"-mif", "x_h.dat"}).errors, "ERROR - x_h.dat ends within its data.\n");
  folder.write("x_h.dat", datFile({}));
  EXPECT_EQ(run({"-mif", "x_h.dat"}).errors, "ERROR - No output times in x_h.dat.\n");
  folder.write("x_h.dat", datFile({{1, {1, 2}}}, "", false, 2));
  EXPECT_EQ(run({"-mif", "x_h.dat"}).errors,
            "ERROR - Number of nodes in .dat file is different to .2dm file.\n");
  EXPECT_EQ(run({"-txt", "x.2dm"}).status, 1);
  EXPECT_EQ(run({"-mif", "missing.dat"}).status, 1);
  EXPECT_EQ(run({"x_h.dat"}).errors, "ERROR - No output format flag specified.\n");
  EXPECT_EQ(run({"-asc", "-mif", "x_h.dat"}).status, 1);
}

}  // namespace
}  // namespace vortan::test
