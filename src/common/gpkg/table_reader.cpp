/*
 * Turns the rows of a table or view into objects and records, in the order of a key. The
 * constructor prepares the parts of the SQL once, and next() runs a query made of them, decodes
 * the geometry and then adds the attributes. The key of the last row is the shared state: a query
 * that was ended goes on behind it, and messages are held back by it. What the objects could not
 * take over is gathered in flags for lost().
 */
#include "common/gpkg/table_reader.h"

#include "common/gis/backend.h"
#include "common/gpkg/columns.h"
#include "common/gpkg/geometry.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"

namespace vortan {
namespace {

// A region with more parts ends the reading with an error; it is not passed over like an invalid
// geometry.
constexpr std::size_t mostRings = 10'000;
constexpr std::string_view selecting = "ERROR 0636 - selecting attributes from [1] ";

}  // namespace

FeatureTableReader::FeatureTableReader(std::unique_ptr<GPKG_TABLE> table)
    : table_(std::move(table)) {
  gpkgStep(selecting, *table_, [&] {
    fields_ = gpkgTableColumns(*table_);
    source_ = sqliteName(table_->name);
    order_ = sqliteName(table_->keyColumn);
    // Going on behind the last row needs a key that is unique and ascending, so the rows are
    // numbered here.
    if (table_->isView || table_->keyColumn.empty()) {
      // The first column of a view may hold the same number several times, or none.
      source_ = joined("(SELECT row_number() OVER () AS row_number, * FROM ", source_, ")");
      order_ = "row_number";
    }
    // The order counts: next() and decode() take the key from column 0, the geometry from 1 and
    // the attributes from 2 on.
    columns_ = joined(order_, ", ", sqliteName(table_->geometryColumn));
    for (const GisField& field : fields_) columns_ += ", " + gpkgSelectedValue(field);
  });
}

std::string FeatureTableReader::letters() const {
  return gpkgStep(selecting, *table_, [&]() -> std::string {
    const std::string type = table_->connection().queryText(
        "SELECT geometry_type_name FROM gpkg_geometry_columns WHERE table_name = ? COLLATE NOCASE",
        table_->name);
    // A part of the name is enough, so MULTIPOLYGON gives "R" as POLYGON does. A plain GEOMETRY
    // matches none and gives an empty text.
    if (strContainsNoCase(type, "POINT")) return "P";
    if (strContainsNoCase(type, "LINESTRING")) return "L";
    if (strContainsNoCase(type, "POLYGON")) return "R";
    return {};
  });
}

// Counts all rows, also those that next() passes over, so it may exceed the number of objects
// read.
std::int64_t FeatureTableReader::count() const {
  return gpkgStep(selecting, *table_, [&] {
    return table_->connection().queryInteger("SELECT COUNT(*) FROM " + sqliteName(table_->name));
  });
}

// Without a key the next query starts at the first row. The flags of lost() and the last reported
// key stay.
void FeatureTableReader::rewind() {
  query_ = {};
  key_.reset();
}

// After key 41 the query asks for keys > 41; without a key there is no condition and nothing to
// bind.
void FeatureTableReader::startQuery() {
  const std::string behind = key_ ? joined(" WHERE ", order_, " > ?") : "";
  query_ = SQLITE_STATEMENT(table_->connection(), joined("SELECT ", columns_, " FROM ", source_,
                                                         behind, " ORDER BY ", order_));
  if (key_) query_.bind(1, *key_);
}

bool FeatureTableReader::next(GIS_OBJECT_TYPE& object, GisRecord& record) {
  return gpkgStep(selecting, *table_, [&] {
    do {
      // An output in the same file may have ended the query: it goes on behind the last row.
      if (!query_.isRunning()) startQuery();
      if (!query_.step()) return false;
      // Set before decoding, because the messages of decode() name this key.
      key_ = query_.integer(0);
    } while (!decode(object));
    kept_.clear();
    for (std::size_t i = 0; i < fields_.size(); ++i) {
      const int column = static_cast<int>(i) + 2;
      record.add(gpkgValue(fields_[i].type, query_, column, kept_, hasLineEnds_));
      // The value just added is read back by its index, so the record has to be empty when it
      // comes in. A blob that became no value counts as a lost picture.
      if (record[i].isNone() && query_.type(column) == SQLITE_STATEMENT::Type::blob)
        hasPictures_ = true;
    }
    return true;
  });
}

std::vector<std::string_view> FeatureTableReader::lost() const {
  std::vector<std::string_view> things;
  if (hasHeights_) things.emplace_back("heights");
  if (hasMeasures_) things.emplace_back("measures");
  if (hasPictures_) things.emplace_back("pictures");
  if (hasLineEnds_) things.push_back(lineEndsOfTexts);
  return things;
}

void FeatureTableReader::reportSkipped() { report("WARNING 0646 - input geometry may be empty"); }

// False makes next() try the following row. An empty geometry gives true: the row still has its
// attributes, and the caller may call reportSkipped().
bool FeatureTableReader::decode(GIS_OBJECT_TYPE& object) {
  using Result = GpkgDecoded::Result;
  gisInitialiseObject(object);  // the row before may have left half an object
  const GPKG_BLOB blob = query_.blob(1);
  const GpkgDecoded decoded =
      blob.empty() ? GpkgDecoded{Result::empty} : gpkgDecodeGeometry(blob, object);
  switch (decoded.result) {
    case Result::read:
      break;
    case Result::empty:
      return true;
    case Result::invalid:
      report("ERROR 2089 - Object ignored. Object has an empty or invalid geometry.");
      return false;
    case Result::unsupported:
      failUnsupported(decoded.type);
  }
  hasHeights_ = hasHeights_ || decoded.hasHeights;
  hasMeasures_ = hasMeasures_ || decoded.hasMeasures;
  if (!decoded.isWhole) report("WARNING 2089 - Part of object ignored. It has too few points.");
  if (object.kind == GisKind::region && object.partCount() > mostRings)
    throw GpkgError(
        joined("ERROR 0422 - Exceeded maximum number of regions within a polygon.  Limit is ",
               strFromInt(mostRings)));
  return true;
}

void FeatureTableReader::failUnsupported(int type) const {
  // Type 7 is tested first, as it is below 15 too. Type 10 would get the advice for curves, 15 and
  // above the one for surfaces.
  constexpr int collection = 7, firstSurface = 15;
  throw GpkgError(
      joined("ERROR 0646 - Geometry type not supported yet for geopackages: ", gpkgTypeName(type),
             "\nfid: ", strFromInt(*key_), " - ", table_->title(),
             "\n   This makes a copy that can be read: ogr2ogr ",
             type == collection    ? "-unsetFid -explodecollections"
             : type < firstSurface ? "-nlt CONVERT_TO_LINEAR"
                                   : "-nlt MULTIPOLYGON",
             " copy.gpkg \"", table_->database->fileName(), "\" \"", table_->name, "\""));
}

// Reading a layer twice doesn't repeat the message.
void FeatureTableReader::report(std::string_view text) {
  // Keys ascend, so after a message for key 12 a second pass is silent up to 12 and speaks again
  // from 13. A second message for the same row is dropped too.
  if (reported_ && *key_ <= *reported_) return;
  reported_ = key_;
  msgWrite(1, joined(text, " - fid: ", strFromInt(*key_), " - ", table_->reference().text()));
}

}  // namespace vortan
