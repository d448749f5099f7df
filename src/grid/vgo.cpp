// .vgo grids, written: a header of 384 bytes, then a record for each time and for the highest and
// the lowest values. Vectors go into two files, their magnitude and their angle.
//
// Options: RESULT_N (the number of the result), HAZ=YES (a hazard), INT=YES (a byte for each cell);
// VECTOR=YES, and DIR=YES for the directions, which follow the magnitudes of the same time;
// STATIC=NO with START_TIME and END_TIME in hours and TIME_INT in seconds; INC_MAX=YES and
// INC_MIN=YES when such records will come. TIME is that of a grid that comes without one: at first
// 99999, which stands for the highest values, as -99999 does for the lowest.
#include <algorithm>
#include <cmath>

#include "common/files/binary_values.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/text/text.h"
#include "grid/formats.h"

namespace vortan {
namespace {

constexpr double highestValues = 99999;
constexpr double lowestValues = -99999;

bool endsWith(std::string_view name, std::string_view end) {
  return name.size() >= end.size() && strEqualNoCase(name.substr(name.size() - end.size()), end);
}

struct VectorNames {
  std::string magnitude, angle;
};
VectorNames vectorNames(const std::string& file) {
  constexpr std::string_view ends[][3] = {{"_V", "_Vm", "_Va"},
                                          {"_q", "_qmag", "_qang"},
                                          {"_WI", "_WImag", "_WIang"},
                                          {"", "mag", "ang"}};
  const std::string name = pathStripExtension(file);
  for (const auto& [end, magnitude, angle] : ends) {
    if (!endsWith(name, end)) continue;
    const std::string stem = name.substr(0, name.size() - end.size());
    return {joined(stem, magnitude, ".vgo"), joined(stem, angle, ".vgo")};
  }
  return {};
}

// 0: the grid has no times.
std::int32_t countTimes(const GRID_PARAMS_TYPE& options) {
  if (gridParamIsStatic(options)) return 0;
  const auto number = [&](std::string_view key) {
    return static_cast<float>(gridParamNumber(options, key));
  };
  const float interval = number("TIME_INT");
  if (interval <= 0.0001F) return 1;
  const float steps = (number("END_TIME") - number("START_TIME")) / (interval / 3600) + 0.0001F;
  return static_cast<std::int32_t>(std::clamp(steps, 0.0F, 1e9F)) + 1;
}

class VgoWriter : public GridWriter {
 public:
  explicit VgoWriter(const std::string& file) : name_(file) {}

  void write(const GridHeader& header, const GridLayer& place, std::span<const float> cells,
             const GRID_PARAMS_TYPE& options) override {
    if (!file_) create(header, options);
    requireSameCells(header, header_, name_);
    const double time = place.time ? *place.time : gridParamNumber(options, "TIME", highestValues);
    const auto isAt = [time](double other) { return std::abs(time - other) <= 0.00001; };
    bool* const isWritten = isAt(highestValues)  ? &hasHighest_
                            : isAt(lowestValues) ? &hasLowest_
                                                 : nullptr;
    const std::int64_t step = place.band.value_or(1);
    if (isWritten ? *isWritten : step <= lastStep_) return;

    const bool isAngle = isVector_ && gridParamIsYes(options, "DIR");
    FileUnit& file = isAngle ? *angles_ : *file_;
    const float head[16] = {static_cast<float>(time)};
    writeValues<float>(file, head);
    if (hasBytes_ && !isAngle)
      writeBytes(file, header, cells);
    else
      writeReals(file, header, cells);
    if (isVector_ && !isAngle) return;  // the angles complete it
    if (isWritten)
      *isWritten = true;
    else
      lastStep_ = step;
  }

  std::string fileName() const override { return file_ ? file_->name() : name_; }

  void close() override {
    file_.close();
    angles_.close();
  }

