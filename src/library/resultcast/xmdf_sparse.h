// Sparse dataset groups of XMDF files.
//
// A timestep has N values, of which it stores some runs. The others have their default: a constant,
// the value at the same place of a dataset, or that of a scalar dataset group at the same time.
//
//   Times, Mins, Maxs                    of each timestep
//   FirstChunk, NumChunks, FirstValue    its first run, their number, its first value
//   ChunkStart, ChunkCount               of each run: its first place among the N, its length
//   Values                               of all runs
//
// Timesteps, runs, values and places count from 1, in the file as well as here. To write a timestep
// append its values and its runs, then the timestep with the numbers that these calls returned: it
// counts from then on.
//
// Failures are thrown as Hdf5Error.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "library/resultcast/xmdf_writer.h"

namespace vortan::resultcast {

// As the file numbers them, from 0.
enum class SparseValues { float32, float64, int32 };
enum class SparseDefault { constant, dataset, timesteps };

struct XFT_SPARSE_INFO {
  std::int64_t num_values = 0;  // N
  SparseValues data_type = SparseValues::float64;
  SparseDefault default_kind = SparseDefault::constant;
  double default_value = 0;
  std::string default_path{};  // of the dataset or the group, from the root
  // What the group holds so far.
  std::int64_t num_times = 0, num_chunks = 0, num_stored_values = 0;
};

// A new group as described, which replaces what has its name. Compression is a level from 0 to 9.
XFTWRAPPER xft_create_sparse_dataset(Hdf5Id location, std::string_view path,
                                     const XFT_SPARSE_INFO& info, const XmdfUnits& units,
                                     int compression);
XFTWRAPPER xft_open_sparse_dataset(Hdf5Id location, std::string_view path);
XFT_SPARSE_INFO xft_read_sparse_info(Hdf5Id group);

struct SparseTimestep {
  double time = 0;
  std::int64_t firstChunk = 1, chunkCount = 0, firstValue = 1;
  double minimum = 0, maximum = 0;
};

// Each returns the number of the first one that it has appended.
std::int64_t xft_append_sparse_values(Hdf5Id group, std::span<const double> values);
std::int64_t xft_append_sparse_chunks(Hdf5Id group, std::span<const std::int64_t> starts,
                                      std::span<const std::int64_t> counts);
std::int64_t xft_append_sparse_timestep(Hdf5Id group, const SparseTimestep& timestep);

// As many as there is room for.
void xft_read_sparse_values(Hdf5Id group, std::int64_t first, std::span<double> values);
void xft_read_sparse_chunks(Hdf5Id group, std::int64_t first, std::span<std::int64_t> starts,
                            std::span<std::int64_t> counts);
SparseTimestep xft_read_sparse_timestep(Hdf5Id group, std::int64_t timestep);
// Of any dataset of one dimension: "Times", "Mins".
void xft_read_sparse_series(Hdf5Id location, std::string_view name, std::int64_t first,
                            std::span<double> values);

// Throws unless defaults that go by the timestep have this one, at exactly this time.
void xft_check_sparse_default_timestep(Hdf5Id location, const XFT_SPARSE_INFO& info,
                                       std::int64_t timestep, double time);
// The defaults behind the first `offset` places. A constant isn't read: it stands in the info.
void xft_read_sparse_default_values(Hdf5Id location, const XFT_SPARSE_INFO& info,
                                    std::int64_t timestep, std::int64_t offset,
                                    std::span<double> values);

}  // namespace vortan::resultcast
