/*
 * Builds column lists for new SQLite tables and runs the generated SQL against an in-memory
 * database, so SQLite itself judges whether the constraints hold. One test covers the renaming of
 * clashing column names, which works on the list before any SQL is made. The other creates a
 * table, feeds it rows that either fit or break one constraint, and then checks the defaults of
 * the rows that got in.
 */
#include "common/sqlite/create_table.h"

#include <gtest/gtest.h>

#include "common/sqlite/database.h"

namespace vortan {

TEST(SqliteCreateTable, NumbersNamesThatAreTaken) {
  std::vector<SQLITE_COLUMN> columns;
  for (const char* name : {"fid", "a", "A", "b", "a"})
    columns.push_back({.name = name, .type = "TEXT"});
  // Names clash regardless of letter case, so "A" becomes "A_1". The last "a" first becomes "a_1",
  // which now clashes with "A_1", and so ends as "a_1_2".
  sqliteMakeNamesUnique(columns);
  std::string names;
  for (const SQLITE_COLUMN& column : columns) names += column.name + " ";
  EXPECT_EQ(names, "fid a A_1 b a_1_2 ");
}

TEST(SqliteCreateTable, SetsConstraints) {
  const SQLITE_DATABASE database(":memory:", SQLITE_DATABASE::Access::update);
  // SQLite leaves foreign keys unchecked unless the connection asks for them; without this the row
  // with kind 5 would be accepted.
  database.execute("PRAGMA foreign_keys = ON");
  database.execute("CREATE TABLE kinds (id INTEGER PRIMARY KEY)");
  database.execute("INSERT INTO kinds VALUES (1)");
  const std::vector<SQLITE_COLUMN> columns = {
      {.name = "a", .type = "INTEGER", .primaryKey = true, .notNull = true},
      {.name = "b \"x\"", .type = "INTEGER", .primaryKey = true},
      {.name = "c", .type = "TEXT", .unique = true},
      {.name = "d", .type = "INTEGER", .defaultValue = "7"},
      {.name = "e", .type = "INTEGER", .foreignKey = "REFERENCES kinds(id)"},
      {.name = "f", .type = "INTEGER", .uniqueGroup = 1},
      {.name = "g", .type = "INTEGER", .uniqueGroup = 1}};
  database.execute(sqliteCreateTable("the table", columns));
  const struct {
    const char* values;  // of all columns but d
    bool isAccepted;
  } rows[] = {{"1, 1, 'x', 1, 1, 1", true},     {"1, 2, 'y', 1, 1, 2", true},
              {"1, 2, 'z', 1, 1, 3", false},  // the key
              {"NULL, 3, 'z', 1, 1, 3", false}, {"2, 1, 'x', 1, 1, 3", false},
              {"2, 1, 'z', 5, 1, 3", false},  // no such kind
              {"2, 1, 'z', 1, 1, 2", false},  // the group
              {"2, 1, 'z', 1, 2, 2", true}};
  for (const auto& row : rows) {
    bool isAccepted = true;
    try {
      database.execute(std::string("INSERT INTO \"the table\" (a, \"b \"\"x\"\"\", c, e, f, g) "
                                   "VALUES (") +
                       row.values + ")");
    } catch (const SqliteError&) {
      isAccepted = false;
    }
    EXPECT_EQ(isAccepted, row.isAccepted) << row.values;
  }
  // Three rows are accepted and none of them names d, so the default 7 counts three times.
  EXPECT_EQ(database.queryInteger("SELECT sum(d) FROM \"the table\""), 21);
}

}  // namespace vortan
