/*
 * Fits GeoPackage feature tables into the layer interface that other formats share. An input layer
 * passes its calls on to one table reader; an output layer holds a table writer for each geometry
 * letter, in the order of the request. Keeping an output first makes its tables readable and then
 * commits. The functions at the end look a layer up by its number and pass over those of another
 * kind.
 */
#include "common/gpkg/layer.h"

#include <algorithm>

#include "common/gis/backend.h"
#include "common/gpkg/catalogue.h"
#include "common/gpkg/table_reader.h"
#include "common/gpkg/table_writer.h"

namespace vortan {
namespace {

// The highest layer number that gisWriteSpatialIndexes() tries; numbers start at 1.
constexpr int handleCount = 100;

class GeoPackageInput : public LayerInput {
 public:
  explicit GeoPackageInput(const LayerRequest& request)
      : reader_(gpkgOpenTable(request.name, {}, LayerMode::input, GpkgKind::features)) {}

  void readHeader(GisHeader& header) override {
    header.fields = reader_.fields();
    header.letters = reader_.letters();
    // Takes two steps: the table's row is read from the file, then turned into the form that all
    // formats use.
    header.projection = gpkgProjection(gpkgReadProjection(reader_.table()));
  }
  std::int64_t recordCount() override { return reader_.count(); }
  void rewind() override { reader_.rewind(); }
  bool next(GIS_OBJECT_TYPE& object, GisRecord& record) override {
    return reader_.next(object, record);
  }
  std::vector<std::string_view> lost() const override { return reader_.lost(); }
  void reportSkipped() override { reader_.reportSkipped(); }
  void close() override {}
  const GPKG_TABLE& table() const { return reader_.table(); }

 private:
  FeatureTableReader reader_;
};

// A table for each geometry letter.
class GeoPackageOutput : public LetterOutputs<FeatureTableWriter> {
 public:
  explicit GeoPackageOutput(const LayerRequest& request) {
    writers_.reserve(request.letters.size());
    for (const char& letter : request.letters)
      writers_.emplace_back(gpkgOpenTable(request.name, std::string_view(&letter, 1),
                                          LayerMode::output, GpkgKind::features),
                            letter);
  }

  void flush() override { keep(true); }

  // What was written so far.
  void keep(bool withIndex) {
    // Tables that haven't been made yet are passed over. The index is the costly part, so
    // gisCommitTransaction() goes without it.
    for (FeatureTableWriter& table : writers_)
      if (table.isMade()) table.makeReadable(withIndex);
    if (writers_.empty()) return;
    const GPKG_TABLE& table = writers_.front().table();
    // One commit, through the first table's database, ends the step; the tables were all opened
    // under the same request name.
    gpkgStep("ERROR 0636 - committing to geopackage: ", table, [&] { table.database->commit(); });
  }
  const GPKG_TABLE* table(std::size_t number) const {
    // Numbers count from 1, so 0 and those above the number of letters give null.
    return number >= 1 && number <= writers_.size() ? &writers_[number - 1].table() : nullptr;
  }
};

// The cast gives null for an output of another format, which callers take as nothing to do.
GeoPackageOutput* outputOf(int gisID) { return dynamic_cast<GeoPackageOutput*>(gisOutput(gisID)); }

}  // namespace

std::unique_ptr<LayerInput> openGeoPackageInput(const LayerRequest& request) {
  return std::make_unique<GeoPackageInput>(request);
}

std::unique_ptr<LayerOutput> openGeoPackageOutput(const LayerRequest& request) {
  return std::make_unique<GeoPackageOutput>(request);
}

DataName gpkgTableSource(int gisID, std::size_t number) {
  const GPKG_TABLE* table = nullptr;
  if (const GeoPackageOutput* output = outputOf(gisID)) table = output->table(number);
  const auto* input = dynamic_cast<const GeoPackageInput*>(gisInput(gisID));
  // An input has a single table, so any number but 1 leaves the name blank.
  if (input && number == 1) table = &input->table();
  return table ? table->reference() : DataName{};
}

void gisCommitTransaction(int gisID) {
  if (GeoPackageOutput* output = outputOf(gisID)) output->keep(false);
}

void gisWriteSpatialIndexes() {
  for (int gisID = 1; gisID <= handleCount; ++gisID)
    if (GeoPackageOutput* output = outputOf(gisID)) output->flush();
}

}  // namespace vortan
