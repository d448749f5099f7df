#include "library/resultcast/xmdf_sparse.h"

#include <gtest/gtest.h>
#include <hdf5.h>

#include <cmath>

#include "tools/resultcast/support.h"

namespace vortan::resultcast {
namespace {

using Doubles = std::vector<double>;
using Numbers = std::vector<std::int64_t>;

class XmdfSparse : public testing::Test {
 protected:
  XmdfSparse() : file(xft_create_file(folder.path("run.xmdf"), true)) {
    const std::vector<float> depths{1, 2, 3, 4, 5, 6};
    const XFTWRAPPER depth = xft_create_scalar_dataset(file, "run/Depth", {}, 1);
    for (const double time : {0.0, 0.5}) xft_write_scalar_timestep(depth, time, depths);
    const XFTWRAPPER flow = xft_create_vector_dataset(file, "run/Flow", {}, 1);
    xft_write_vector_timestep(flow, 0, 1, depths);
    xft_write_dataset<double>(file, "ground", {6}, Doubles{9, 8, 7, 6, 5, 4});
  }

  // Stores runs from these places on and returns the number of the timestep.
  std::int64_t append(Hdf5Id group, double time, const Numbers& starts, const Numbers& counts,
                      const Doubles& values) const {
    const std::int64_t firstValue = xft_append_sparse_values(group, values);
    const std::int64_t firstChunk = xft_append_sparse_chunks(group, starts, counts);
    return xft_append_sparse_timestep(
        group, {time, firstChunk, std::ssize(starts), firstValue, values.front(), values.back()});
  }

  // All values of a timestep.
  Doubles expanded(Hdf5Id group, std::int64_t number) const {
    const XFT_SPARSE_INFO info = xft_read_sparse_info(group);
    Doubles all(static_cast<std::size_t>(info.num_values), info.default_value);
    if (info.default_kind != SparseDefault::constant)
      xft_read_sparse_default_values(file, info, number, 0, all);
    const SparseTimestep step = xft_read_sparse_timestep(group, number);
    Numbers starts(static_cast<std::size_t>(step.chunkCount)), counts = starts;
    xft_read_sparse_chunks(group, step.firstChunk, starts, counts);
    std::int64_t next = step.firstValue;
    for (std::size_t i = 0; i < starts.size(); next += counts[i++])
      xft_read_sparse_values(group, next,
                             std::span(all).subspan(static_cast<std::size_t>(starts[i] - 1),
                                                    static_cast<std::size_t>(counts[i])));
    return all;
  }

