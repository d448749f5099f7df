// Datasets of a mesh capped, compared and followed over time, for programs that link resultcast.
//
// The first dataset starts a maximum or a duration; those that follow must have its size and kind.
// Vectors count with their length. What doesn't fit ends the run.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "tools/resultcast/dat_file.h"
#include "tools/resultcast/mesh.h"
#include "tools/resultcast/results.h"

namespace vortan::resultcast {

struct MaximumDataset {
  MESH_RESULT_TYPE dataset;  // a cell that was active once is active
  std::vector<float> times;  // when each value occurred first; NaN: it hasn't counted yet
};
// With a mesh, only active elements and their nodes count.
void dataset_update_maximum(const MESH_RESULT_TYPE& current, MaximumDataset& maximum,
                            const MESH_2DM_TYPE* mesh = nullptr);
// Over all times of the file, or the maximum that it has itself behind them.
MESH_RESULT_TYPE dat_extract_maximums(DatFile& file);

void dataset_cap_values(MESH_RESULT_TYPE& dataset, float cap);
// Puts bearings in place of the x components: 0 is north, 90 east, -90 west.
void dataset_vector_direction(MESH_RESULT_TYPE& dataset);

struct DURATION_STATE_TYPE {
  float threshold = 0;
  std::vector<float> duration = {};       // of each value above the threshold
  std::vector<std::uint8_t> active = {};  // the cells that were so once
  MESH_RESULT_TYPE previous = {};
};
// Between two times values change evenly.
void dataset_duration_above(DURATION_STATE_TYPE& state, const MESH_RESULT_TYPE& dataset);

// a - b; a cell is active where it is in both.
MESH_RESULT_TYPE dataset_difference(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b);
// The same for runs that are wet in different places: 99 where only a is wet, -99 where only b is,
// 0 where neither is; a cell is active where it is in either.
struct RunLevels {
  std::span<const float> water, ground;  // at the nodes
};
MESH_RESULT_TYPE dataset_difference(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b,
                                    const RunLevels& ofA, const RunLevels& ofB);

// Warns when they don't.
bool dataset_times_match(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b);

struct DatasetSeries {
  std::size_t count = 0;  // 0: only `ended` tells
  std::size_t done = 0;
  bool ended = false;
};
bool dataset_series_ended(const DatasetSeries& a, const DatasetSeries& b);

}  // namespace vortan::resultcast
