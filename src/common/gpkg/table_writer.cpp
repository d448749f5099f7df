/*
 * Writes objects as rows of a table that is created only when the first of them arrives.
 * writeHeader() has to come before that, since the fields shape both the declaration and the
 * insert statement. While rows are written, the geometry types, the extent and the boxes are
 * collected; makeReadable() turns them into the final declaration, the metadata and the spatial
 * index. close() does this for the last time and then closes the table.
 */
#include "common/gpkg/table_writer.h"

#include <algorithm>
#include <bit>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/gis/backend.h"
#include "common/gis/record.h"
#include "common/gpkg/columns.h"
#include "common/gpkg/metadata.h"
#include "common/gpkg/spatial_index.h"
#include "common/messages/messages.h"

namespace vortan {
namespace {

// What a table holds as long as nothing else was written to it.
GpkgType usualType(char letter) {
  return letter == 'P' ? GpkgType::point : letter == 'L' ? GpkgType::lineString : GpkgType::polygon;
}

}  // namespace

FeatureTableWriter::FeatureTableWriter(std::unique_ptr<GPKG_TABLE> table, char letter)
    : table_(std::move(table)), letter_(letter) {}

// Key and geometry come first and the fields follow in their order; the insert statement has no
// column names and relies on that.
std::vector<SQLITE_COLUMN> FeatureTableWriter::columns() const {
  std::vector<SQLITE_COLUMN> columns = {
      {.name = table_->keyColumn, .type = "INTEGER", .primaryKey = true, .notNull = true},
      {.name = table_->geometryColumn, .type = std::string(gpkgTypeName(tableType()))}};
  for (const GisField& field : fields_)
    columns.push_back({.name = field.name, .type = gpkgTypeOf(field)});
  sqliteMakeNamesUnique(columns);
  return columns;
}

// Each type written sets the bit of its number. With type 6 alone types_ is 64, whose six trailing
// zeros give 6 back; with 3 and 6 it is 72, which has two bits, so the general type is declared.
GpkgType FeatureTableWriter::tableType() const {
  if (types_ == 0) return usualType(letter_);
  return std::has_single_bit(types_) ? static_cast<GpkgType>(std::countr_zero(types_))
                                     : GpkgType::geometry;
}

void FeatureTableWriter::writeHeader(const GisHeader& header) {
  // Fields are appended, so a second header would add its columns to those of the first.
  for (const GisField& field : header.fields) fields_.push_back(gpkgStoredField(field));
  buffers_.resize(fields_.size());
  projection_ = header.projection;
}

bool FeatureTableWriter::hasColumns(const std::vector<std::string>& older) const {
  // Names are compared in their order, types are not.
  return older.empty() || std::ranges::equal(older, columns(), {}, {}, &SQLITE_COLUMN::name);
}

bool FeatureTableWriter::mayBeEmpty() const {
  return gpkgMayReplaceTable(*table_) && hasColumns(gpkgColumnNames(*table_));
}

void FeatureTableWriter::make() {
  const SQLITE_DATABASE& connection = table_->connection();
  // This comes first because it may give the table another name, which the declaration, the insert
  // statement and the messages then use.
  if (!hasColumns(gpkgReplaceTable(*table_)))
    msgWrite(
        1, joined("WARNING - The layer \"", table_->name, "\" had other columns. It is replaced."),
        joined("          To keep several layers in a file, name them: -out \"",
               pathFileName(table_->database->fileName()), " >> roads\""));
  gpkgStep("ERROR 0636 - Creating Table ", *table_, [&] {
    // From here on isMade() is true.
    declaration_ = sqliteCreateTable(table_->name, columns());
    connection.execute(declaration_);
    // Key and geometry take the first two places; three fields make five in all.
    std::string values = "?, ?";
    for (std::size_t i = 0; i < fields_.size(); ++i) values += ", ?";
    insert_ = SQLITE_STATEMENT(
        connection, joined("INSERT INTO ", sqliteName(table_->name), " VALUES (", values, ")"));
  });
  // Needed before the first geometry is encoded, because the number is stored in its blob.
  gpkgStep("ERROR 0636 - Writing geopackage projection for ", *table_,
           [&] { table_->srsId = gpkgProjectionId(connection, projection_); });
}

void FeatureTableWriter::write(const GIS_OBJECT_TYPE& object, const GisRecord& record) {
  if (!isMade()) {
    // This ends the queries that run in the file, and texts of the record may be theirs.
    KeptTexts texts;
    const GisRecord kept = texts.add(record);
    make();
    // The table is made now, so the second call goes straight on to the row, with the copied
    // record.
    return write(object, kept);
  }
  Box box;
  blob_.clear();
  // Without usable parts the blob stays empty: the row gets a null geometry, and the types and the
  // extent don't change.
  if (const GIS_OBJECT_TYPE& shape = gisUsableParts(object, rest_); !shape.points.empty()) {
    const GpkgType type = gpkgEncodeGeometry(shape, table_->srsId, blob_, box, extent_);
    types_ |= 1u << static_cast<unsigned>(type);
  }
  gpkgStep("ERROR 0636 - writing attributes to geopackage: ", *table_, [&] {
    // Triggers are there if makeReadable() built an index earlier. They go before the first new
    // row, and the next call with an index builds it anew from all boxes.
    if (hasTriggers_) gpkgDropSpatialIndex(*table_);
    hasTriggers_ = false;
    // The keys run 1, 2, 3 and so on, and the same number goes with the box into the index.
    insert_.bind(1, ++count_);
    if (blob_.empty())
      insert_.bind(2, nullptr);
    else
      insert_.bind(2, GPKG_BLOB(blob_));
    // Parameters count from 1 and two are taken, so field 0 is bound to 3.
    for (std::size_t i = 0; i < fields_.size(); ++i)
      gpkgBindValue(insert_, static_cast<int>(i) + 3, fields_[i], record[i], buffers_[i]);
    insert_.run();
  });
  boxes_.add(count_, box);
}

// Other programs rely on the type of the geometry and the widths of texts that the table declares.
// Both are known for certain only when everything is written.
void FeatureTableWriter::correctDeclaration() {
  const std::string corrected = sqliteCreateTable(table_->name, columns());
  if (corrected == declaration_) return;
  const SQLITE_DATABASE& connection = table_->connection();
  // SQLite refuses to change sqlite_master without this. Only the text of the declaration is
  // replaced, the rows stay as they are, so the number and order of the columns must not differ.
  connection.execute("PRAGMA writable_schema = ON");
  connection.execute("UPDATE sqlite_master SET sql = ? WHERE type = 'table' AND name = ?",
                     corrected, table_->name);
  // Ends the permission and makes SQLite read the schema again.
  connection.execute("PRAGMA writable_schema = RESET");
  declaration_ = corrected;
}

// The rows are worth more than their index: they stay when it fails. The ERROR makes the run fail.
void FeatureTableWriter::buildIndex() {
  const SQLITE_DATABASE& connection = table_->connection();
  // Lets a failed index be undone without the rows written before it.
  connection.execute("SAVEPOINT spatial_index");
  bool hasIndex = true;
  try {
    gpkgWriteSpatialIndex(*table_, boxes_);
  } catch (const SqliteError& error) {
    if (!connection.inTransaction()) throw;  // a full disk: nothing is left of the table
    msgWrite(1,
             joined("ERROR 0667 - writing bulk RTree for ", table_->title(), " - ", error.what()));
    // This undoes the changes but leaves the savepoint open, so the release below is needed in
    // both cases.
    connection.execute("ROLLBACK TO spatial_index");
    hasIndex = false;
  }
  connection.execute("RELEASE spatial_index");
  gpkgCreateSpatialIndexTriggers(*table_, hasIndex);
  // Also set when the index failed: it is not tried again until another row has been written.
  hasTriggers_ = true;
}

void FeatureTableWriter::makeReadable(bool withIndex) {
  gpkgStep("ERROR 0636 - completing table in geopackage: ", *table_, [&] {
    correctDeclaration();
    gpkgWriteGPKGContents(*table_, extent_);
    gpkgWriteGeometryColumns(*table_, gpkgTypeName(tableType()));
    gpkgWriteOgrContents(*table_, count_);
    if (withIndex && !hasTriggers_) buildIndex();
  });
}

void FeatureTableWriter::close() {
  // The table is left unclosed on purpose: its destructor then gives up the output.
  if (outputsAreGivenUp()) return;
  if (isMade()) makeReadable(true);
  // The statement is let go first, as it belongs to the connection that closing the table may end.
  insert_ = {};
  gpkgCloseTable(*table_);
}

}  // namespace vortan
