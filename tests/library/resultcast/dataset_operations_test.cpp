/*
 * Tests the arithmetic on mesh results: running maxima, time above a threshold, capping,
 * directions and differences between two runs. Maxima and durations are built up by passing one
 * dataset after another to the same state, whose kind is settled by the first. Later datasets of
 * another kind or size end the run by throwing RunEnd. Active flags are checked beside the values,
 * because dry elements affect some results.
 */
#include "library/resultcast/dataset_operations.h"

#include <gtest/gtest.h>

#include <cmath>

#include "common/files/run.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using namespace resultcast;
using Values = std::vector<float>;
using Flags = std::vector<std::uint8_t>;

TEST(DatasetOperations, KeepTheFirstTimeOfAMaximum) {
  MaximumDataset maximum;
  // The -4 comes at time 2 and again at 3, and the 2 at times 1 and 3; a tie keeps the earlier
  // time.
  for (const auto& [time, values] : {std::pair(1.0F, Values{-5, 2}), {2, {-4, 1}}, {3, {-4, 2}}})
    dataset_update_maximum(scalars(time, values), maximum);
  EXPECT_EQ(maximum.dataset.values, (Values{-4, 2}));
  EXPECT_EQ(maximum.times, (Values{2, 1}));
  EXPECT_EQ(kindText(maximum.dataset.time), "Max");
  EXPECT_THROW(dataset_update_maximum(scalars(4, {1}), maximum), RunEnd);

  maximum = {};
  dataset_update_maximum(vectors(1, {3, 0}, {0, -1}), maximum);
  // Vectors compare by length: (-3, -1) at 3.16 beats (3, 0), while (1, 0) only equals (0, -1) and
  // doesn't replace it.
  dataset_update_maximum(vectors(2, {-3, 1}, {-1, 0}), maximum);
  EXPECT_EQ(maximum.dataset.values, (Values{-3, 0}));
  EXPECT_EQ(maximum.dataset.yValues, (Values{-1, -1}));

  // A node without a value has its first one as the maximum.
  const float nan = std::nanf("");
  maximum = {};
  // Comparisons with NaN are false, so a plain greater-than would never let -2.5 replace the first
  // value.
  for (const float value : {nan, -2.5F, nan})
    dataset_update_maximum(scalars(value, {value}), maximum);
  EXPECT_EQ(maximum.dataset.values, Values{-2.5F});

  // Values of dry elements don't count.
  MESH_2DM_TYPE mesh;
  mesh.elements = {{.kind = 3, .nodes = {0, 1, 2}}, {.kind = 3, .nodes = {1, 2, 3}}};
  maximum = {};
  dataset_update_maximum(scalars(1, {9, 9, 9, 9}, {0, 0}), maximum, &mesh);
  dataset_update_maximum(scalars(2, {1, 2, 3, 4}, {0, 1}), maximum, &mesh);
  // Node 0 belongs only to the element that stays dry. It keeps the 9 it started with, but its
  // time is NaN, whereas the other nodes take their first wet values although these are smaller
  // than 9.
  EXPECT_EQ(maximum.dataset.values, (Values{9, 2, 3, 4}));
  EXPECT_TRUE(std::isnan(maximum.times[0]));
  EXPECT_EQ(maximum.dataset.active, (Flags{0, 1}));
}

TEST(DatasetOperations, FindTheMaximaOfADatFile) {
  const TemporaryFolder folder;
  MESH_2DM_TYPE three;
  three.nodes.resize(3);
  three.elements.resize(meshCells);
  // Writes the steps to a file and reads them back, so the maxima come by way of the file format.
  const auto maximum = [&](const std::vector<DatStep>& steps, bool isVector = false) {
    folder.write("x.dat", datFile(steps, "", isVector, 3));
    DatFile file(folder.path("x.dat"), three);
    return dat_extract_maximums(file);
  };
  // The step at 99999.1 is left out, or its 9s would win.
  const std::vector<DatStep> steps{
      {0, {-5, 1, 2}, {1, 0, 0}}, {1, {-6, 3, 1}, {0, 0, 1}}, {99999.1F, {9, 9, 9}}};
  EXPECT_EQ(maximum(steps).values, (Values{-5, 3, 2}));
  EXPECT_EQ(maximum(steps).active, (std::vector<std::uint8_t>{1, 0, 1}));
  // A step at 99999 is taken as the maximum itself, even where the 5s before it are greater.
  EXPECT_EQ(maximum({{0, {5, 5, 5}}, {99999, {1, 2, 3}}}).values, (Values{1, 2, 3}));
  // Vectors are stored in pairs. Node 0 keeps (3, 4) with length 5 against 4, and node 1 takes (0,
  // -1) over a zero vector.
  const auto flow = maximum({{0, {3, 4, 0, 0, 1, 1}}, {1, {-4, 0, 0, -1, 1, 1}}}, true);
  EXPECT_EQ(flow.values, (Values{3, 0, 1}));
  EXPECT_EQ(flow.yValues, (Values{4, -1, 1}));
}

