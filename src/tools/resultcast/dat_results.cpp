// SMS .dat files: cards of 4 bytes, most of them followed by a value, all with the low byte first.
//
//   100, 110, 120, 150, 160   a number that isn't needed
//   130, 140                  scalar values, vectors
//   170, 180                  how many values and cells there are
//   190                       the dataset's name, 40 characters
//   200                       a time: whether flags follow (1 byte), the time (4-byte real), a flag
//                             for each cell if so, the values (4-byte reals; x and y of vectors)
//   210                       the end
#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/resultcast/output_names.h"
#include "tools/resultcast/result_types.h"
#include "tools/resultcast/results.h"
#include "tools/resultcast/times.h"

namespace vortan::resultcast {
namespace {

constexpr std::int32_t timestepCard = 200;

struct DatHeader {
  std::int32_t valueCount;
  std::int32_t cellCount;
  bool isVector = false;
  std::string name{};

  std::int64_t valueBytes() const { return std::int64_t{valueCount} * (isVector ? 8 : 4); }
};

struct DatStep {
  float time = 0;
  std::int64_t flags = 0;  // where they stand in the file; 0: there are none yet
  std::int64_t values = 0;
};

[[noreturn]] void endForShortFile(const FileUnit& file) {
  failRun(joined("ERROR - ", file.name(), " ends within its data."),
          "        The model may not have finished writing it.");
}

template <typename T>
void readInto(FileUnit& file, std::span<T> values) {
  if (file.read(values.data(), values.size_bytes()) != values.size_bytes()) endForShortFile(file);
}
template <typename T>
T readValue(FileUnit& file) {
  T value{};
  readInto(file, std::span(&value, 1));
  return value;
}

// Counts that the file doesn't tell are those of the mesh. The file then stands behind the first
// card 200, or at its end.
DatHeader dat_read_header(FileUnit& file, const MESH_2DM_TYPE& mesh) {
  printLine("\nReading Header for: ", file.name());
  DatHeader header{static_cast<std::int32_t>(mesh.nodes.size()),
                   static_cast<std::int32_t>(mesh.elements.size())};
  const auto readCount = [&] {
    const auto count = readValue<std::int32_t>(file);
    if (count < 0 || count > file.size()) endForShortFile(file);
    return count;
  };
  while (file.size() - file.position() >= 4) {
    const auto card = readValue<std::int32_t>(file);
    if (card == timestepCard) break;
    if (card == 130 || card == 140) header.isVector = card == 140;
    if (card == 170) header.valueCount = readCount();
    if (card == 180) header.cellCount = readCount();
    if (card == 190) {
      std::vector<char> name(40);
      readInto(file, std::span(name));
      header.name = strTrim(std::string_view(name.begin(), std::ranges::find(name, '\0')));
    }
    constexpr std::array unused{100, 110, 120, 150, 160};
    if (std::ranges::find(unused, card) != unused.end()) readValue<std::int32_t>(file);
  }
  std::string cells = "Number Cells:", nodes = "Number Nodes:";
  appendFixed(cells, header.cellCount, 12);
  appendFixed(nodes, header.valueCount, 12);
  printLine(cells, "\n", nodes, "\nData Description: ", header.name);
  return header;
}

// All times, without their values.
std::vector<DatStep> dat_scan_times(FileUnit& file, const DatHeader& header) {
  printLine(" Finding Times and reading data for ", file.name(), " (please wait) ...");
  constexpr std::int64_t headBytes = 5;
  std::vector<DatStep> steps;
  DatStep step;
  while (file.size() - file.position() >= headBytes) {
    const bool hasFlags = readValue<std::int8_t>(file) == 1;
    step.time = readValue<float>(file);
    step.values = file.position();
    if (hasFlags) {
      step.flags = step.values;
      step.values += header.cellCount;
    }
    steps.push_back(step);
    file.moveTo(std::min(step.values + header.valueBytes(), file.size()));
    if (file.size() - file.position() < 4 || readValue<std::int32_t>(file) != timestepCard) break;
  }
  return steps;
}

// The type that the header names, or else the end of the file's name.
std::string datasetName(const CAST_OPTIONS& options, const DatHeader& header) {
  const std::string suffix = pathAfterLastUnderscore(options.input);
  if (resultTypeNamed(header.name)) return header.name;
  if (suffix == "_h") return "Water Level";
  if (suffix == "_d" || suffix == "_y") return "Depth";
  return header.name;
}

class DatResults : public MeshResults {
 public:
  DatResults(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh)
      : options_(options), unit_(opened(options.input)), file_(fileUnit(unit_)) {
    header_ = dat_read_header(file_, mesh);
    if (options_.vectorOutput && !header_.isVector)
      failRun("ERROR - .dat file needs to be a Vector data set to output arrows");
    isCellCentred_ = checkResultSize({".dat", static_cast<std::size_t>(header_.valueCount),
                                      static_cast<std::size_t>(header_.cellCount)},
                                     options, mesh);
    steps_ = dat_scan_times(file_, header_);
    if (steps_.empty()) failRun(joined("ERROR - No output times in ", options.input, "."));
    decimals_ = pathAfterLastUnderscore(options.input) == "_times" ? 2 : 4;
    if (options.outputTime) {
      keepRequestedTime();
    } else {
      std::string count = strFromInt(std::ssize(steps_));
      printLine("\nFound ", count, " timesteps in .dat file.");
      printLine("Processing all output times.");
    }
    base_ = outputBase(options, steps_.size());
    settleLabels();
  }

