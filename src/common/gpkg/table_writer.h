// Writes one feature table: a key, the geometry and the attributes of each object.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"
#include "common/gpkg/geometry.h"
#include "common/gpkg/rtree.h"
#include "common/gpkg/table.h"
#include "common/sqlite/create_table.h"

namespace vortan {

// Every failure is thrown as GpkgError.
class FeatureTableWriter {
 public:
  FeatureTableWriter(std::unique_ptr<GPKG_TABLE> table, char letter);

  char letter() const { return letter_; }
  const GPKG_TABLE& table() const { return *table_; }
  void writeHeader(const GisHeader& header);
  // The table is made with its first object: until then an older one stays.
  bool isMade() const { return !declaration_.empty(); }
  void make();
  // Whether one without objects does no harm: no other has its name, or an earlier result with the
  // same columns.
  bool mayBeEmpty() const;
  void write(const GIS_OBJECT_TYPE& object, const GisRecord& record);
  // Brings what the file says of the table up to date, so that it can be read. More may follow,
  // but an index has to be built anew then.
  void makeReadable(bool withIndex);
  void close();

 private:
  std::vector<SQLITE_COLUMN> columns() const;
  bool hasColumns(const std::vector<std::string>& older) const;  // or there was no older table
  GpkgType tableType() const;
  void correctDeclaration();
  void buildIndex();

  std::unique_ptr<GPKG_TABLE> table_;
  char letter_;
  std::vector<GisField> fields_;
  GisProjection projection_;
  std::string declaration_;
  SQLITE_STATEMENT insert_;
  std::vector<std::string> buffers_;  // for each field
  GIS_OBJECT_TYPE rest_;
  std::vector<std::byte> blob_;
  std::int64_t count_ = 0;
  unsigned types_ = 0;  // a bit for each geometry type written
  Box extent_;
  RTreeBuilder boxes_;
  bool hasTriggers_ = false;
};

}  // namespace vortan
