#include "common/gpkg/layer.h"

#include <algorithm>

#include "common/files/output_file.h"
#include "common/files/run.h"
#include "common/gis/backend.h"
#include "common/gis/projection.h"
#include "common/gpkg/catalogue.h"
#include "common/gpkg/feature_reader.h"
#include "common/gpkg/feature_writer.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr int handleCount = 100;

std::unique_ptr<GPKG_TABLE> openTable(const LayerRequest& request, GisMode mode,
                                      std::string_view letter = {}) {
  auto table = gpkgOpenTable(request.name, letter, mode, GPKG_KIND::features);
  if (!table) failRun();
  return table;
}

class GeoPackageInput : public LayerInput {
 public:
  explicit GeoPackageInput(const LayerRequest& request)
      : reader_(openTable(request, GisMode::input)) {}

  void readHeader(GisHeader& header) override {
    header.fields = reader_.fields();
    header.letters = reader_.letters();
    const auto srs = gpkgReadProjection(reader_.table());
    if (!srs) failRun();
    const bool isDefined = srs->definition != "undefined";
    const std::string& definition = isDefined ? srs->definition : srs->definition_12_063;
    if (definition == "undefined") return;
    header.projection.wkt = definition;
    if (srs->organization != "NONE") {
      header.projection.organization = srs->organization;
      header.projection.code = srs->organization_coordsys_id;
    }
    const std::string& expected = gisSettings().expected.wkt;
    if (!expected.empty() && !isExpectedWkt(definition, expected))
      reportProjection(".gpkg layer", "GPKG");
  }
  std::int64_t recordCount() override { return reader_.count(); }
  void rewind() override { reader_.rewind(); }
  bool next(GIS_OBJECT_TYPE& object, GisRecord& record) override {
    return reader_.next(object, record);
  }
  void close() override {}
  const GPKG_TABLE& table() const { return reader_.table(); }

 private:
  FEATURE_READER reader_;
};

// A table for each geometry letter.
class GeoPackageOutput : public LayerOutput {
 public:
  explicit GeoPackageOutput(const LayerRequest& request) {
    tables_.reserve(request.letters.size());
    for (const char& letter : request.letters)
      tables_.emplace_back(openTable(request, GisMode::output, std::string_view(&letter, 1)),
                           letter);
  }

  void writeHeader(const GisHeader& header) override {
    for (FEATURE_WRITER& table : tables_) table.createTable(header);
  }
  void write(const GIS_OBJECT_TYPE& object, const GisRecord& record) override {
    forTablesOf(object.kind, [&](FEATURE_WRITER& table) { table.write(object, record); });
  }
  void flush() override {
    const bool good = finish();
    commit();
    if (!good) failRun();
  }
  const GPKG_TABLE* table(std::size_t number) const {
    return number >= 1 && number <= tables_.size() ? &tables_[number - 1].table() : nullptr;
  }
  void commit() {
    for (FEATURE_WRITER& table : tables_) table.describe();
    if (!tables_.empty()) tables_.front().commit();
  }
  void close() override {
    if (outputsAreGivenUp()) return;
    const bool good = finish();
    for (FEATURE_WRITER& table : tables_) table.close();
    if (!good) failRun();
  }

 private:
  bool finish() {
    bool good = true;
    for (FEATURE_WRITER& table : tables_) good = table.finish() && good;
    return good;
  }

  template <typename Write>
  void forTablesOf(GisKind kind, Write write) {
    const char letter = gisLetter(kind);
    bool isWritten = false;
    for (FEATURE_WRITER& table : tables_) {
      if (kind != GisKind::none && table.letter() != letter) continue;
      write(table);
      isWritten = true;
    }
    if (!isWritten)
      failRun(
          joined("ERROR 0350 - Trying to write a GPKG object that is not yet supported.  Please "
                 "contact ",
                 supportAddress, "."),
          joined("             ", gisKindName(kind)));
  }

  std::vector<FEATURE_WRITER> tables_;
};

GeoPackageOutput* outputOf(int gisID) { return dynamic_cast<GeoPackageOutput*>(gisOutput(gisID)); }

}  // namespace

std::unique_ptr<LayerInput> openGeoPackageInput(const LayerRequest& request) {
  return std::make_unique<GeoPackageInput>(request);
}

std::unique_ptr<LayerOutput> openGeoPackageOutput(const LayerRequest& request) {
  return std::make_unique<GeoPackageOutput>(request);
}

LayerReference gpkgTableSource(int gisID, std::size_t number) {
  const GPKG_TABLE* table = nullptr;
  if (const GeoPackageOutput* output = outputOf(gisID)) table = output->table(number);
  const auto* input = dynamic_cast<const GeoPackageInput*>(gisInput(gisID));
  if (input && number == 1) table = &input->table();
  return table ? table->reference() : LayerReference{};
}

void gisCommitTransaction(int gisID) {
  if (GeoPackageOutput* output = outputOf(gisID)) output->commit();
}

void gisWriteSpatialIndexes() {
  for (int gisID = 1; gisID <= handleCount; ++gisID)
    if (GeoPackageOutput* output = outputOf(gisID)) output->flush();
}

}  // namespace vortan
