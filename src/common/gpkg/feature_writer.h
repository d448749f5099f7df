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

// Every failure is reported and ends the run.
class FEATURE_WRITER {
 public:
  FEATURE_WRITER(std::unique_ptr<GPKG_TABLE> table, char letter);

  char letter() const { return letter_; }
  const GPKG_TABLE& table() const { return *table_; }
  void createTable(const GisHeader& header);  // replaces a table of that name
  void write(const GIS_OBJECT_TYPE& object, const GisRecord& record);
  // Brings the entries in the file's other tables up to date, so that the table can be read.
  void describe();
  // Completes the table with its index. More may follow.
  // False after a message: the index couldn't be built, and the table goes without.
  bool finish();
  void commit();
  void close();

 private:
  template <typename Step>
  void run(std::string_view message, Step step) const;
  std::vector<SQLITE_COLUMN> columns() const;
  GPKG_TYPE tableType() const;
  void correctDeclaration();
  bool buildIndex();

  std::unique_ptr<GPKG_TABLE> table_;
  char letter_;
  std::vector<GisField> fields_;
  std::string declaration_;
  SQLITE_STATEMENT insert_;
  std::vector<std::string> buffers_;
  std::vector<std::byte> blob_;
  std::int64_t count_ = 0;
  unsigned types_ = 0;  // a bit for each geometry type written
  GPKG_BOX extent_;
  RTREE_BUILDER boxes_;
  bool isFinished_ = false;
};

}  // namespace vortan
