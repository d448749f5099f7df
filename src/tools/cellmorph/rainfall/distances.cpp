// Rain by inverse distances: near rainfall points count more than far ones.
#include <algorithm>
#include <cmath>

#include "common/geometry/measures.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/rainfall/rainfall.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

using Share = RainfallShares::Share;

// The default of -99 and a given 0 both mean that points count at any distance.
bool hasLimit(const RF_SETTINGS_TYPE& rain) { return rain.idw_max_distance > 0; }

// Each cell has as many shares as points may count.
std::size_t settlePointCount(const RF_SETTINGS_TYPE& rain) {
  // The result becomes perCell. Of 12 points, a maximum of 5 gives 5 shares, while 20 or none
  // gives 12. Without points it is 0; no weights are then worked out, and the run ends for lack of
  // gauges.
  const std::int64_t points = std::ssize(rain.points);
  const std::int64_t most = rain.idw_max_points;
  if (most >= 1 && most < points) {
    printLine("Maximum points in IDW interpolation: ", strFromInt(most));
    return static_cast<std::size_t>(most);
  }
  if (most < 1)
    printLine("Maximum number of points in IDW interpolation not specified, using all ",
              strFromInt(points), " points");
  else
    printLine("Using all ", strFromInt(points), " points in IDW interpolation.");
  return rain.points.size();
}

// The order of the members is the order of comparison: distance first, then number. Points equally
// far away are thus chosen by the lower number, whatever the sorting does.
struct NearPoint {
  float distance;
  std::int32_t number;
  auto operator<=>(const NearPoint&) const = default;
};

// The shares of one cell; `near` is room for all points.
void setWeights(const RF_SETTINGS_TYPE& rain, Point centre, std::vector<NearPoint>& near,
                std::span<Share> shares) {
  // Keeps its memory, so that going from cell to cell needs no new allocation.
  near.clear();
  for (std::size_t i = 0; i < rain.points.size(); ++i) {
    const float distance = point_distance(centre, rain.points[i].place);
    if (!hasLimit(rain) || distance <= rain.idw_max_distance)
      near.push_back({distance, static_cast<std::int32_t>(i)});
  }
  // Only the nearest points are wanted, so the rest need no sorting. If all fit, their order is of
  // no account.
  if (near.size() > shares.size()) {
    std::ranges::partial_sort(near, near.begin() + std::ssize(shares));
    near.resize(shares.size());
  }
  // Places without a point keep the weight 0 and add nothing to the cell's rain.
  std::ranges::fill(shares, Share{});
  double sum = 0;
  for (std::size_t i = 0; i < near.size(); ++i) {
    // With the exponent 2, distances of 10 and 20 give weights of 0.01 and 0.0025, which is 80%
    // and 20% of the rain. Weights need not add up to 1, as fillSteps divides by their sum.
    const float weight = 1 / std::pow(near[i].distance, rain.idw_exponent);
    shares[i] = {near[i].number, weight};
    sum += weight;
  }
  // On a rainfall point its weight is infinite; far from all points a high exponent leaves none.
  if (near.empty() || (sum > 0 && std::isfinite(sum))) return;
  // The nearest point takes the whole cell. An infinite sum or one of 0 would otherwise make the
  // division in fillSteps yield NaN or no data.
  std::ranges::fill(shares, Share{});
  shares[0] = {std::ranges::min(near).number, 1};
}

// Those of the cells from a number on.
void rf_idw_weights(const RF_SETTINGS_TYPE& rain, const GridHeader& grid, std::size_t perCell,
                    std::int64_t cell, std::span<Share> shares) {
  // Local to the call, so threads that work on different cells do not share it.
  std::vector<NearPoint> near;
  // The span must hold whole cells, perCell shares for each. Cells are numbered by rows: with 10
  // columns, cell 23 is in row 2, column 3.
  for (; !shares.empty(); shares = shares.subspan(perCell), ++cell)
    setWeights(rain, cellCentre(grid, {cell / grid.columns, cell % grid.columns}), near,
               shares.first(perCell));
}

// Going through them for each step is faster than working them out again.
void keepShares(RainfallShares& result, std::int64_t cells) {
  const auto perCell = static_cast<std::int64_t>(result.perCell);
  announceMemory("IDW interpolation factors", cells * (perCell + 1) / 125);
  result.shares.resize(static_cast<std::size_t>(cells * perCell));
  printLine("Setting IDW weighting factors for rainfall grid");
  forRanges(cells, [&](std::int64_t from, std::int64_t to) {
    // Every range writes to its own part of the shares, so the threads need no lock.
    result.workOut(from,
                   {result.shares.begin() + from * perCell, result.shares.begin() + to * perCell});
  });
  printLine("Done");
  // fillSteps takes a set workOut as the sign that nothing is kept, so it must be emptied.
  result.workOut = {};
}

}  // namespace

RainfallShares sharesByDistance(const RF_SETTINGS_TYPE& rain, const GridHeader& grid) {
  printLine("\nUsing rainfall IDW interpolation.");
  RainfallShares result{.perCell = settlePointCount(rain)};
  if (!hasLimit(rain))
    printLine("Not using maximum distance.");
  else
    printLine("Maximum distance for IDW interpolation: ", strFromReal(rain.idw_max_distance));
  printLine("Exponent for IDW interpolation: ", strFromReal(rain.idw_exponent));
  result.gauges = rf_match_hyetographs(rain);
  // Holds references to rain and grid, which must outlive the result. perCell is copied, because
  // result is a local of this function.
  result.workOut = [&rain, &grid, perCell = result.perCell](std::int64_t cell,
                                                            std::span<Share> shares) {
    rf_idw_weights(rain, grid, perCell, cell, shares);
  };
  // At 8 bytes a share this is 800 MB. A million cells with 50 shares each are kept; with 200
  // each, they are worked out again for every group of steps.
  constexpr std::int64_t mostKept = 100'000'000;
  if (grid.cellCount() * static_cast<std::int64_t>(result.perCell) <= mostKept)
    keepShares(result, grid.cellCount());
  return result;
}

}  // namespace vortan::cellmorph