TEST(DatasetOperations, RefuseOtherKinds) {
  const MESH_RESULT_TYPE depth = scalars(1, {5}, {1}), flow = vectors(1, {3}, {4}, {1});
  MESH_RESULT_TYPE ofCells = depth;
  ofCells.isCellCentred = true;
  // Both orders are tried, since the first dataset decides what the state accepts.
  for (const auto& [first, second] :
       {std::pair(depth, flow), {flow, depth}, {depth, ofCells}, {ofCells, depth}}) {
    MaximumDataset maximum;
    dataset_update_maximum(first, maximum);
    EXPECT_THROW(dataset_update_maximum(second, maximum), RunEnd);
    DURATION_STATE_TYPE duration;
    dataset_duration_above(duration, first);
    EXPECT_THROW(dataset_duration_above(duration, second), RunEnd);
    EXPECT_THROW(dataset_difference(first, second), RunEnd);
  }
  EXPECT_TRUE(dataset_difference(ofCells, ofCells).isCellCentred);

  // The element's own value counts, whatever nodes it has.
  MESH_2DM_TYPE mesh;
  // These nodes don't exist in a dataset of one value, so looking them up would read past its end.
  mesh.elements = {{.kind = 3, .nodes = {7, 8, 9}}};
  MaximumDataset maximum;
  for (const float value : {1.0F, 2.0F}) {
    ofCells.values = {value};
    dataset_update_maximum(ofCells, maximum, &mesh);
  }
  EXPECT_EQ(maximum.dataset.values, Values{2});
}

TEST(DatasetOperations, CapAndTurnVectors) {
  MESH_RESULT_TYPE flow = vectors(0, {3, 0.6F, 0}, {4, 0.8F, 0});
  // (3, 4) has length 5, so both parts are multiplied by 2 / 5. The zero vector stays zero instead
  // of being divided by its length.
  dataset_cap_values(flow, 2);
  EXPECT_EQ(flow.values, (Values{1.2F, 0.6F, 0}));
  EXPECT_EQ(flow.yValues, (Values{1.6F, 0.8F, 0}));
  // A cap of 0 is a real limit and doesn't mean that there is none.
  dataset_cap_values(flow, 0);
  EXPECT_EQ(flow.values, (Values{0, 0, 0}));
  MESH_RESULT_TYPE depth = scalars(0, {5, 1});
  dataset_cap_values(depth, 2);
  EXPECT_EQ(depth.values, (Values{2, 1}));

  flow = vectors(0, {1, 0, -1}, {0, -1, 0});
  dataset_vector_direction(flow);
  // Degrees clockwise from the y axis: (1, 0) gives 90 and (-1, 0) gives -90.
  EXPECT_EQ(flow.values, (Values{90, 180, -90}));
  EXPECT_THROW(dataset_vector_direction(depth), RunEnd);
}

TEST(DatasetOperations, AddTheTimeAboveAThreshold) {
  DURATION_STATE_TYPE state{.threshold = 0.1F};
  dataset_duration_above(state, scalars(5, {0, 0.2F, 0.3F, 0.05F}, {1, 0}));
  dataset_duration_above(state, scalars(6, {0.2F, 0.3F, 0, 0.05F}, {0, 0}));
  // Values change linearly between steps. From 0 to 0.2 the threshold of 0.1 is crossed halfway;
  // from 0.3 to 0 it is crossed after (0.3 - 0.1) / 0.3 = 2 / 3 of the hour.
  const Values expected{0.5F, 1, 2.0F / 3, 0};
  for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_FLOAT_EQ(state.duration[i], expected[i]);
  EXPECT_EQ(state.active, (Flags{1, 0}));

  state = {.threshold = 0.1F};
  // Each step comes one unit after the previous one. Only the interval with values at both ends
  // counts.
  for (const float value : {std::nanf(""), 1.0F, 1.0F, std::nanf("")})
    dataset_duration_above(state,
                           scalars(static_cast<float>(state.previous.time.value) + 1, {value}));
  EXPECT_EQ(state.duration, Values{1});
}

TEST(DatasetOperations, TellWhichRunIsWet) {
  const MESH_RESULT_TYPE a = scalars(1, {10.0005F, 11, 12, 9}, {1, 0}),
                         b = scalars(1, {10.5F, 10, 11.5F, 9}, {1, 1});
  const Values ground(4, 10);
  const MESH_RESULT_TYPE codes = dataset_difference(a, b, {a.values, ground}, {b.values, ground});
  // -99 marks a place wet only in the second run and 99 only in the first. A depth of 0.0005 still
  // counts as dry. Where both are wet the levels differ by 12 - 11.5, and where both are dry the
  // result is 0.
  EXPECT_EQ(codes.values, (Values{-99, 99, 0.5F, 0}));
  EXPECT_EQ(codes.active, (Flags{1, 1}));
  // Without the ground the levels are simply subtracted.
  EXPECT_EQ(dataset_difference(a, b).values, (Values{10.0005F - 10.5F, 1, 0.5F, 0}));
  EXPECT_EQ(dataset_difference(a, b).active, (Flags{1, 0}));

  const MESH_RESULT_TYPE flow = vectors(1, {3}, {4});
  // The difference of the lengths, 5 - 1, not the length of the difference.
  EXPECT_EQ(dataset_difference(flow, vectors(1, {0}, {-1})).values, Values{4});
  EXPECT_EQ(flow.values, Values{3});
  EXPECT_THROW(dataset_difference(flow, scalars(1, {1})), RunEnd);
}

TEST(DatasetOperations, CompareTheTimesOfTwoSeries) {
  EXPECT_TRUE(dataset_times_match(scalars(1.00004F, {}), scalars(1, {})));
  EXPECT_FALSE(dataset_times_match(scalars(1.0001F, {}), scalars(1, {})));
  // With a count of outputs given, one of 3 is still to come, so the ended flag doesn't matter.
  EXPECT_FALSE(dataset_series_ended({.count = 3, .done = 2, .ended = true}, {}));
  EXPECT_TRUE(dataset_series_ended({.count = 3, .done = 3}, {}));
  // Without a count the flag decides, and one ended series is enough for the pair.
  EXPECT_TRUE(dataset_series_ended({}, {.ended = true}));
}

}  // namespace
}  // namespace vortan::test
