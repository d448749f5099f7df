/*
 * Writes datasets one after another to a .dat or XMDF file. results_writer_open picks the class by
 * the extension, and its constructor creates the file at once. Each step is then checked against
 * the header and handed to the write of that class, until results_writer_close finishes the file.
 * The base constructor runs before those of the formats, so they find the dataset's name settled
 * in header_.
 */
#include "library/resultcast/results_writer.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "common/files/binary_values.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "library/resultcast/xmdf_writer.h"
#include "tools/resultcast/xmdf_catalogue.h"

namespace vortan::resultcast {
namespace {

// Replaces an older file when it is closed without error.
OpenFile openOutput(std::string_view kind, const std::string& name) {
  printLine("\nOutput ", kind, " File: ", name);
  return {"BO", claimOutputName(name)};
}

std::vector<float> pairsOf(const MESH_RESULT_TYPE& vectors) {
  std::vector<float> pairs;
  pairs.reserve(2 * vectors.values.size());
  // x and y of a vector stand side by side in both formats: (1, 2) and (3, 4) become 1, 2, 3, 4.
  for (std::size_t i = 0; i < vectors.values.size(); ++i)
    pairs.insert(pairs.end(), {vectors.values[i], vectors.yValues[i]});
  return pairs;
}

class DatWriter : public RESULTS_WRITER_TYPE {
 public:
  DatWriter(const std::string& name, const ResultsHeader& header)
      : RESULTS_WRITER_TYPE(name, header), file_(openOutput(".dat", name)) {
    dat_write_header();
  }

 private:
  void writeCards(std::initializer_list<std::int32_t> cards) {
    writeValues(*file_, std::span(cards.begin(), cards.size()));
  }

  void dat_write_header() {
    constexpr std::size_t nameLength = 40;
    std::string name = header_.datasetName;
    // The field has a fixed 40 characters. Of a longer name the end is kept: one of 45 loses its
    // first 5.
    if (name.size() > nameLength) name.erase(0, name.size() - nameLength);
    name.resize(nameLength, ' ');
    writeCards({3000, 100, 3, 110, 4, 120, 1, header_.isVector ? 140 : 130, 170,
                static_cast<std::int32_t>(header_.values), 180,
                static_cast<std::int32_t>(header_.cells), 190});
    file_->write(name);
  }

  void write(const MESH_RESULT_TYPE& dataset) override {
    // A moment before 0 is written under the code of maximumValue, not under its own time.
    const bool isNegative = dataset.time.isMoment() && dataset.time.value < 0;
    const auto time = static_cast<float>(
        codeOf(isNegative ? ResultTime{ResultTime::Kind::maximumValue} : dataset.time));
    std::string flags(1, '\1');  // they follow
    // A step is card 200, the byte that announces flags, the time, one byte for each cell and then
    // the values. Nothing separates them, so a reader finds its way only by the counts in the
    // header.
    writeCards({200});
    file_->write(flags);
    writeValues(*file_, std::span(&time, 1));
    flags.clear();
    for (const std::uint8_t active : dataset.active) flags += active != 0 ? '\1' : '\0';
    file_->write(flags);
    const std::vector<float> values = header_.isVector ? pairsOf(dataset) : dataset.values;
    writeValues(*file_, std::span(values));
  }

  void close() override {
    // The end card has to be written while the file is still open.
    writeCards({210});
    file_.close();
  }

  OpenFile file_;
};

class XmdfWriter : public RESULTS_WRITER_TYPE {
 public:
  XmdfWriter(const std::string& name, const ResultsHeader& header)
      : RESULTS_WRITER_TYPE(name, header), output_(openOutput("XMDF", name)) {
    orFail("ERROR - Creating XMDF file " + name, [&] {
      file_ = xft_create_file(output_->writeName(), true);
      const XFTWRAPPER group = xft_create_generic_group(file_, header_.xmdfGroup);
      // For vectors the group gets two datasets, the vectors and their lengths; write fills
      // vectors_ under the same condition.
      if (header_.isVector)
        vectors_ = xft_create_vector_dataset(group, header_.datasetName, {}, noCompression);
      scalars_ = xft_create_scalar_dataset(
          group, header_.isVector ? magnitudeName() : header_.datasetName, {}, noCompression);
    });
  }

 private:
  static constexpr int noCompression = -1;

  std::string magnitudeName() const {
    constexpr std::string_view word = "Vector ";
    const std::string& name = header_.datasetName;
    // "Vector Velocity" gives "Velocity", and "Velocity" gives "Velocity_mag", so the two datasets
    // of one group never share a name.
    return name.starts_with(word) ? name.substr(word.size()) : name + "_mag";
  }

  void write(const MESH_RESULT_TYPE& dataset) override {
    const double time = codeOf(dataset.time);
    orFail("ERROR - Writing data to " + output_->name(), [&] {
      if (header_.isVector) {
        xft_write_vector_timestep(vectors_, time, 2, pairsOf(dataset));
        xft_write_activity_timestep(vectors_, dataset.active);
      }
      xft_write_scalar_timestep(scalars_, time, dataset.lengths());
      xft_write_activity_timestep(scalars_, dataset.active);
    });
  }

  void close() override {
    // The library has to finish with the file before output_ closes it and puts it in its place.
    orFail("ERROR - Closing XMDF file " + output_->name(), [&] { xft_close_file(file_); });
    output_.close();
  }

  OpenFile output_;
  XFTWRAPPER file_, vectors_, scalars_;
};

}  // namespace

RESULTS_WRITER_TYPE::RESULTS_WRITER_TYPE(const std::string& fileName, const ResultsHeader& header)
    : header_(header) {
  if (strIsBlank(header_.datasetName)) header_.datasetName = pathBaseName(fileName);
}

void RESULTS_WRITER_TYPE::results_writer_close() {
  // isOpen_ is cleared before close() runs, so a second call does nothing, even after one that
  // failed.
  if (std::exchange(isOpen_, false)) close();
}

void RESULTS_WRITER_TYPE::results_writer_write_step(const MESH_RESULT_TYPE& dataset) {
  if (!isOpen_) failRun(joined("ERROR - The file of ", header_.datasetName, " is closed already."));
  // The header is written already, so a dataset of another size would put whatever follows it in a
  // .dat file in the wrong place.
  if (dataset.values.size() != header_.values || dataset.active.size() != header_.cells ||
      dataset.isVector != header_.isVector)
    failRun(joined("ERROR - A dataset doesn't fit the header of ", header_.datasetName, "."));
  printLine("Writing ", header_.isVector ? "vector" : "scalar", " data at ",
            strFromReal(static_cast<float>(codeOf(dataset.time))));
  write(dataset);
}

std::unique_ptr<RESULTS_WRITER_TYPE> results_writer_open(const std::string& fileName,
                                                         const ResultsHeader& header) {
  const std::string kind = pathExtension(fileName);
  if (kind == ".dat") return std::make_unique<DatWriter>(fileName, header);
  if (kind == ".xmdf") return std::make_unique<XmdfWriter>(fileName, header);
  failRun(joined("ERROR - Determining output file type. ", fileName,
                 " ends neither in .dat nor in .xmdf."));
}

}  // namespace vortan::resultcast
