/*
 * Converts CSV and ts1 tables to binary caches and checks the bytes at fixed positions, then tests
 * when such a cache may stand in for its table. Each conversion runs through session in a
 * temporary folder, which yields the exit status and the printed messages. The sample series
 * serves both as good input and, with one piece changed, as the source of the broken tables.
 */
#include "library/model/table_cache.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>

#include "common/files/retry.h"
#include "common/files/run.h"
#include "common/files/session.h"

namespace vortan::test {
namespace {

// Copies numbers out of the raw bytes, which need not be aligned for them. If the bytes are too
// few, the result is all zeros.
template <typename Number>
std::vector<Number> numbersAt(const std::string& bytes, std::size_t position, std::size_t count) {
  std::vector<Number> numbers(count);
  if (position + count * sizeof(Number) <= bytes.size())
    std::memcpy(numbers.data(), bytes.data() + position, count * sizeof(Number));
  return numbers;
}

constexpr float none = -99999;

// The header promises 4 times but 3 follow, which earns a warning. Mill starts at the second time,
// so its first field is blank.
const std::string series =
    "! File created from: creek.q\n"
    "         2,         4\n"
    "Start_Index ,           1,           2\n"
    "End_Index   ,           3,           3\n"
    "Time (min)  ,Second Creek,Mill\n"
    "       0.00,       1.500,            \n"
    "      30.00,       2.500,       4.000\n"
    "      60.00,       3.500,       5.000\n";

TEST(TableCache, HoldsTheColumnsOfTables) {
  const TemporaryFolder folder;
  folder.write("flow.csv",
               "made by hand\n\"Time, hr\",Q,Empty\nh,m3/s,-\n"
               "0, 1.5,nan\n1,\"2.5\",12x\n,3.5,\nend\n9,9,9\n");
  const ProgramResult result =
      session(folder, [] { csv_to_binary("flow.csv", 1, "xf/flow.csv.xf4"); });
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(result.printed("CHECK 0161 - Skipping line number 3 at start of file"));
  EXPECT_TRUE(result.printed("CHECK 0162 - No valid data on line number 7 assuming end"));
  EXPECT_TRUE(result.printed("Column 2: with name \"Q\" has 3 rows of data"));
  EXPECT_TRUE(result.printed("WARNING 0163 - No valid data for column number: 3"));

  const std::string bytes = folder.read("xf/flow.csv.xf4");
  EXPECT_EQ(numbersAt<std::int32_t>(bytes, 0, 6), (std::vector{1, 4, 3, 3, 1, -1}));
  // The count of values in each column: the time is missing in the last row, and the third column
  // has none.
  EXPECT_EQ(numbersAt<std::int32_t>(bytes, 160, 3), (std::vector{2, 3, 0}));
  // Names are padded to 1000 characters, so three of them from 172 on put the values at 3172.
  EXPECT_EQ(bytes.substr(172, 1010), "Time, hr" + std::string(992, ' ') + "Q         ");
  // Values are stored column by column, with gaps filled up to the full 3 rows.
  EXPECT_EQ(numbersAt<float>(bytes, 3172, 9),
            (std::vector<float>{0, 1, none, 1.5, 2.5, 3.5, none, none, none}));
  EXPECT_EQ(bytes.size(), 3172u + 36);
}

TEST(TableCache, HoldsTimeSeriesInHours) {
  const TemporaryFolder folder;
  folder.write("flow.ts1", series);
  const ProgramResult result =
      session(folder, [] { ts1_to_binary("flow.ts1", "xf/flow.ts1.xf8"); });
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(result.printed("WARNING 0172 - Maximum number of output times in header"));
  const std::string bytes = folder.read("xf/flow.ts1.xf8");
  // The second number is 8 for .xf8 and 4 for .xf4, though the values read below are four-byte
  // floats in both.
  EXPECT_EQ(numbersAt<std::int32_t>(bytes, 0, 6), (std::vector{1, 8, 3, 2, 2, -1}));
  // First the start indices of both series, then their end indices.
  EXPECT_EQ(numbersAt<std::int32_t>(bytes, 160, 4), (std::vector{1, 2, 3, 3}));
  EXPECT_EQ(numbersAt<std::int32_t>(bytes, 2176, 2), (std::vector{3, 2}));
  // Minutes are divided by 60, so 30 becomes 0.5.
  EXPECT_EQ(numbersAt<float>(bytes, 2184, 9),
            (std::vector<float>{0, 0.5, 1, 1.5, 2.5, 3.5, none, 4, 5}));
}

TEST(TableCache, IsUsedWhileItIsNewAndWhole) {
  const TemporaryFolder folder;
  // The answer leaves the session as a status, 7 for current and 8 for not, and the cache's name
  // as the last line of output.
  const auto isCurrent = [&](const std::string& input, std::string_view extension = ".xf4") {
    const ProgramResult result = session(folder, [&] {
      // Without this a file that can't be opened would make the test wait between attempts.
      fileRetryDelaySeconds = 0;
      std::string cache;
      const bool current = xf_cache_is_current(input, cache, extension, "_q");
      throw RunEnd{.status = current ? 7 : 8, .reason = {}, .lastWords = cache};
    });
    // Searching from size - 2 passes over the final line break and finds the one before it. If
    // there is none, npos + 1 is 0 and the whole output is taken.
    return std::pair(result.status == 7,
                     result.output.substr(result.output.rfind('\n', result.output.size() - 2) + 1));
  };
  const std::string name = "bc/xf/flow.ts1_q.xf4\n";
  folder.write("bc/flow.ts1", series);
  // The name is filled in even if there is no cache yet: a folder xf beside the table, then the
  // table's full name, the suffix and the extension.
  EXPECT_EQ(isCurrent("bc/flow.ts1"), std::pair(false, name));
  session(folder, [&] { ts1_to_binary("bc/flow.ts1", "bc/xf/flow.ts1_q.xf4"); });
  const auto now = std::filesystem::last_write_time(folder.path("bc/xf/flow.ts1_q.xf4"));
  // Sets the table's time relative to that of the cache, so the outcome doesn't depend on how fast
  // the test runs.
  const auto tableIs = [&](std::chrono::seconds older) {
    std::filesystem::last_write_time(folder.path("bc/flow.ts1"), now - older);
  };
  tableIs(std::chrono::seconds(5));
  EXPECT_EQ(isCurrent("bc/flow.ts1"), std::pair(true, name));
  // Equal times are not enough; the cache must be newer.
  tableIs(std::chrono::seconds(0));
  EXPECT_FALSE(isCurrent("bc/flow.ts1").first);
  tableIs(std::chrono::seconds(5));

  const std::string whole = folder.read("bc/xf/flow.ts1_q.xf4");
  // Rewriting makes the cache newer still, so it is the four missing bytes that rule it out.
  folder.write("bc/xf/flow.ts1_q.xf4", whole.substr(0, whole.size() - 4));
  EXPECT_FALSE(isCurrent("bc/flow.ts1").first);
  folder.write("bc/xf/flow.ts1_q.xf4", whole);
  EXPECT_TRUE(isCurrent("bc/flow.ts1").first);
  std::filesystem::remove(folder.path("bc/flow.ts1"));
  // With its table gone, a whole cache is used by itself.
  EXPECT_TRUE(isCurrent("bc/flow.ts1").first);
  // An input that is a cache already is returned as it is, even though no such file exists here.
  EXPECT_EQ(isCurrent("any.xf8"), std::pair(true, std::string("any.xf8\n")));
}

TEST(TableCache, SaysWhatIsWrongWithATable) {
  // Replaces the first occurrence in a copy of the series. The text must occur in it, or replace
  // throws.
  const auto changed = [](std::string_view from, std::string_view to) {
    std::string text = series;
    return text.replace(text.find(from), from.size(), to);
  };
  const struct {
    std::string text;
    const char* message;
  } cases[] = {
      {changed("Start_Index", "Begin"), "ERROR 0170 - Expecting Start_Index when reading ts1 file"},
      {changed("End_Index", "End"), "ERROR 0171 - Expecting End_Index when reading ts1 file"},
      {changed("         2,", "         1,"), "ERROR 0628 Potential corruption of TS1 file."},
      {changed("5.000", "5.x"), "ERROR 0122 - Reading .ts1 data on row number 3 in file"},
      {series.substr(0, series.rfind("      60")),
       "ERROR 0122 - Reading .ts1 data on row number 3"},
  };
  for (const auto& [text, message] : cases) {
    const TemporaryFolder folder;
    folder.write("flow.ts1", text);
    const ProgramResult result =
        session(folder, [] { ts1_to_binary("flow.ts1", "xf/flow.ts1.xf4"); });
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(result.printed(message)) << result.output;
    // A failed conversion leaves neither a cache nor its folder behind, so no partial file can be
    // mistaken for a cache later.
    EXPECT_EQ(folder.names(), std::vector<std::string>{"flow.ts1"});
  }
}

}  // namespace
}  // namespace vortan::test
