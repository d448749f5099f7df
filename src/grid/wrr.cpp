// .wrr grids, written: six results for each cell, then three for each time. Every grid that is
// written is one of them; together they make up the file.
//
// Options: RESULT_N 0, 1 or 3 and HAZ=YES choose the result; of result 3, VEC_Y=YES is the second
// component. A grid with a time belongs to that time; it may also come as STATIC=NO and TIME.
#include <algorithm>
#include <array>
#include <optional>

#include "common/files/binary_values.h"
#include "common/files/open_file.h"
#include "grid/formats.h"

namespace vortan {
namespace {

constexpr float none = -9999.99F;
constexpr std::int64_t headerSize = 116;
constexpr std::array<std::int32_t, 6> staticResults = {0, -3, -1, -2, -7, -6};
constexpr std::array<std::int32_t, 3> timeResults = {-3, -1, -2};

// The number by which the file knows the result of a grid; nothing when it has no place for it.
std::optional<std::int32_t> resultOf(const GRID_PARAMS_TYPE& options) {
  const double number = gridParamNumber(options, "RESULT_N");
  if (gridParamIsYes(options, "HAZ")) return number == 0 ? -7 : -6;
  if (number == 0) return 0;
  if (number == 1) return -3;
  if (number == 3) return gridParamIsYes(options, "VEC_Y") ? -2 : -1;
  return std::nullopt;
}

std::optional<double> timeOf(const GridLayer& place, const GRID_PARAMS_TYPE& options) {
  return place.time || gridParamIsStatic(options) ? place.time : gridParamNumber(options, "TIME");
}

// Empty where no grid was written.
using Values = std::vector<float>;

class WrrWriter : public GridWriter {
 public:
  explicit WrrWriter(const std::string& file) : file_("BO", claimOutputName(file)) {}

  bool begin(const GridHeader& header, GRID_PARAMS_TYPE&, GridLayer&) override {
    if (header_.rows == 0) writeHeader(header);
    return true;  // every cell is empty
  }

  void write(const GridHeader& header, const GridLayer& place, std::span<const float> cells,
             const GRID_PARAMS_TYPE& options) override {
    requireSameCells(header, header_, fileName());
    const std::optional<std::int32_t> result = resultOf(options);
    if (!result) return;
    if (const std::optional<double> time = timeOf(place, options)) {
      if (time != time_) writeTime();
      if (store(timeResults, ofTime_, *result, cells, header)) time_ = time;
    } else {
      hasNewStatic_ |= store(staticResults, ofFile_, *result, cells, header);
    }
  }

  std::string fileName() const override { return file_->name(); }

  void sync() override { writeTime(); }

  void close() override {
    writeTime();
    if (!hasStatic_ || hasNewStatic_) writeStatic();
    file_.close();
  }

 private:
  void writeHeader(const GridHeader& grid) {
    header_ = grid;
    std::string header(headerSize, '\0');
    const auto put = [&header](std::size_t offset, auto value) {
      toBytes(header.data() + offset, value, ByteOrder::little);
    };
    constexpr std::int32_t version = 2;
    put(0, version);
    put(4, static_cast<std::int32_t>(headerSize));
    put(8, grid.xll);
    put(16, grid.yll);
    put(24, static_cast<std::int32_t>(grid.columns));
    put(28, static_cast<std::int32_t>(grid.rows));
    put(32, grid.dx);
    put(40, grid.dy);
    put(48, static_cast<std::int32_t>(staticResults.size()));
    put(52, static_cast<std::int32_t>(timeResults.size()));
    put(64, 1.0);
    for (std::size_t i = 0; i < staticResults.size(); ++i) put(80 + 4 * i, staticResults[i]);
    for (std::size_t i = 0; i < timeResults.size(); ++i) put(104 + 4 * i, timeResults[i]);
    file_->write(header);
  }

  template <std::size_t Count>
  static bool store(const std::array<std::int32_t, Count>& results,
                    std::array<Values, Count>& values, std::int32_t result,
                    std::span<const float> cells, const GridHeader& header) {
    const auto found = std::ranges::find(results, result);
    if (found == results.end()) return false;
    Values& stored = values[static_cast<std::size_t>(found - results.begin())];
    stored.assign(cells.begin(), cells.end());
    std::ranges::replace(stored, static_cast<float>(header.noData), none);
    return true;
  }

  // Passes on the values row by row, the northern one first; those of a cell stand together.
  template <std::size_t Count, typename Write>
  void forRows(const std::array<Values, Count>& values, Write write) const {
    const auto columns = static_cast<std::size_t>(header_.columns);
    std::vector<float> line(columns * Count, none);
    for (std::int64_t row = header_.rows; row-- > 0;) {
      for (std::size_t i = 0; i < Count; ++i)
        for (std::size_t column = 0; column < columns && !values[i].empty(); ++column)
          line[column * Count + i] = values[i][static_cast<std::size_t>(row) * columns + column];
      write(line);
    }
  }

  void writeStatic() {
    std::int64_t position = headerSize;
    forRows(ofFile_, [&](const std::vector<float>& line) {
      const std::string_view bytes(reinterpret_cast<const char*>(line.data()),
                                   line.size() * sizeof(float));
      hasStatic_ ? file_->patch(position, bytes) : file_->write(bytes);
      position += std::ssize(bytes);
    });
    hasStatic_ = true;
    hasNewStatic_ = false;
  }

  void writeTime() {
    if (!time_) return;
    if (!hasStatic_) writeStatic();
    const float time[] = {static_cast<float>(*time_)};
    writeValues<float>(*file_, time);
    forRows(ofTime_, [&](const std::vector<float>& line) { writeValues<float>(*file_, line); });
    ofTime_ = {};
    time_.reset();
  }

  OpenFile file_;
  GridHeader header_;
  std::array<Values, staticResults.size()> ofFile_;
  std::array<Values, timeResults.size()> ofTime_;
  std::optional<double> time_;  // of values that aren't written yet
  bool hasStatic_ = false;      // their place in the file was written
  bool hasNewStatic_ = false;   // and some have come since
};

}  // namespace

std::unique_ptr<GridWriter> openWrrOutput(const std::string& file) {
  return std::make_unique<WrrWriter>(file);
}

}  // namespace vortan
