// The run of -rf.
#include "tools/cellmorph/rainfall/rainfall.h"

#include <algorithm>
#include <array>
#include <optional>
#include <set>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/compression.h"
#include "grid/layers.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/run_projection.h"
#include "tools/cellmorph/tables.h"

namespace vortan::cellmorph {
namespace {

// Beside the control file, or where -out says. A netCDF file holds all steps; in other formats each
// has a file of its own.
class Outputs {
 public:
  Outputs(const Settings& run, const RF_SETTINGS_TYPE& rain, const GridHeader& grid)
      : run_(run), grid_(grid) {
    // The run's own format goes first, then what the output name tells, and the control file's
    // format last.
    int code = run.format;
    if (code <= 0) code = gridFormatFromName(run.outputName);
    if (code <= 0) code = rain.grid_format;
    const DataName name = run.outputName.empty() ? run.inputs[0].stem : run.outputName;
    // run_ is a copy, so the caller's settings stay as they were. The methods get this copy
    // through run(), and so write their grids with the same projection and options.
    run_.outputFormat = gridFormat(code);
    run_.output = inFormat(name, *run_.outputFormat);
    run_.ownProjection = {givenProjection(run, run_.outputFormat->extension())};
    // Asking for NC in the control file adds the netCDF file to the output format chosen above.
    // With TIF for the run and NC in the control file, both are written.
    if (code == GRID_FORMAT_NC || rain.grid_format == GRID_FORMAT_NC) {
      netcdf_ = inFormat(name, *gridFormat(GRID_FORMAT_NC));
      printLine("\nOpening output .nc file: ", netcdf_->file());
    }
    constexpr int unpacked = 1;  // which is fast, and any program reads it
    if (run.creationArgs.empty()) gridSetCompressionMethod(unpacked, GRID_FORMAT_NC);
    for (const char* text : {"TITLE=Gridded Rainfall", "SOURCE=cellmorph utility",
                             "REFERENCES=Not completed yet", "COMMENT=nothing yet"})
      run_.createOptions.push_back(text);
  }

  const Settings& run() const { return run_; }

  // Steps are numbered from 1, and timeText must differ from step to step, or one file would
  // overwrite another.
  void writeStep(std::int64_t number, float time, std::string_view timeText,
                 std::span<float> depth) {
    if (hasOwnFiles()) writeGrid(run_, run_.output.with(joined("_t", timeText)), grid_, depth);
    if (!netcdf_) return;
    // Goes through text because a float widened directly keeps its rounding error: 0.1 would
    // become 0.10000000149.
    double hours = 0;
    strReadDouble(shortestText(time), hours);
    writeGrid(run_, *netcdf_, grid_, depth, {"rainfall_depth", number, hours});
    // Later on, all steps would be moved to make room for the total.
    if (number == 1) writeNetcdfTotal(depth);
  }
  // In the netCDF file this replaces the values that the first step wrote under the same name to
  // reserve the place.
  void writeTotal(std::span<float> depth) {
    if (hasOwnFiles()) writeGrid(run_, run_.output.with("_total"), grid_, depth);
    if (netcdf_) writeNetcdfTotal(depth);
  }

 private:
  bool hasOwnFiles() const { return run_.outputFormat->code != GRID_FORMAT_NC; }
  void writeNetcdfTotal(std::span<float> depth) {
    writeGrid(run_, *netcdf_, grid_, depth, {"total_rainfall_depth"});
  }

