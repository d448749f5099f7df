// Reads a feature table in the order of its keys, a view in its own order.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/gis/layer.h"
#include "common/gis/record.h"
#include "common/gpkg/table.h"

namespace vortan {

// Every failure is reported and ends the run.
class FEATURE_READER {
 public:
  explicit FEATURE_READER(std::unique_ptr<GPKG_TABLE> table);

  const GPKG_TABLE& table() const { return *table_; }
  const std::vector<GisField>& fields() const { return fields_; }
  // As far as the table declares it: "P", "L" or "R".
  std::string letters() const;
  std::int64_t count() const;

  void rewind();
  // Rows without a geometry that can be used are passed over with a message.
  bool next(GIS_OBJECT_TYPE& object, GisRecord& record);

 private:
  bool step();
  bool decode(GIS_OBJECT_TYPE& object);
  void startQuery(std::string_view comparison);

  std::unique_ptr<GPKG_TABLE> table_;
  std::vector<GisField> fields_;
  std::string source_, order_, columns_;  // as SQL
  SQLITE_STATEMENT query_;
  KeptTexts kept_;
  std::int64_t key_, lastKey_;
  std::int64_t reported_;  // the last key that a message named: reading twice doesn't repeat it
};

}  // namespace vortan
