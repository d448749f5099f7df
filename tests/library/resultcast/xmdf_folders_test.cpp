#include "library/resultcast/xmdf_folders.h"

#include <gtest/gtest.h>

#include "library/resultcast/xmdf_writer.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using namespace resultcast;
using Values = std::vector<float>;

class XmdfFolderSearch : public testing::Test {
 protected:
  XmdfFolderSearch() {
    const XFTWRAPPER out = xft_create_file(name, true);
    const auto write = [&](const char* path, const std::vector<Values>& steps) {
      const XFTWRAPPER group = xft_create_scalar_dataset(out, path, {}, 0);
      for (std::size_t i = 0; i < steps.size(); ++i) {
        xft_write_scalar_timestep(group, static_cast<double>(i), steps[i]);
        xft_write_activity_timestep(group, std::vector<std::uint8_t>{i == 1});
      }
    };
    write("run/Maximums/Water Level", {{9, 9}});
    write("run/Temporal/Water Level", {{-3, 1}, {-4, 2}});
    write("run/Times/Time of Peak", {{1, 1}, {2, 2}});
    write("run/Extra/Peak", {{1, 1}});
    const XFTWRAPPER flow = xft_create_vector_dataset(out, "run/Temporal/Velocity", {}, 0);
    xft_write_vector_timestep(flow, 0, 2, Values{3, 4, 0, -1});
    xft_write_vector_timestep(flow, 1, 2, Values{-4, 0, 0, -2});
  }
  static CAST_OPTIONS at(float time) {
    CAST_OPTIONS options;
    options.outputTime = time;
    return options;
  }

  const TemporaryFolder folder;
  const std::string name = folder.path("run.xmdf");
};

TEST_F(XmdfFolderSearch, FindsDatasetsAndTheirValues) {
  const XMDF_FILE_TYPE file(name);
  const XmdfFolders levels = xmdf_find_type_datasets(file, "water level").scalars;
  EXPECT_EQ(xmdf_get_data(file, {levels.maximums}).values, (Values{9, 9}));
  EXPECT_EQ(xmdf_get_data(file, xmdf_find_time(file, levels, at(1))).values, (Values{-4, 2}));
  const MESH_RESULT_TYPE greatest = xmdf_get_temporal_maximum(file, *levels.temporal);
  EXPECT_EQ(greatest.values, (Values{-3, 2}));
  EXPECT_EQ(greatest.active, std::vector<std::uint8_t>{1});

  const XmdfFolders flow = xmdf_find_type_datasets(file, "Velocity").vectors;
  EXPECT_EQ(xmdf_get_temporal_maximum(file, *flow.temporal).values, (Values{3, 0}));
  EXPECT_EQ(xmdf_get_temporal_maximum(file, *flow.temporal).yValues, (Values{4, -2}));

  const XmdfFolders found = xmdf_find_water_level(file);
  EXPECT_EQ(xmdf_get_difference_data(file, found, at(99999)).values, (Values{9, 9}));
  EXPECT_EQ(xmdf_get_difference_data(file, found, at(0)).values, (Values{-3, 1}));
}

TEST_F(XmdfFolderSearch, EndsTheRunWhereAFolderDoesntFit) {
  const XMDF_FILE_TYPE file(name);
  EXPECT_THROW(xmdf_find_type_datasets(file, "Depth"), RunEnd);
  EXPECT_THROW(xmdf_find_type_datasets(file, "Peak"), RunEnd);
  const XmdfFolders peak = xmdf_find_type_datasets(file, "Extra", true).scalars;
  EXPECT_EQ(xmdf_get_data(file, {peak.temporal}).values, (Values{1, 1}));
  const XmdfFolders times = xmdf_find_type_datasets(file, "Time of").scalars;
  EXPECT_THROW(xmdf_get_data(file, {times.times}), RunEnd);
  const XmdfFolders levels = xmdf_find_water_level(file);
  for (const float time : {-99999.0F, 99999.1F, 0.5F})
    EXPECT_THROW(xmdf_get_difference_data(file, levels, at(time)), RunEnd);
}

TEST_F(XmdfFolderSearch, ListsDatasetsAndOutputs) {
  xmdf_write_info_file(XMDF_FILE_TYPE(name));
  const std::string info = folder.read("run.xmdf_xmdf_info.txt");
  EXPECT_TRUE(info.starts_with(name +
                               "\n\nVector Datasets\nNumber Datasets:   1\n\nrun/Temporal/Velocity"
                               "\nNum Times  2\n          0.000\n          1.000\n"
                               "\nScalar Datasets\nNumber Datasets:   4\n"))
      << info;
  std::vector<std::string> outputs;
  EXPECT_EQ(xmdf_number_output_file(outputs, "a.mif"), 1u);
  EXPECT_EQ(xmdf_number_output_file(outputs, "b.mif"), 2u);
  EXPECT_EQ(xmdf_number_output_file(outputs, "A.mif"), 1u);
}

}  // namespace
}  // namespace vortan::test
