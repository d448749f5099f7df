/*
 * Works on mesh datasets value by value, taking vectors by length(i). For a maximum or a duration
 * the caller keeps the state and hands in one dataset after another; an empty state is set up from
 * the first. They must come in the order of time, since a duration needs the dataset before and a
 * maximum keeps the earliest time of equal values. Both differences share differenceOf, which
 * leaves the active flags to its callers.
 */
#include "library/resultcast/dataset_operations.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/files/run.h"
#include "common/geometry/angles.h"
#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan::resultcast {
namespace {

using Flags = std::vector<std::uint8_t>;

// Later loops use an index of one dataset in the other without a check of their own, so this has
// to come before them.
void checkFit(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b) {
  if (a.values.size() != b.values.size() || a.active.size() != b.active.size())
    failRun("ERROR - Datasets of different sizes don't belong to the same mesh.");
  if (a.isVector != b.isVector || a.isCellCentred != b.isCellCentred)
    failRun("ERROR - Vectors don't go with scalars, nor values of cells with those of nodes.");
}

Flags activeInEither(const Flags& a, const Flags& b) {
  Flags either(a.size());
  std::ranges::transform(a, b, either.begin(),
                         [](std::uint8_t x, std::uint8_t y) { return std::max(x, y); });
  return either;
}

// How much of a step of length 1 lies above the threshold. NaN is no value.
float shareAbove(float threshold, float before, float after) {
  if (std::isnan(before) || std::isnan(after)) return 0;
  if (before >= threshold && after >= threshold) return 1;
  // One end is below the threshold and the other isn't, so the divisor can't be 0: from 1 to 5
  // with threshold 2, (5 - 2) / (5 - 1) = 0.75 of the step counts.
  if (after >= threshold) return (after - threshold) / (after - before);
  if (before >= threshold) return (before - threshold) / (before - after);
  return 0;
}

// Calls difference(i, a, b) for each value.
template <typename Difference>
MESH_RESULT_TYPE differenceOf(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b,
                              Difference difference) {
  printLine("\nProcessing difference results.");
  if (std::abs(codeOf(a.time) - codeOf(b.time)) > 0.001)
    printLine("\nWarning - Timesteps do not match.");
  if (a.isVector && !b.isVector) failRun("ERROR - Second data for -dif option is not a vector.");
  checkFit(a, b);
  MESH_RESULT_TYPE result;
  result.time = a.time;
  result.isCellCentred = a.isCellCentred;
  for (std::size_t i = 0; i < a.values.size(); ++i)
    result.values.push_back(difference(i, a.length(i), b.length(i)));
  return result;
}

}  // namespace

void dataset_update_maximum(const MESH_RESULT_TYPE& current, MaximumDataset& maximum,
                            const MESH_2DM_TYPE* mesh) {
  MESH_RESULT_TYPE& greatest = maximum.dataset;
  // Empty times mark the first call. The copy gives sizes and kind, but its values are only
  // placeholders until update replaces their NaN time.
  if (maximum.times.empty()) {
    greatest = current;
    greatest.time = {ResultTime::Kind::maximum};
    maximum.times.assign(current.values.size(), std::numeric_limits<float>::quiet_NaN());
  }
  checkFit(current, greatest);
  greatest.active = activeInEither(greatest.active, current.active);
  const auto update = [&](std::size_t i) {
    // A value that hasn't counted yet takes whatever comes unless it is NaN, even less than its
    // placeholder. Later only a greater one replaces it: lengths 2, 5 and 5 at 1, 2 and 3 h leave
    // 5 with time 2. The negated comparison turns NaN away too.
    const bool isFirst = std::isnan(maximum.times[i]);
    if (isFirst ? std::isnan(current.length(i)) : !(current.length(i) > greatest.length(i))) return;
    greatest.values[i] = current.values[i];
    if (current.isVector) greatest.yValues[i] = current.yValues[i];
    maximum.times[i] = static_cast<float>(current.time.value);
  };
  if (!mesh) {
    for (std::size_t i = 0; i < current.values.size(); ++i) update(i);
    return;
  }
  // A node shared by several active elements is updated more than once, which changes nothing as
  // it isn't greater than itself.
  for (std::size_t i = 0; i < current.active.size(); ++i) {
    if (current.active[i] == 0) continue;
    if (current.isCellCentred)
      update(i);
    else
      for (const std::int32_t node : mesh->elements[i].allNodes())
        update(static_cast<std::size_t>(node));
  }
}

