// Reads the features of a table or view.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/gis/layer.h"
#include "common/gis/record.h"
#include "common/gpkg/table.h"

namespace vortan {

// Every failure is thrown as GpkgError.
class FeatureTableReader {
 public:
  explicit FeatureTableReader(std::unique_ptr<GPKG_TABLE> table);

  const GPKG_TABLE& table() const { return *table_; }
  const std::vector<GisField>& fields() const { return fields_; }
  // As far as the table declares it: "P", "L" or "R".
  std::string letters() const;
  std::int64_t count() const;

  void rewind();
  // In the order of their keys. Rows with a geometry that can't be used are passed over with a
  // message.
  bool next(GIS_OBJECT_TYPE& object, GisRecord& record);
  std::vector<std::string_view> lost() const;  // of what next() read, as GisHeader has it
  void reportSkipped();                        // the last row, which has no geometry

 private:
  void startQuery();
  bool decode(GIS_OBJECT_TYPE& object);
  [[noreturn]] void failUnsupported(int type) const;
  void report(std::string_view text);

  std::unique_ptr<GPKG_TABLE> table_;
  std::vector<GisField> fields_;
  std::string source_, order_, columns_;  // as SQL
  SQLITE_STATEMENT query_;
  KeptTexts kept_;
  std::optional<std::int64_t> key_;       // of the last row
  std::optional<std::int64_t> reported_;  // the last key that a message named
  bool hasHeights_ = false, hasMeasures_ = false, hasPictures_ = false, hasLineEnds_ = false;
};

}  // namespace vortan
