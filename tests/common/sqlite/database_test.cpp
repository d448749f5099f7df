#include "common/sqlite/database.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "support/program.h"

namespace vortan {
namespace {

using Access = SQLITE_DATABASE::Access;
using Type = SQLITE_STATEMENT::Type;

}  // namespace

TEST(Sqlite, KnowsDeclaredTypesAndTables) {
  const SQLITE_DATABASE database(":memory:", Access::update);
  database.execute("CREATE TABLE Roads (a BIGINT, b DOUBLE, c VARCHAR(9), d BLOB)");
  const SQLITE_STATEMENT query(database, "SELECT d, c, b, a, a + 1 FROM Roads");
  // A BLOB column and a computed column both give null: the first has a type without a counterpart
  // here, the second has no declaration at all.
  const Type expected[] = {Type::null, Type::text, Type::real, Type::integer, Type::null};
  for (int column = 0; column < query.columnCount(); ++column)
    EXPECT_EQ(query.declaredType(column), expected[column]) << column;
  EXPECT_TRUE(database.tableExists("ROADS"));
  EXPECT_FALSE(database.tableExists("road"));

  ::testing::internal::CaptureStdout();
  database.reportStatements();
  EXPECT_EQ(::testing::internal::GetCapturedStdout(), "1 SELECT d, c, b, a, a + 1 FROM Roads\n");
}

TEST(Sqlite, AppliesExtraPragmas) {
  const test::TemporaryFolder folder;
  const std::string file = folder.path("a.db");
  const struct Restore {
    ~Restore() { sqliteSettings() = {}; }
  } restore;
  sqliteSettings() = {.extraReadPragmas = "no sql; PRAGMA cache_size = 77;",
                      .extraWritePragmas = "pragma user_version=5 ; CREATE TABLE t (a)"};
  // This opening must come first: it creates the file and stores user_version in it. The cache
  // size belongs to a connection, so the reader below has to set its own.
  EXPECT_TRUE(SQLITE_DATABASE(file, Access::update).tableExists("t"));
  const SQLITE_DATABASE database(file, Access::read);
  EXPECT_EQ(database.queryInteger("PRAGMA cache_size"), 77);
  EXPECT_EQ(database.queryInteger("PRAGMA user_version"), 5);
  // The file can't be written: the pragma passes only because it has nothing to change.
  EXPECT_NO_THROW(database.setPragma("PRAGMA user_version = 5;"));
  EXPECT_THROW(database.setPragma("PRAGMA user_version = 6;"), SqliteError);
}

TEST(Sqlite, FindsTheKindOfAStatement) {
  // An update further on outranks the select before it, and the keyword comes back in lower case.
  EXPECT_EQ(sqliteFindStatementKeyword("SELECT a FROM b; Update b SET a = 1"), "update");
  EXPECT_EQ(sqliteFindStatementKeyword("select 1"), "select");
  EXPECT_EQ(sqliteFindStatementKeyword("INSERT INTO a VALUES (1)"), "");
}

// A database in WAL mode normally needs files beside it even for reading, which the folder's
// permissions forbid here. The inner scope closes the writer first.
TEST(Sqlite, ReadsAFileWithALogWhereNothingMayBeWritten) {
  const test::TemporaryFolder folder;
  const std::string file = folder.path("a.db");
  {
    const SQLITE_DATABASE database(file, Access::update);
    database.execute("PRAGMA journal_mode = WAL");
    database.execute("CREATE TABLE a AS SELECT 7 AS b");
  }
  chmod(file.c_str(), 0444);
  chmod(folder.path().c_str(), 0555);
  constexpr uid_t nobody = 65534;
  const uid_t self = geteuid();
  // Permission bits don't stop root, so a root process takes another user's identity for the
  // reads.
  EXPECT_EQ(seteuid(self == 0 ? nobody : self), 0);
  for (const std::string start : {"", "/"})
    EXPECT_EQ(SQLITE_DATABASE(start + file, Access::read).queryInteger("SELECT b FROM a"), 7);
  EXPECT_EQ(seteuid(self), 0);
  chmod(folder.path().c_str(), 0755);
}

}  // namespace vortan
