#include "common/gpkg/feature_reader.h"

#include <limits>

#include "common/files/run.h"
#include "common/gpkg/columns.h"
#include "common/gpkg/geometry.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::size_t mostRings = 10'000;
constexpr std::int64_t beforeFirst = std::numeric_limits<std::int64_t>::min();

template <typename Step>
auto run(const GPKG_TABLE& table, Step step) {
  try {
    return step();
  } catch (const SqliteError& error) {
    gpkgReport(joined("ERROR 0636 - selecting attributes from [1] ", table.title(), " : "), error);
    failRun();
  }
}

}  // namespace

FEATURE_READER::FEATURE_READER(std::unique_ptr<GPKG_TABLE> table)
    : table_(std::move(table)), key_(beforeFirst), lastKey_(beforeFirst), reported_(beforeFirst) {
  run(*table_, [&] {
    const SQLITE_DATABASE& connection = table_->connection();
    fields_ = gpkgTableColumns(*table_);
    source_ = sqliteName(table_->name);
    order_ = sqliteName(table_->keyColumn);
    if (table_->isView) {
      // Its first column may hold the same number several times, or none.
      source_ = joined("(SELECT row_number() OVER () AS row_number, * FROM ", source_, ")");
      order_ = "row_number";
    }
    columns_ = joined(order_, ", ", sqliteName(table_->geometryColumn));
    for (const GisField& field : fields_) columns_ += ", " + sqliteName(field.name);
    SQLITE_STATEMENT last(connection, joined("SELECT max(", order_, ") FROM ", source_));
    if (last.step() && last.type(0) == SQLITE_STATEMENT::Type::integer) lastKey_ = last.integer(0);
  });
}

std::string FEATURE_READER::letters() const {
  return run(*table_, [&]() -> std::string {
    const std::string type = table_->connection().queryText(
        "SELECT geometry_type_name FROM gpkg_geometry_columns WHERE table_name = ? COLLATE NOCASE",
        table_->name);
    if (strContainsNoCase(type, "POINT")) return "P";
    if (strContainsNoCase(type, "LINESTRING")) return "L";
    if (strContainsNoCase(type, "POLYGON")) return "R";
    return {};
  });
}

std::int64_t FEATURE_READER::count() const {
  return run(*table_, [&] {
    return table_->connection().queryInteger("SELECT COUNT(*) FROM " + sqliteName(table_->name));
  });
}

void FEATURE_READER::rewind() {
  query_ = {};
  key_ = beforeFirst;
}

void FEATURE_READER::startQuery(std::string_view comparison) {
  query_ = SQLITE_STATEMENT(table_->connection(),
                            joined("SELECT ", columns_, " FROM ", source_, " WHERE ", order_,
                                   comparison, "? ORDER BY ", order_));
  query_.bind(1, key_);
}

// An output in the same file may have ended the query: it goes on behind the last key.
bool FEATURE_READER::step() {
  if (key_ == beforeFirst)
    startQuery(" >= ");
  else if (!query_.isRunning())
    startQuery(" > ");
  if (!query_.step()) return false;
  key_ = query_.integer(0);
  return true;
}

bool FEATURE_READER::next(GIS_OBJECT_TYPE& object, GisRecord& record) {
  return run(*table_, [&] {
    while (key_ < lastKey_ && step()) {
      if (!decode(object)) continue;
      kept_.clear();
      for (std::size_t i = 0; i < fields_.size(); ++i)
        record.add(gpkgValue(fields_[i].type, query_, static_cast<int>(i) + 2, kept_));
      return true;
    }
    key_ = lastKey_;
    return false;
  });
}

bool FEATURE_READER::decode(GIS_OBJECT_TYPE& object) {
  using Result = GPKG_DECODED::Result;
  const GPKG_BLOB blob = query_.blob(1);
  const GPKG_DECODED decoded =
      blob.empty() ? GPKG_DECODED{Result::empty} : gpkgDecodeGeometry(blob, object);
  if (decoded.result == Result::read) {
    if (object.partCount() <= mostRings || object.kind != GisKind::region) return true;
    failRun(
        joined("ERROR 0422 - Exceeded maximum number of regions within a polygon.  "
               "Limit is ",
               strFromInt(mostRings)));
  }
  if (decoded.result == Result::unsupported)
    failRun(joined("ERROR 0646 - Geometry type not supported yet for geopackages: ",
                   strFromInt(decoded.type)),
            joined("fid: ", strFromInt(key_), " - ", table_->title()));
  if (key_ <= reported_) return false;
  reported_ = key_;
  const std::string place =
      joined("fid: ", strFromInt(key_), " - ", table_->database->fileName(), " >> ", table_->name);
  if (decoded.result == Result::empty)
    msgWrite(1, "WARNING 0646 - input geometry may be empty - " + place);
  else
    msgWrite(1, "ERROR 2089 - Object ignored. Object has an empty or invalid geometry.", place);
  return false;
}

}  // namespace vortan
