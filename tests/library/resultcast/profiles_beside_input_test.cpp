#include "library/resultcast/profiles_beside_input.h"

#include <gtest/gtest.h>

#include "support/layers.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using namespace resultcast;
using Lines = std::vector<std::string>;

TEST(ProfilesBesideInput, NameOutputsAfterTheirLayers) {
  const Resultcast cast;
  const TemporaryFolder& folder = cast.folder;
  writeMapInfoLayer(folder, "gauges", {"Level Float", "Name Char(20)"},
                    {{"Point 5 5", "2.25,\"a\""}});
  writeMapInfoLayer(folder, "lines", {"Name Char(20)"}, {{"Line 0 0 31 5", "\"reach\""}});
  CAST_OPTIONS options;
  options.calibrationPoints = options.longProfiles = true;
  options.calibrationFile = folder.path("gauges.mif");
  options.longProfileFile = folder.path("lines.mif");
  options.lpMarkerSpacing = 10.5F;
  const MESH_2DM_TYPE mesh = mesh_2dm_read(folder.path("x.2dm"), {});
  MESH_RESULT_TYPE result = scalars(1, {1234.5F, 3, 4, 2, 3, 4, 5, 5, 5}, {1, 1, 1});
  result.name = "runs/100yr";

  calibration_and_long_profiles_mif({options, mesh}, result, "_h");
  EXPECT_EQ(fieldsOf(folder.path("gauges_h_cp.mif")),
            "Level Real,Name String(20),_100yr_h Real,Diff__100yr_h Real");
  EXPECT_EQ(featuresOf(folder.path("gauges_h_cp.mif")),
            Lines{"2.25|a|310.625|308.375|POINT (5 5)"});
  EXPECT_EQ(featuresOf(folder.path("lines_h_lp11.mif")).size(), 3u);
  EXPECT_EQ(featuresOf(folder.path("lines_h_lp.mif")),
            (Lines{"0|POINT (0 0)", "31.401|POINT (31 5)"}));
  const std::string table = folder.read("lines_reach_h.csv");
  EXPECT_NE(table.find("\n         0.0,0,,,,,,1234.5,,1234.5,,"), std::string::npos) << table;

  // In a pipe that runs full, the greatest level, too, is that of its top.
  options.freeSurfaceOnly = true;
  calibration_and_long_profiles_mif({options, mesh}, result, "_fso");
  EXPECT_NE(folder.read("lines_reach_fso.csv").find(",2,,2,2,,"), std::string::npos)
      << folder.read("lines_reach_fso.csv");

  // In degrees.
  writeMapInfoLayer(folder, "lines", {"Name Char(20)"}, {{"Line 1 1 1.0004 1", "\"reach\""}});
  calibration_and_long_profiles_mif({options, mesh}, result, "_deg");
  EXPECT_EQ(featuresOf(folder.path("lines_deg_lp.mif"))[1], "0.0004|POINT (1.0004 1.0)");
}

}  // namespace
}  // namespace vortan::test