  const test::TemporaryFolder folder;
  XFTWRAPPER file;
};

TEST_F(XmdfSparse, FillsUpEachTimestepWithItsDefaults) {
  const std::vector<std::pair<XFT_SPARSE_INFO, Doubles>> cases{
      {{.num_values = 6, .data_type = SparseValues::float32, .default_value = 0.1},
       {0.10000000149011612, 0.5, 0.10000000149011612, 20, 30, 0.10000000149011612}},
      {{.num_values = 6, .default_kind = SparseDefault::dataset, .default_path = "/ground"},
       {9, 0.5, 7, 20, 30, 4}},
      {{.num_values = 6, .default_kind = SparseDefault::timesteps, .default_path = "/run/Depth"},
       {1, 0.5, 3, 20, 30, 6}},
  };
  for (const auto& [info, second] : cases) {
    XFTWRAPPER group = xft_create_sparse_dataset(file, "run/Sparse", info, {}, 3);
    EXPECT_EQ(append(group, 0, {1}, {6}, {1, 2, 3, 4, 5, 6}), 1);
    EXPECT_EQ(append(group, 0.5, {2, 4}, {1, 2}, {0.5, 20, 30}), 2);
    group = xft_open_sparse_dataset(file, "run/Sparse");
    EXPECT_EQ(expanded(group, 1), (Doubles{1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(expanded(group, 2), second);
    EXPECT_NE(test::messageOf([&] { expanded(group, 3); }), "");
    Doubles maxima(2);
    xft_read_sparse_series(group, "Maxs", 1, maxima);
    EXPECT_EQ(maxima, (Doubles{6, 30}));
  }
}

TEST_F(XmdfSparse, GoesOnBehindTheLastWholeTimestep) {
  const XFTWRAPPER group = xft_create_sparse_dataset(file, "Sparse", {.num_values = 3}, {}, 0);
  append(group, 0, {1}, {1}, {7});
  // What calls leave behind that failed half-way.
  const Numbers lost{3, 3};
  for (const char* name : {"ChunkStart", "FirstChunk", "NumChunks"}) {
    const XFTWRAPPER dataset = xft_open_dataset(group, name);
    xft_extend_dataset(dataset, {3});
    xft_write_portion(dataset, {{1}, {2}}, lost.data());
  }
  append(group, 1, {2}, {1}, {8});
  EXPECT_EQ(expanded(group, 1), (Doubles{7, 0, 0}));
  EXPECT_EQ(expanded(group, 2), (Doubles{0, 8, 0}));
  EXPECT_EQ(xft_append_sparse_values(group, {}), 3);
}

TEST_F(XmdfSparse, RefusesSeriesThatAreMissingOrHaveTwoDimensions) {
  const XFTWRAPPER group = xft_create_sparse_dataset(file, "Sparse", {.num_values = 3}, {}, 0);
  append(group, 0, {1}, {1}, {7});
  H5Ldelete(group, "Times", H5P_DEFAULT);
  EXPECT_NE(test::messageOf([&] { xft_read_sparse_info(group); }), "");
  xft_write_dataset<double>(group, "Times", {1, 2}, Doubles{0, 1});
  EXPECT_EQ(test::messageOf([&] { xft_read_sparse_info(group); }),
            "Error trying to read a non 1D dataset as a 1D dataset");
}

TEST_F(XmdfSparse, RefusesWhatItCannotStore) {
  using enum SparseDefault;
  constexpr SparseValues whole = SparseValues::int32;
  const std::int64_t most = 2147483647;
  const std::vector<std::pair<XFT_SPARSE_INFO, std::string>> cases{
      {{.num_values = 0}, "Sparse dataset number of values out of range"},
      {{.num_values = most + 1}, "Sparse dataset number of values out of range"},
      {{.num_values = most, .data_type = whole, .default_value = 2.5},
       "Sparse dataset integer default must be a whole number"},
      {{.num_values = 1, .data_type = whole, .default_value = std::nan("")},
       "Sparse dataset integer default must be a whole number"},
      {{.num_values = 1, .data_type = whole, .default_value = 3e9},
       "Sparse dataset integer default is out of range"},
      {{.num_values = 6, .default_kind = dataset, .default_path = "ground"},
       "Sparse dataset default path must be an absolute path: ground"},
      {{.num_values = 6, .default_kind = dataset, .default_path = "/run/Depth"},
       "Sparse dataset static default is not a dataset (a sparse dataset cannot be a default): "
       "/run/Depth"},
      {{.num_values = 5, .default_kind = timesteps, .default_path = "/run/Depth"},
       "Sparse dataset timestep default has a different number of values: /run/Depth"},
      {{.num_values = 6, .default_kind = timesteps, .default_path = "/run/Flow"},
       "Sparse dataset timestep default must be a scalar dataset (a sparse dataset cannot be a "
       "default): /run/Flow"},
      {{.num_values = 6, .default_kind = timesteps, .default_path = "//run/./Depth"},
       "Sparse dataset default lies in the group that is to be replaced: //run/./Depth"},
  };
  for (const auto& [info, message] : cases)
    EXPECT_EQ(test::messageOf([&] { xft_create_sparse_dataset(file, "run", info, {}, 1); }),
              message);
  EXPECT_TRUE(xft_link_exists(file, "run/Depth"));

  const XFTWRAPPER group =
      xft_create_sparse_dataset(file, "Whole", {.num_values = 6, .data_type = whole}, {}, 1);
  EXPECT_EQ(test::messageOf([&] {
              xft_append_sparse_values(group, Doubles{1, 2.5});
            }),
            "Sparse dataset integer value must be a whole number");
  const XFT_SPARSE_INFO byTime{.default_kind = timesteps, .default_path = "/run/Depth"};
  EXPECT_EQ(test::messageOf([&] { xft_check_sparse_default_timestep(file, byTime, 2, 0.5); }), "");
  EXPECT_EQ(test::messageOf([&] { xft_check_sparse_default_timestep(file, byTime, 2, 0.6); }),
            "Sparse dataset default timestep time does not match the timestep being written");
  EXPECT_EQ(test::messageOf([&] { xft_check_sparse_default_timestep(file, byTime, 3, 1); }),
            "Sparse dataset default has no timestep matching the timestep being written");
}

}  // namespace
}  // namespace vortan::resultcast
