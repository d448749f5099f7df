#include "common/sqlite/create_table.h"

#include <algorithm>
#include <set>

#include "common/sqlite/database.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// The names of the columns that are chosen: "(a, b)".
template <typename Choice>
std::string namesOf(std::span<const SQLITE_COLUMN> columns, Choice choice) {
  std::string names;
  for (const SQLITE_COLUMN& column : columns)
    if (choice(column)) names += joined(names.empty() ? "(" : ", ", sqliteName(column.name));
  return names + ")";
}

}  // namespace

void sqliteMakeNamesUnique(std::vector<SQLITE_COLUMN>& columns) {
  std::set<std::string> taken;
  for (SQLITE_COLUMN& column : columns)
    for (int number = 1; !taken.insert(strUpper(column.name)).second; ++number)
      column.name += joined("_", std::to_string(number));
}

std::string sqliteCreateTable(std::string_view table, std::span<const SQLITE_COLUMN> columns) {
  const auto isKey = [](const SQLITE_COLUMN& column) { return column.primaryKey; };
  const bool hasJointKey = std::ranges::count_if(columns, isKey) > 1;

  std::string sql = joined("CREATE TABLE ", sqliteName(table), " (");
  for (const SQLITE_COLUMN& column : columns) {
    if (&column != &columns.front()) sql += ", ";
    sql += joined(sqliteName(column.name), " ", column.type);
    if (column.notNull) sql += " NOT NULL";
    if (column.unique) sql += " UNIQUE";
    if (column.primaryKey && !hasJointKey) sql += " PRIMARY KEY";
    if (!column.defaultValue.empty()) sql += joined(" DEFAULT ", column.defaultValue);
  }
  if (hasJointKey) sql += joined(", PRIMARY KEY ", namesOf(columns, isKey));
  for (const SQLITE_COLUMN& column : columns)
    if (!column.foreignKey.empty())
      sql += joined(", FOREIGN KEY (", sqliteName(column.name), ") ", column.foreignKey);
  std::set<int> groups;
  for (const SQLITE_COLUMN& column : columns) groups.insert(column.uniqueGroup);
  groups.erase(0);
  for (const int group : groups)
    sql += joined(", UNIQUE ", namesOf(columns, [&](const SQLITE_COLUMN& column) {
                    return column.uniqueGroup == group;
                  }));
  return sql + ")";
}

}  // namespace vortan
