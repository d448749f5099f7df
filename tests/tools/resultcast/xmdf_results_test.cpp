// XMDF files: which datasets and times are converted, and under which names.
#include <gtest/gtest.h>

#include <algorithm>

#include "library/resultcast/xmdf_writer.h"
#include "support/grids.h"
#include "support/layers.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using resultcast::XFTWRAPPER;

class ResultcastXmdf : public testing::Test, protected Resultcast {
 protected:
  ResultcastXmdf() : file_(resultcast::xft_create_file(folder.path("x.xmdf"), true)) {
    const std::vector<std::uint8_t> wet{1, 0, 1};
    const std::vector<float> values{1, 2, 6, 4, 3, 5, 0, 2, 4};
    for (const char* path :
         {"run/Maximums/Water Level", "run/Temporal/Water Level", "run/Temporal/Mud",
          "run/Times/Time of Peak h", "run/Times/Duration Above 0.1"}) {
      const XFTWRAPPER group = xft_create_scalar_dataset(file_, path, {}, 1);
      const bool hasTimes = std::string(path).find("Temporal") != std::string::npos;
      for (const double time : hasTimes ? std::vector{0.0, 1.5} : std::vector{0.0}) {
        xft_write_scalar_timestep(group, time, values);
        xft_write_activity_timestep(group, wet);
      }
    }
    const XFTWRAPPER group =
        xft_create_vector_dataset(file_, "run/Temporal/Vector Velocity", {}, 1);
    std::vector<float> flow(2 * meshNodes);
    for (std::size_t i = 0; i < flow.size(); i += 2) flow[i] = -2;
    for (const double time : {0.0, 1.5}) xft_write_vector_timestep(group, time, 2, flow);
    file_.release();
  }
  XFTWRAPPER file_;
};

TEST_F(ResultcastXmdf, ConvertsTheDatasetsAskedFor) {
  const struct {
    std::vector<std::string> options;
    std::string grids;
  } cases[] = {
      {{"-typeh", "-max"}, "x_h_Max.asc"},
      {{"-typeH", "-t1.50005"}, "x_h_t1.5000.asc"},
      {{"-typeh", "-tAll"}, "x_h_Max.asc x_h_t0.0000.asc x_h_t1.5000.asc"},
      {{"-typeV", "-t0"}, "x_vvec_t0.0000.asc"},
      {{"-typeV", "-t0", "-vdir"}, "x_vvec_t0.0000_Vdir.asc"},
      {{"-typeh", "-tmax"}, "x_times_Time_of_Peak_h_Tim.asc"},
      {{"-typeAll", "-max"}, "x_h_Max.asc"},
      {{"-s3", "-t0"}, "x_h_t0.0000.asc"},
      {{"-v1", "-t0"}, "x_vvec_t0.0000.asc"},
      {{"-folderTimes"}, "x_times_Duration_Above_0.1_Tim.asc x_times_Time_of_Peak_h_Tim.asc"},
      {{"-pathmud", "-t0"}, "xTemporalMud_t0.0000.asc"},
      {{"-pathmud", "-sec", "-t5400"}, "xTemporalMud_t5400.0000.asc"},
  };
  for (auto [options, grids] : cases) {
    options.insert(options.end(), {"-asc", "-grid10", "-sgs", "x.xmdf"});
    EXPECT_EQ(outputs(options), grids) << options[0];
  }
  EXPECT_EQ(outputs({"-asc", "-grid10", "-out", "maps/a.asc", "-typeh", "-max", "x.xmdf"}),
            "maps/a.asc");
  EXPECT_EQ(outputs({"-asc", "-grid10", "-out", "maps/a.asc", "-typeh", "-tAll", "x.xmdf"}),
            "maps/a_h_g010_Max.asc maps/a_h_g010_t0.0000.asc maps/a_h_g010_t1.5000.asc");
}

TEST_F(ResultcastXmdf, ReadsValuesAndFlags) {
  ASSERT_EQ(run({"-asc", "-grid10", "-typeh", "-max", "-out", "h", "x.xmdf"}).status, 0);
  EXPECT_EQ(rowsOf(folder.path("h.asc")), "2.5 - - 3");
  // Without flags all cells count. Westwards is 180 degrees from east, and a bearing of 270.
  ASSERT_EQ(run({"-asc", "-grid10", "-typev", "-t0", "-out", "v", "x.xmdf"}).status, 0);
  EXPECT_EQ(rowsOf(folder.path("v.asc")), "2 2 - 2");
  ASSERT_EQ(
      run({"-asc", "-grid10", "-typev", "-t0", "-vdir", "-compass", "-out", "v", "x.xmdf"}).status,
      0);
  EXPECT_EQ(rowsOf(folder.path("v.asc")), "270 270 - 270");
}

TEST_F(ResultcastXmdf, WritesInundationBesideTheTable) {
  EXPECT_EQ(outputs({"-txt", "-typeh", "-max", "x.xmdf"}),
            "x_h.txt x_h.txt_R.dbf x_h.txt_R.shp x_h.txt_R.shx");
  ASSERT_EQ(run({"-txt", "-typeh", "-max", "x.xmdf"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("x_h.txt_R.shp"))[0],
            "1|2.5|2.5|POLYGON ((0 0,0 10,10 10,10 0,0 0))");
  EXPECT_EQ(fieldsOf(folder.path("x_h.txt_R.shp")),
            "Grid_Ref Integer,Max_WaterL Real,Time_Wet Real");
  // The file has no maximum of this type.
  ASSERT_EQ(run({"-txt", "-typev", "-t0", "x.xmdf"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("x_v.txt_R.shp"))[0],
            "1||2.5|POLYGON ((0 0,0 10,10 10,10 0,0 0))");
}

TEST_F(ResultcastXmdf, SaysWhatIsMissing) {
  const struct {
    std::vector<std::string> options;
    std::string error;
  } cases[] = {
      {{"-max"}, "ERROR - Expecting one of -type, -path, -s<id>, -v<id> or -folder argument.\n"},
      {{"-typeh"}, "ERROR - Expecting an output time flag (-t, -max or -min)\n"},
      {{"-typeh", "-t1"}, "ERROR - Closest time \"1.5\" is not within time search tolerance\n"},
      {{"-typeq", "-max"},
       "ERROR - No data processed - check that dataset and timestep exist in file.\n"},
      {{"-s9", "-max"}, "ERROR - Specifed scalar dataset does not exist.\n"},
  };
  for (auto [options, error] : cases) {
    options.insert(options.end(), {"-asc", "-grid10", "x.xmdf"});
    const ProgramResult result = run(options);
    EXPECT_EQ(result.status, 1);
    EXPECT_EQ(result.errors, error);
  }
  folder.write("bad.xmdf", "no HDF5");
  EXPECT_EQ(run({"-asc", "-2dm", "x.2dm", "-typeh", "-max", "bad.xmdf"}).status, 1);
}

}  // namespace
}  // namespace vortan::test
