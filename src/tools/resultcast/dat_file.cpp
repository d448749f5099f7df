#include "tools/resultcast/dat_file.h"

#include <algorithm>
#include <array>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::resultcast {
namespace {

constexpr std::int32_t timestepCard = 200;

}  // namespace

DatFile::DatFile(const std::string& name, const MESH_2DM_TYPE& mesh, double unit)
    : file_("BI", name), valueCount_(mesh.nodes.size()), cellCount_(mesh.elements.size()) {
  printLine("\nReading .dat file...");
  printLine("\nReading Header for: ", name);
  dat_read_header();
  dat_scan_times(unit);
}

void DatFile::endForShortFile() {
  failRun(joined("ERROR - ", file_->name(), " ends within its data."),
          "        The model may not have finished writing it.");
}

template <typename T>
void DatFile::read(std::vector<T>& values, std::size_t count) {
  values.resize(count);
  if (file_->read(values.data(), count * sizeof(T)) != count * sizeof(T)) endForShortFile();
}
template <typename T>
T DatFile::readOne() {
  T value{};
  if (file_->read(&value, sizeof value) != sizeof value) endForShortFile();
  return value;
}
std::size_t DatFile::readCount() {
  const auto count = readOne<std::int32_t>();
  if (count < 0 || count > file_->size()) endForShortFile();
  return static_cast<std::size_t>(count);
}

// The file then stands behind the first card 200, or at its end.
void DatFile::dat_read_header() {
  while (file_->size() - file_->position() >= 4) {
    const auto card = readOne<std::int32_t>();
    if (card == timestepCard) break;
    if (card == 130 || card == 140) isVector_ = card == 140;
    if (card == 170) valueCount_ = readCount();
    if (card == 180) cellCount_ = readCount();
    if (card == 190) {
      std::vector<char> name;
      read(name, 40);
      datasetName_ = strTrim(std::string_view(name.begin(), std::ranges::find(name, '\0')));
    }
    if (card == 110) checkSize("Real numbers", 4);
    if (card == 120) checkSize("Flags", 1);
    constexpr std::array unused{100, 150, 160};
    if (std::ranges::find(unused, card) != unused.end()) readOne<std::int32_t>();
  }
  std::string cells = "Number Cells:", nodes = "Number Nodes:";
  appendFixed(cells, static_cast<std::int64_t>(cellCount_), 12);
  appendFixed(nodes, static_cast<std::int64_t>(valueCount_), 12);
  printLine(cells, "\n", nodes, "\nData Description: ", datasetName_);
}

void DatFile::checkSize(std::string_view what, std::int32_t expected) {
  const auto bytes = readOne<std::int32_t>();
  if (bytes != expected)
    failRun(joined("ERROR - ", what, " in ", file_->name(), " have ", strFromInt(bytes),
                   " bytes: only those of ", strFromInt(expected), " can be read."));
}

void DatFile::dat_scan_times(double unit) {
  constexpr std::int64_t headBytes = 5;
  Step step;
  while (file_->size() - file_->position() >= headBytes) {
    const bool hasFlags = readOne<std::int8_t>() == 1;
    step.time = timeFromCode(readOne<float>(), unit);
    step.values = file_->position();
    if (hasFlags) {
      step.flags = step.values;
      step.values += static_cast<std::int64_t>(cellCount_);
    }
    steps_.push_back(step);
    file_->moveTo(std::min(step.values + valueBytes(), file_->size()));
    if (file_->size() - file_->position() < 4 || readOne<std::int32_t>() != timestepCard) break;
  }
}

void DatFile::dat_read_timestep(const Step& step, MESH_RESULT_TYPE& result) {
  result.time = step.time;
  result.isVector = isVector_;
  result.active.assign(cellCount_, 1);
  if (step.flags != 0) {
    file_->moveTo(step.flags);
    read(result.active, cellCount_);
  }
  file_->moveTo(step.values);
  if (step.values + valueBytes() > file_->size()) endForShortFile();
  if (!isVector_) return read(result.values, valueCount_);
  read(pairs_, 2 * valueCount_);
  result.setVectors(pairs_);
}

}  // namespace vortan::resultcast
