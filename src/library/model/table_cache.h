// Binary copies of large input tables, which are read much faster: "bc/flow.csv" has its copy in
// "bc/xf/flow.csv.xf4".
//
//   std::string cache;
//   if (!xf_cache_is_current(table, cache, ".xf4")) csv_to_binary(table, 0, cache);
//
// A copy is a row of blocks without anything between them. Numbers have 32 bits and the machine's
// order, names 1000 characters, a missing value is -99999.
//
//   20 integers     1, 4 or 8 (as in the extension), rows, columns, 1 (.csv) or 2 (.ts1), then -1
//   20 reals        -1
//   for each column the number of its values; of a .ts1 file its first and last row in their place
//   for each column its name
//   of a .ts1 file  for each column the number of its values; then the times in hours
//   the values, column by column
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vortan {

// Whether a whole copy is there that is newer than the table, which may be gone. `cache` receives
// its name; when it isn't blank it stands for the table in that name. An input that is a copy
// itself is its own.
bool xf_cache_is_current(const std::string& input, std::string& cache, std::string_view extension,
                         std::string_view suffix = {});

// Write a copy under that name. What can't be read ends the run.
//
// The first row holds the names of the columns. Rows without numbers are passed over before the
// first value and end the table behind it.
void csv_to_binary(const std::string& csv, std::int64_t linesBeforeNames, const std::string& cache);
void ts1_to_binary(const std::string& ts1, const std::string& cache);

}  // namespace vortan