  bool next(MESH_RESULT_TYPE& result) override {
    if (next_ == steps_.size()) {
      printLine("\nEnd of .dat file.\n\n   Done.\n Finished processing .dat file.");
      ENTEX_CLOSE_UNIT(unit_);
      return false;
    }
    const DatStep& step = steps_[next_];
    result.time = shownTime(step.time, options_);
    result.timeLabel = labels_[next_++];
    result.name = nameOf(step);
    result.datasetName = datasetName(options_, header_);
    result.isVector = header_.isVector;
    result.isCellCentred = isCellCentred_;
    printLine("Reading data for time ", strFromRealDp(result.time, 5));
    readValues(step, result);
    return true;
  }

 private:
  static int opened(const std::string& name) {
    int unit = 0;
    ENTEX_OPEN_FREE_UNIT(unit, "BI", name);
    printLine("\nReading .dat file...");
    return unit;
  }

  void keepRequestedTime() {
    const float wanted = *options_.outputTime;
    const double tolerance = options_.timeTolerance ? static_cast<double>(*options_.timeTolerance) /
                                                          (options_.timesInSeconds ? 3600 : 1)
                                                    : std::pow(10.0, -decimals_);
    printLine("\nTime search tolerance = ", strFromReal(static_cast<float>(tolerance)));
    const auto found = std::ranges::find_if(steps_, [&](const DatStep& step) {
      return distanceFromTyped(static_cast<double>(step.time), wanted, options_) < tolerance;
    });
    if (found == steps_.end()) failRun("ERROR - Could not find specified timestep in .dat file.");
    printLine("...Found time ", strFromRealDp(wanted, 5), " in dat file.");
    steps_ = {*found};
  }

  // Where two times would read the same, they are written with all their decimals.
  void settleLabels() {
    std::multiset<std::string> seen;
    const auto label = [&](const DatStep& step) {
      const float time = shownTime(step.time, options_);
      const std::string code = timeCode(time).text;
      return code == "Max" || code == "Min" ? std::string("Max") : strFromReal(time);
    };
    for (const DatStep& step : steps_) seen.insert(label(step));
    for (const DatStep& step : steps_) {
      std::string text = label(step);
      if (text != "Max" && seen.count(text) > 1)
        text = strFromRealDp(shownTime(step.time, options_), decimals_);
      labels_.push_back(std::move(text));
    }
  }

  std::string nameOf(const DatStep& step) const {
    if (outputExtension(options_).empty()) return pathBaseName(options_.input);
    if (base_.isWhole) return base_.name;
    const TimeCode code = timeCode(step.time);
    const std::string time = code.text.empty()
                                 ? "_t" + strFromRealDp(shownTime(step.time, options_), decimals_)
                                 : code.text;
    const std::string base =
        code.isThreshold ? pathBeforeLastUnderscore(options_.input) : base_.name;
    return joined(base, time, vectorSuffix(options_), gridSizeSuffix(options_),
                  outputExtension(options_));
  }

  void readValues(const DatStep& step, MESH_RESULT_TYPE& result) {
    result.active.resize(static_cast<std::size_t>(header_.cellCount));
    if (step.flags == 0) {
      std::ranges::fill(result.active, std::uint8_t{1});
    } else {
      file_.moveTo(step.flags);
      readInto(file_, std::span(result.active));
    }
    const auto count = static_cast<std::size_t>(header_.valueCount);
    file_.moveTo(step.values);
    result.values.resize(count);
    if (!header_.isVector) return readInto(file_, std::span(result.values));
    pairs_.resize(2 * count);
    readInto(file_, std::span(pairs_));
    result.setVectors(pairs_);
  }

  const CAST_OPTIONS& options_;
  int unit_;
  FileUnit& file_;
  DatHeader header_{};
  bool isCellCentred_ = false;
  int decimals_ = 4;
  std::vector<DatStep> steps_;
  std::vector<std::string> labels_;
  OutputBase base_;
  std::size_t next_ = 0;
  std::vector<float> pairs_;
};

}  // namespace

std::unique_ptr<MeshResults> openDatResults(const CAST_OPTIONS& options,
                                            const MESH_2DM_TYPE& mesh) {
  return std::make_unique<DatResults>(options, mesh);
}

}  // namespace vortan::resultcast
