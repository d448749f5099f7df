/*
 * Adds SQL functions to a connection that tell the bounds of a geometry blob and whether it is
 * empty. The callbacks get their box from gpkgBlobBox(), and registration goes through one list of
 * names and callbacks. The result stays NULL when the argument isn't a blob.
 */
#include "common/gpkg/functions.h"

#include <sqlite3.h>

#include "common/gpkg/geometry.h"

namespace vortan {
namespace {

bool boxOf(sqlite3_value* value, Box& box) {
  const auto* bytes = static_cast<const std::byte*>(sqlite3_value_blob(value));
  return gpkgBlobBox({bytes, static_cast<std::size_t>(sqlite3_value_bytes(value))}, box);
}

// These are called by the library, so nothing may be thrown.
void stIsEmpty(sqlite3_context* context, int, sqlite3_value** values) noexcept {
  Box box;
  // A blob that can't be read also counts as empty, because boxOf() gives false for both.
  if (sqlite3_value_type(values[0]) == SQLITE_BLOB)
    sqlite3_result_int(context, !boxOf(values[0], box));
}

// The side is a template argument, so one body serves four SQL functions. Without a box the result
// is NULL.
template <double Box::*side>
void stSide(sqlite3_context* context, int, sqlite3_value** values) noexcept {
  Box box;
  if (sqlite3_value_type(values[0]) == SQLITE_BLOB && boxOf(values[0], box))
    sqlite3_result_double(context, box.*side);
}

struct Function {
  const char* name;
  void (*call)(sqlite3_context*, int, sqlite3_value**) noexcept;
};
constexpr Function functions[] = {{"ST_IsEmpty", stIsEmpty},
                                  {"ST_MinX", stSide<&Box::minX>},
                                  {"ST_MaxX", stSide<&Box::maxX>},
                                  {"ST_MinY", stSide<&Box::minY>},
                                  {"ST_MaxY", stSide<&Box::maxY>}};

}  // namespace

void sqliteRegisterGpkgFunctions(const SQLITE_DATABASE& database) {
  for (const Function& function : functions) {
    if (sqlite3_create_function(database.connection(), function.name, 1,
                                SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, function.call, nullptr,
                                nullptr) != SQLITE_OK)
      throw SqliteError(sqlite3_errmsg(database.connection()));
  }
}

}  // namespace vortan