 private:
  void create(const GridHeader& header, const GRID_PARAMS_TYPE& options) {
    header_ = header;
    // Water depths: only whether a cell is wet. INT=NO keeps the values in a file of that name.
    const std::string_view integers = gridParam(options, "INT");
    isWetDry_ = endsWith(name_, "_wd.vgo") && !strEqualNoCase(integers, "NO");
    hasBytes_ = isWetDry_ || gridParamIsYes(options, "INT");
    isVector_ = gridParamIsYes(options, "VECTOR");
    const VectorNames names = isVector_ ? vectorNames(name_) : VectorNames{name_, {}};

    const auto result = static_cast<std::int32_t>(gridParamNumber(options, "RESULT_N"));
    const std::int32_t kind = isWetDry_ ? 0 : gridParamIsYes(options, "HAZ") ? 3000 : 1000;
    file_ = OpenFile("BO", claimOutputName(names.magnitude));
    writeHeader(*file_, header, options, result + kind, hasBytes_);
    if (!isVector_) return;
    angles_ = OpenFile("BO", claimOutputName(names.angle));
    writeHeader(*angles_, header, options, result + 2000, false);
  }

  // The values of a record fill whole blocks.
  static std::int64_t paddedCount(const GridHeader& header, bool hasBytes) {
    const std::int64_t block = hasBytes ? 64 : 16;
    return (header.cellCount() + block - 1) / block * block;
  }

  static void writeHeader(FileUnit& file, const GridHeader& grid, const GRID_PARAMS_TYPE& options,
                          std::int32_t result, bool hasBytes) {
    std::string header(384, '\0');
    const auto put = [&header](std::size_t offset, auto value) {
      toBytes(header.data() + offset, value, ByteOrder::little);
    };
    const auto putInts = [&](std::size_t offset, std::initializer_list<std::int32_t> values) {
      for (const std::int32_t value : values) put(std::exchange(offset, offset + 4), value);
    };
    const auto putReals = [&](std::size_t offset, std::initializer_list<double> values) {
      for (const double value : values)
        put(std::exchange(offset, offset + 4), static_cast<float>(value));
    };
    const std::int32_t extremes =
        (gridParamIsYes(options, "INC_MAX") ? 1 : 0) + (gridParamIsYes(options, "INC_MIN") ? 2 : 0);
    constexpr std::int32_t version = 2, blockSize = 64;
    putInts(0, {version, result, blockSize, hasBytes ? 1 : 4, hasBytes ? 1 : 0, 0, 1,
                countTimes(options), extremes});
    put(64, paddedCount(grid, hasBytes));
    putReals(128, {gridParamNumber(options, "START_TIME"), gridParamNumber(options, "END_TIME"),
                   gridParamNumber(options, "TIME_INT")});
    putReals(192, {hasBytes ? 0 : grid.noData});
    putInts(256, {static_cast<std::int32_t>(grid.columns), static_cast<std::int32_t>(grid.rows)});
    put(288, grid.cellCount());
    put(296, paddedCount(grid, hasBytes));
    put(320, grid.xll);
    put(328, grid.yll);
    put(336, grid.dx);
    put(344, grid.dy);
    file.write(header);
  }

  static void writeReals(FileUnit& file, const GridHeader& header, std::span<const float> cells) {
    const auto noData = static_cast<float>(header.noData);
    constexpr float none = 9e29F;
    float tail[16] = {none, -none};
    for (const float cell : cells) {
      if (cell == noData) continue;
      tail[0] = std::min(tail[0], cell);
      tail[1] = std::max(tail[1], cell);
    }
    writeValues(file, cells);
    const std::vector<float> padding(
        static_cast<std::size_t>(paddedCount(header, false) - header.cellCount()), noData);
    writeValues<float>(file, padding);
    writeValues<float>(file, tail);
  }

  void writeBytes(FileUnit& file, const GridHeader& header, std::span<const float> cells) const {
    const auto noData = static_cast<float>(header.noData);
    std::string bytes(static_cast<std::size_t>(paddedCount(header, true)), '\0');
    std::ranges::transform(cells, bytes.begin(), [&](float cell) {
      if (cell == noData) return '\0';
      // Larger numbers keep their lowest eight bits.
      return isWetDry_ ? '\1' : static_cast<char>(static_cast<int>(std::fmod(cell, 256.0F)));
    });
    file.write(bytes);
    file.write(std::string(64, '\0'));
  }

  std::string name_;
  GridHeader header_;  // of the first record
  OpenFile file_, angles_;
  bool isWetDry_ = false, hasBytes_ = false, isVector_ = false;
  bool hasHighest_ = false, hasLowest_ = false;
  std::int64_t lastStep_ = 0;
};

}  // namespace

std::unique_ptr<GridWriter> openVgoOutput(const std::string& file) {
  return std::make_unique<VgoWriter>(file);
}

}  // namespace vortan
