/*
 * Writes objects as rows of one GeoPackage table and brings the file's metadata into line with
 * them. createTable() must come first, because it prepares the insert that write() binds and runs.
 * While rows go in, the writer gathers the geometry types, the extent, the number of rows and a
 * box for each key; describe() and finish() turn these into the final declaration, the metadata
 * rows and the spatial index. Rows may still follow finish(), which then has to be called again.
 */
#include "common/gpkg/feature_writer.h"

#include <algorithm>
#include <bit>

#include "common/files/run.h"
#include "common/gpkg/columns.h"
#include "common/gpkg/metadata.h"
#include "common/gpkg/spatial_index.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// What a table holds as long as nothing else was written to it.
GPKG_TYPE usualType(char letter) {
  // A letter other than P and L counts as a polygon.
  return letter == 'P'   ? GPKG_TYPE::point
         : letter == 'L' ? GPKG_TYPE::lineString
                         : GPKG_TYPE::polygon;
}

// Counts the characters of UTF-8 text by passing over continuation bytes, which have the form
// 10xxxxxx. "é" is the bytes C3 A9; only C3 counts, so the result is 1.
int characterCount(std::string_view text) {
  return static_cast<int>(
      std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

}  // namespace

// Runs a step and turns a SqliteError into a message that names the table, then ends the run.
// Other exceptions pass through.
template <typename Step>
void FEATURE_WRITER::run(std::string_view message, Step step) const {
  try {
    step();
  } catch (const SqliteError& error) {
    gpkgReport(joined(message, table_->title(), " - "), error);
    failRun();
  }
}

FEATURE_WRITER::FEATURE_WRITER(std::unique_ptr<GPKG_TABLE> table, char letter)
    : table_(std::move(table)), letter_(letter) {}

std::vector<SQLITE_COLUMN> FEATURE_WRITER::columns() const {
  // The order matters: the insert names no columns, so key, geometry and fields must stand where
  // write() binds them, at 1, 2 and from 3 on.
  std::vector<SQLITE_COLUMN> columns = {
      {.name = table_->keyColumn, .type = "INTEGER", .primaryKey = true, .notNull = true},
      {.name = table_->geometryColumn, .type = std::string(gpkgTypeName(tableType()))}};
  for (const GisField& field : fields_)
    columns.push_back({.name = field.name, .type = gpkgTypeOf(field)});
  sqliteMakeNamesUnique(columns);
  return columns;
}

GPKG_TYPE FEATURE_WRITER::tableType() const {
  // Bit n stands for type n. Lines alone set bit 2, value 4, and give lineString; lines and
  // multi-lines together set 4 + 32 = 36, two bits, so only the general geometry type fits both.
  if (types_ == 0) return usualType(letter_);
  return std::has_single_bit(types_) ? static_cast<GPKG_TYPE>(std::countr_zero(types_))
                                     : GPKG_TYPE::geometry;
}

void FEATURE_WRITER::createTable(const GisHeader& header) {
  const SQLITE_DATABASE& connection = table_->connection();
  for (const GisField& field : header.fields) fields_.push_back(gpkgStoredField(field));
  buffers_.resize(fields_.size());
  run("ERROR 0636- Deleting Table ", [&] {
    gpkgRemoveTable(connection, table_->name);
    gpkgCheckInputs(*table_->database);
  });
  run("ERROR 0636 - Creating Table ", [&] {
    declaration_ = sqliteCreateTable(table_->name, columns());
    connection.execute(declaration_);
    // The first two places are for the key and the geometry; three fields make five in all.
    std::string values = "?, ?";
    for (std::size_t i = 0; i < fields_.size(); ++i) values += ", ?";
    insert_ = SQLITE_STATEMENT(
        connection, joined("INSERT INTO ", sqliteName(table_->name), " VALUES (", values, ")"));
  });
  // The id has to be known before the first write(), which puts it into the header of each blob.
  run("ERROR 0636 - Writing geopackage projection for ",
      [&] { table_->srsId = gpkgProjectionId(connection, header.projection); });
}

void FEATURE_WRITER::write(const GIS_OBJECT_TYPE& object, const GisRecord& record) {
  GPKG_BOX box;
  blob_.clear();
  // An object without geometry leaves the blob empty, and its row gets NULL in the geometry
  // column.
  if (object.kind != GisKind::none && !object.points.empty()) {
    const GPKG_TYPE type = gpkgEncodeGeometry(object, table_->srsId, blob_, box, extent_);
    types_ |= 1u << static_cast<unsigned>(type);
  }
  run("ERROR 0636 - writing attributes to geopackage: ", [&] {
    // Rows that follow a finish() make its index out of date. It is dropped once, before the first
    // of them, and clearing the flag lets the next finish() build it anew.
    if (isFinished_) gpkgDropSpatialIndex(*table_);
    isFinished_ = false;
    insert_.bind(1, ++count_);
    if (blob_.empty())
      insert_.bind(2, nullptr);
    else
      insert_.bind(2, GPKG_BLOB(blob_));
    for (std::size_t i = 0; i < fields_.size(); ++i) {
      GisField& field = fields_[i];
      if (field.type == GisFieldType::character && field.width > 0) {
        const std::string_view text = record[i].text(buffers_[i]);
        // A text never has more characters than bytes, so characters are counted only when the
        // bytes exceed the width. "Köln" has 5 bytes but 4 characters: a width of 4 passes this
        // test and still stays 4.
        if (text.size() > static_cast<std::size_t>(field.width))
          field.width = std::max(field.width, characterCount(text));
      }
      gpkgBindValue(insert_, static_cast<int>(i) + 3, field.type, record[i], buffers_[i]);
    }
    insert_.run();
  });
  boxes_.add(count_, box);
}

// Other programs rely on the type of the geometry and the widths of texts that the table declares.
// Both are known for certain only when everything is written.
void FEATURE_WRITER::correctDeclaration() {
  const std::string corrected = sqliteCreateTable(table_->name, columns());
  if (corrected == declaration_) return;
  const SQLITE_DATABASE& connection = table_->connection();
  // The stored CREATE statement is replaced in place, which leaves the rows as they are. RESET
  // ends the write access and makes the connection read the schema again.
  connection.execute("PRAGMA writable_schema = ON");
  connection.execute("UPDATE sqlite_master SET sql = ? WHERE type = 'table' AND name = ?",
                     corrected, table_->name);
  connection.execute("PRAGMA writable_schema = RESET");
  declaration_ = corrected;
}

bool FEATURE_WRITER::buildIndex() {
  const SQLITE_DATABASE& connection = table_->connection();
  // The savepoint lets a failed index be undone without losing the rows written before it.
  connection.execute("SAVEPOINT spatial_index");
  try {
    gpkgWriteSpatialIndex(*table_, boxes_);
    connection.execute("RELEASE spatial_index");
    return true;
  } catch (const SqliteError& error) {
    if (!connection.inTransaction()) throw;  // a full disk: nothing is left of the table
    gpkgReport(joined("ERROR 0667 - writing bulk RTree for ", table_->title(), " - "), error);
    // ROLLBACK TO undoes the changes but leaves the savepoint open, so it must be released as
    // well.
    connection.execute("ROLLBACK TO spatial_index");
    connection.execute("RELEASE spatial_index");
    return false;
  }
}

void FEATURE_WRITER::describe() {
  run("ERROR 0636 - completing table in geopackage: ", [&] {
    correctDeclaration();
    gpkgWriteGPKGContents(*table_, extent_);
    gpkgWriteGeometryColumns(*table_, gpkgTypeName(tableType()));
    gpkgWriteOgrContents(*table_, count_);
  });
}

bool FEATURE_WRITER::finish() {
  if (isFinished_) return true;
  describe();
  bool hasIndex = false;
  run("ERROR 0636 - completing table in geopackage: ", [&] { hasIndex = buildIndex(); });
  run("ERROR 0362 - Creating spatial index triggers: ",
      [&] { gpkgCreateSpatialIndexTriggers(*table_, hasIndex); });
  isFinished_ = true;
  return hasIndex;
}

void FEATURE_WRITER::commit() {
  run("ERROR 0636 - committing to geopackage: ", [&] { table_->database->commit(); });
}

void FEATURE_WRITER::close() {
  // The prepared insert is given up first, since SQLite can't fully close a connection that still
  // has statements.
  insert_ = {};
  run("ERROR 0636 - committing to geopackage: ", [&] { gpkgCloseTable(*table_); });
}

}  // namespace vortan
