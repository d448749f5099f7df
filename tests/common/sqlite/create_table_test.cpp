#include "common/sqlite/create_table.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(SqliteCreateTable, NumbersNamesThatAreTaken) {
  std::vector<SQLITE_COLUMN> columns;
  for (const char* name : {"fid", "a", "A", "b", "a"})
    columns.push_back({.name = name, .type = "TEXT"});
  sqliteMakeNamesUnique(columns);
  std::string names;
  for (const SQLITE_COLUMN& column : columns) names += column.name + " ";
  EXPECT_EQ(names, "fid a A_1 b a_1_2 ");
}

}  // namespace vortan
