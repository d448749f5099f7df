#include "common/sqlite/create_table.h"

#include <set>

#include "common/sqlite/database.h"
#include "common/text/text.h"

namespace vortan {

void sqliteMakeNamesUnique(std::vector<SQLITE_COLUMN>& columns) {
  std::set<std::string> taken;
  for (SQLITE_COLUMN& column : columns)
    for (int number = 1; !taken.insert(strUpper(column.name)).second; ++number)
      column.name += joined("_", std::to_string(number));
}

std::string sqliteCreateTable(std::string_view table, std::span<const SQLITE_COLUMN> columns) {
  std::string list;
  for (const SQLITE_COLUMN& column : columns)
    list += joined(list.empty() ? "" : ", ", sqliteName(column.name), " ", column.type);
  return joined("CREATE TABLE ", sqliteName(table), " (", list, ")");
}

}  // namespace vortan