MESH_RESULT_TYPE dat_extract_maximums(DatFile& file) {
  MESH_RESULT_TYPE next;
  MaximumDataset maximum;
  for (const DatFile::Step& step : file.steps()) {
    // Steps from the first peak on stay unread. When the last one read is a maximum, it is
    // returned as it was read and what was gathered here is dropped.
    if (step.time.kind == ResultTime::Kind::peak) break;
    file.dat_read_timestep(step, next);
    dataset_update_maximum(next, maximum);
  }
  return next.time.kind == ResultTime::Kind::maximum ? next : maximum.dataset;
}

void dataset_cap_values(MESH_RESULT_TYPE& dataset, float cap) {
  for (std::size_t i = 0; i < dataset.values.size(); ++i) {
    const float size = dataset.length(i);
    if (!(size > cap)) continue;
    // Both components shrink by the same factor, which keeps the direction: (3, 4) has length 5,
    // and a cap of 2 makes it (1.2, 1.6).
    if (dataset.isVector) {
      dataset.values[i] *= cap / size;
      dataset.yValues[i] *= cap / size;
    } else {
      dataset.values[i] = cap;
    }
  }
}

void dataset_vector_direction(MESH_RESULT_TYPE& dataset) {
  if (!dataset.isVector) failRun("ERROR - Must be vector dataset to process velocity angle.");
  // yValues and isVector stay as they were, so whatever needs the length of the vectors must come
  // before this.
  std::ranges::transform(dataset.values, dataset.yValues, dataset.values.begin(),
                         [](float x, float y) {
                           return atan2Degrees(static_cast<double>(x), static_cast<double>(y));
                         });
}

void dataset_duration_above(DURATION_STATE_TYPE& state, const MESH_RESULT_TYPE& dataset) {
  if (state.duration.empty()) {
    // Set against itself, the first dataset gives an increment of 0, so it adds no duration and
    // needs no path of its own.
    state.previous = dataset;
    state.active = dataset.active;
    state.duration.resize(dataset.values.size());
  }
  checkFit(dataset, state.previous);
  const auto increment = static_cast<float>(dataset.time.value - state.previous.time.value);
  double sum = 0;
  for (std::size_t i = 0; i < state.duration.size(); ++i) {
    const float above =
        shareAbove(state.threshold, state.previous.length(i), dataset.length(i)) * increment;
    state.duration[i] += above;
    sum += static_cast<double>(above);
  }
  std::string line = "...Duration Increment =";
  appendFixed(line, static_cast<double>(increment), 5, 2);
  line += "   Average duration of all nodes =";
  appendFixed(line, sum / std::max(1.0, static_cast<double>(state.duration.size())), 5, 2);
  printLine(line, "h");
  state.active = activeInEither(state.active, dataset.active);
  state.previous = dataset;
}

MESH_RESULT_TYPE dataset_difference(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b) {
  MESH_RESULT_TYPE result =
      differenceOf(a, b, [](std::size_t, float ofA, float ofB) { return ofA - ofB; });
  for (std::size_t i = 0; i < a.active.size(); ++i)
    result.active.push_back(a.active[i] != 0 && b.active[i] != 0);
  return result;
}

MESH_RESULT_TYPE dataset_difference(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b,
                                    const RunLevels& ofA, const RunLevels& ofB) {
  const auto isWet = [](const RunLevels& run, std::size_t i) {
    return run.water[i] > run.ground[i] + 0.001F;
  };
  // The lambda below reads all four by the index of a value without a check.
  for (const std::span<const float> levels : {ofA.water, ofA.ground, ofB.water, ofB.ground})
    if (levels.size() != a.values.size()) failRun("ERROR - Each value needs its levels.");
  MESH_RESULT_TYPE result = differenceOf(a, b, [&](std::size_t i, float valueA, float valueB) {
    if (isWet(ofA, i)) return isWet(ofB, i) ? valueA - valueB : 99.0F;
    return isWet(ofB, i) ? -99.0F : 0.0F;
  });
  result.active = activeInEither(a.active, b.active);
  return result;
}

bool dataset_times_match(const MESH_RESULT_TYPE& a, const MESH_RESULT_TYPE& b) {
  if (std::abs(codeOf(a.time) - codeOf(b.time)) <= 5e-5) return true;
  std::string line = "WARNING - Inconsistent times were found:";
  for (const ResultTime& time : {a.time, b.time}) appendFixed(line, codeOf(time), 10, 3);
  printLine(line);
  return false;
}

bool dataset_series_ended(const DatasetSeries& a, const DatasetSeries& b) {
  const auto isOver = [](const DatasetSeries& series) {
    // A known count decides alone and `ended` is ignored: with 8 and 10 steps the pair is over
    // once the first has done 8.
    return series.count > 0 ? series.done >= series.count : series.ended;
  };
  return isOver(a) || isOver(b);
}

}  // namespace vortan::resultcast
