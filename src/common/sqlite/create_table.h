// Builds the text of a CREATE TABLE statement from a list of columns.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

struct SQLITE_COLUMN {
  std::string name;
  std::string type;
  bool primaryKey = false;  // of several such columns, together
  bool notNull = false;
  bool unique = false;
  std::string defaultValue = {};  // as SQL
  std::string foreignKey = {};    // "REFERENCES ..."
  int uniqueGroup = 0;            // columns of one group are unique together
};

// Names that differ in nothing but letter case are the same to the library: the later one gets a
// number, "depth_1".
void sqliteMakeNamesUnique(std::vector<SQLITE_COLUMN>& columns);

std::string sqliteCreateTable(std::string_view table, std::span<const SQLITE_COLUMN> columns);

}  // namespace vortan
