// The run of -rf.
#include "tools/cellmorph/rainfall/rainfall.h"

#include <algorithm>
#include <array>
#include <set>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/files/text_files.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"

namespace vortan::cellmorph {
namespace {

// Grids go beside the control file, or where -out says.
Settings withOutput(const Settings& run, const RF_SETTINGS_TYPE& rain) {
  int code = run.format;
  if (code <= 0) code = gridFormatFromName(run.outputName);
  if (code <= 0) code = rain.grid_format;
  Settings settled = run;
  settled.output =
      placeOf(run.outputName.empty() ? pathStripExtension(run.inputFiles[0]) : run.outputName,
              *gridFormat(code));
  return settled;
}

GridHeader headerOf(const RF_SETTINGS_TYPE& rain) {
  GridHeader grid;
  grid.rows = rain.rows;
  grid.columns = rain.columns;
  grid.xll = rain.origin.x;
  grid.yll = rain.origin.y;
  grid.dx = grid.dy = rain.cell_size;
  return grid;
}

RainfallShares sharesOf(const Settings& run, const RF_SETTINGS_TYPE& rain, const GridHeader& grid) {
  switch (rain.method) {
    case RainfallMethod::polygons:
      return sharesByPolygon(run, rain, grid);
    case RainfallMethod::triangles:
      return sharesByTriangle(run, rain, grid);
    default:
      return sharesByDistance(rain, grid);
  }
}

// As names of files have them. Times that would read the same get the decimals that tell them
// apart.
std::vector<std::string> timeTexts(const std::vector<float>& times) {
  std::vector<std::string> texts;
  for (const float time : times) texts.push_back(strFromReal(time));
  const auto differ = [&] {
    return std::set<std::string>(texts.begin(), texts.end()).size() == texts.size();
  };
  for (int decimals = 0; !differ(); ++decimals)
    std::ranges::transform(times, texts.begin(),
                           [=](float time) { return strFromRealDp(time, decimals); });
  return texts;
}

// Steps are made several at a time, because going through the shares takes longest.
constexpr std::size_t stepsTogether = 8;

// The rain of the steps from `first` on, one for each grid. It is added to the total as well.
void fillSteps(const RainfallShares& shares, const std::vector<CURVE_TYPE>& hyetographs,
               std::size_t first, std::span<GridCells> depths, GridCells& total) {
  std::vector<std::array<double, stepsTogether>> rain(shares.gauges.size());
  for (std::size_t g = 0; g < rain.size(); ++g) {
    const auto [hyetograph, f1, f2] = shares.gauges[g];
    for (std::size_t s = 0; s < depths.size(); ++s)
      rain[g][s] = hyetographs[hyetograph].y[first + s] * f1 * f2;
  }
  forRanges(std::ssize(total), [&](std::int64_t from, std::int64_t to) {
    for (auto cell = static_cast<std::size_t>(from); cell < static_cast<std::size_t>(to); ++cell) {
      std::array<double, stepsTogether> sums{};
      double weights = 0;
      for (std::size_t i = cell * shares.perCell; i < (cell + 1) * shares.perCell; ++i) {
        const auto [gauge, weight] = shares.shares[i];
        const auto& values = rain[static_cast<std::size_t>(gauge)];
        for (std::size_t s = 0; s < stepsTogether; ++s) sums[s] += values[s] * weight;
        weights += weight;
      }
      for (std::size_t s = 0; s < depths.size(); ++s) {
        const float depth = weights == 0 ? noValue : static_cast<float>(sums[s] / weights);
        depths[s][cell] = depth;
        if (hasValue(depth)) total[cell] += depth;
      }
    }
  });
}

}  // namespace

void rainfall(const Settings& settings) {
  printLine("\nRainfall interpolation to grid.");
  if (settings.inputFiles.size() > 1)
    failRun("ERROR - Only one rainfall control file can be specified.");
  const std::string& name = settings.inputFiles[0];
  printLine("\nRainfall control file: ", name);
  const RF_SETTINGS_TYPE rain = readRainfallFile(name);
  const Settings run = withOutput(settings, rain);

  const GridHeader grid = headerOf(rain);
  announceMemory("rainfall depth and cumulative rainfall depth.", grid.cellCount() / 125);
  GridCells total(static_cast<std::size_t>(grid.cellCount()), 0.0F);
  OutputText index(pathStripExtension(name) + "_index.csv");  // stays empty for now
  const RainfallShares shares = sharesOf(run, rain, grid);
  if (shares.gauges.empty()) failRun("ERROR - No rainfall points or polygons found.");

  const std::vector<std::string> times = timeTexts(rain.hyetographs[0].x);
  std::vector<GridCells> depths(std::min(stepsTogether, 2 * shares.perCell),
                                GridCells(total.size()));
  for (std::size_t step = 0; step < times.size(); ++step) {
    const std::size_t place = step % depths.size();
    if (place == 0)
      fillSteps(shares, rain.hyetographs, step,
                std::span(depths).first(std::min(depths.size(), times.size() - step)), total);
    printLine("Processing time: ", times[step]);
    writeGrid(run, run.output.with("_t" + times[step]), grid, depths[place]);
  }
  index.close();
  writeGrid(run, run.output.with("_total"), grid, total);
}

}  // namespace vortan::cellmorph
