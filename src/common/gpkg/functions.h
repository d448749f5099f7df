// The SQL functions that the triggers of a spatial index call: ST_IsEmpty, ST_MinX, ST_MaxX,
// ST_MinY and ST_MaxY of a geometry blob.
#pragma once

#include "common/sqlite/database.h"

namespace vortan {

void sqliteRegisterGpkgFunctions(const SQLITE_DATABASE& database);

}  // namespace vortan