  Settings run_;
  GridHeader grid_;
  std::optional<DataName> netcdf_;
};

// Relies on the checks of settleSize: the origin is there, and rows, columns and cell size are
// above 0.
GridHeader headerOf(const RF_SETTINGS_TYPE& rain) {
  GridHeader grid;
  grid.rows = rain.rows;
  grid.columns = rain.columns;
  grid.xll = rain.origin->x;
  grid.yll = rain.origin->y;
  grid.dx = grid.dy = rain.cell_size;
  grid.projection = {rain.projection};
  return grid;
}

RainfallShares sharesOf(const Settings& run, const RF_SETTINGS_TYPE& rain, const GridHeader& grid) {
  // The default stands for distances; readRainfallFile has already refused a file without a
  // method.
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
  // All texts are made anew with 0, 1, 2 and more decimals until they differ: 1000.001 and
  // 1000.002 need three. Equal times would keep equal texts, so the loop relies on times that
  // differ.
  for (int decimals = 0; !differ(); ++decimals)
    std::ranges::transform(times, texts.begin(),
                           [=](float time) { return strFromRealDp(time, decimals); });
  return texts;
}

// Steps are made several at a time, because going through the shares takes longest.
constexpr std::size_t stepsTogether = 8;
// Few enough that shares which are worked out stay near the processor.
constexpr std::int64_t cellsTogether = 1 << 12;

// The rain of the steps from `first` on, one for each grid. It is added to the total as well.
void fillSteps(const RainfallShares& shares, const std::vector<CURVE_TYPE>& hyetographs,
               std::size_t first, std::span<GridCells> depths, std::vector<double>& total) {
  // Values are multiplied by their factors once for each gauge instead of in every cell: 10 with
  // factors 0.8 and 1.5 gives 12. Places of steps beyond depths.size() stay 0.
  std::vector<std::array<double, stepsTogether>> rain(shares.gauges.size());
  for (std::size_t g = 0; g < rain.size(); ++g) {
    const auto [hyetograph, f1, f2] = shares.gauges[g];
    for (std::size_t s = 0; s < depths.size(); ++s)
      rain[g][s] = hyetographs[hyetograph].y[first + s] * f1 * f2;
  }
  const auto fill = [&](std::int64_t from, std::int64_t to) {
    // Belongs to one range of cells, so threads do not share it.
    std::vector<RainfallShares::Share> workedOut;
    const RainfallShares::Share* share = shares.shares.data();
    if (shares.workOut) {
      workedOut.resize(static_cast<std::size_t>(to - from) * shares.perCell);
      shares.workOut(from, workedOut);
      share = workedOut.data();
    } else {
      // Both branches leave the pointer at the first share of cell `from`. The loop then moves it
      // on by perCell for each cell, so cells must be taken in order and none skipped.
      share += from * static_cast<std::int64_t>(shares.perCell);
    }
    for (auto cell = static_cast<std::size_t>(from); cell < static_cast<std::size_t>(to); ++cell) {
      std::array<double, stepsTogether> sums{};
      double weights = 0;
      for (std::size_t i = 0; i < shares.perCell; ++i) {
        const auto [gauge, weight] = *share++;
        const auto& values = rain[static_cast<std::size_t>(gauge)];
        // Runs over all eight places even if fewer steps are wanted, since a fixed count is easier
        // to make fast. The spare ones add zeros.
        for (std::size_t s = 0; s < stepsTogether; ++s) sums[s] += values[s] * weight;
        weights += weight;
      }
      for (std::size_t s = 0; s < depths.size(); ++s) {
        // Weights of 0.01 and 0.0025 with rain of 12 and 2 give 0.125 / 0.0125 = 10. Without
        // weights this would be 0 / 0, so the cell gets noValue.
        const float depth = weights == 0 ? noValue : static_cast<float>(sums[s] / weights);
        depths[s][cell] = depth;
        // noValue is a mark and not an amount, so it must not enter the sum. Every cell belongs to
        // one range, so threads do not meet here.
        if (hasValue(depth)) total[cell] += static_cast<double>(depth);
      }
    }
  };
  forRanges(std::ssize(total), fill, cellsTogether);
}

void run(const Settings& settings) {
  printLine("\nRainfall interpolation to grid.");
  if (settings.inputs.size() > 1)
    failRun("ERROR - Only one rainfall control file can be specified.");
  const std::string name = settings.inputs[0].file();
  printLine("\nRainfall control file: ", name);
  const RF_SETTINGS_TYPE rain = readRainfallFile(name);
  const GridHeader grid = headerOf(rain);
  // Must come before the shares, because the method by polygons writes grids with the settings
  // that are completed here.
  Outputs outputs(settings, rain, grid);
  announceMemory("rainfall depth and cumulative rainfall depth.", grid.cellCount() / 125);
  // Summed in double, so that many small depths do not get lost in rounding; turned into float at
  // the end.
  std::vector<double> total(static_cast<std::size_t>(grid.cellCount()));
  // Nothing is written to it, but scripts may look for the file.
  OutputText index(pathStripExtension(name) + "_index.csv", unlessItIsHeaded(""));
  const RainfallShares shares = sharesOf(outputs.run(), rain, grid);
  // Must stand before fillSteps, where even an empty share looks up gauge 0.
  if (shares.gauges.empty()) failRun("ERROR - No rainfall points or polygons found.");

  // The first hyetograph speaks for all, as checkTimes has compared their times.
  const std::vector<float>& times = rain.hyetographs[0].x;
  const std::vector<std::string> texts = timeTexts(times);
  // Kept shares of few gauges are quick to go through, so fewer grids are held: 2 for polygons, 6
  // for three shares a cell, at most 8. Shares that are worked out anew cost more, so they get the
  // full 8.
  std::vector<GridCells> depths(
      shares.workOut ? stepsTogether : std::min(stepsTogether, 2 * shares.perCell),
      GridCells(total.size()));
  for (std::size_t step = 0; step < times.size(); ++step) {
    // With 6 grids, steps 0, 6 and 12 fill them again and the steps between find theirs ready. Of
    // 20 steps, the last filling starts at 18 and makes just 2.
    const std::size_t place = step % depths.size();
    if (place == 0)
      fillSteps(shares, rain.hyetographs, step,
                std::span(depths).first(std::min(depths.size(), times.size() - step)), total);
    // Whether a cell has a value depends on its weights, which are the same in all steps, so the
    // first step is enough to tell.
    if (step == 0 && std::ranges::none_of(depths[0], hasValue))
      msgWrite(1,
               "WARNING - No cell has any rain. Do the grid and the layers lie in the same place?");
    printLine("Processing time: ", texts[step]);
    outputs.writeStep(static_cast<std::int64_t>(step) + 1, times[step], texts[step], depths[place]);
  }
  index.close();
  // The first grid can be reused for the total, because all steps are written by now.
  std::ranges::transform(total, depths[0].begin(),
                         [](double depth) { return static_cast<float>(depth); });
  outputs.writeTotal(depths[0]);
}

}  // namespace

constexpr Operation operations::rainfall = {.run = run, .reads = Operation::texts};

}  // namespace vortan::cellmorph
