/*
 * Writes half a million rows through a callback, reads them back by index, and feeds a row reader
 * with two bad rows to see which one it reports. The callbacks get the index along with the text,
 * so they fill elements of their own whatever order the rows are worked in.
 */
#include "common/files/rows.h"

#include <gtest/gtest.h>

#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

// So many rows that several threads work on them.
TEST(Rows, ComeBackInTheirOrder) {
  constexpr std::size_t count = 500'000;
  const TemporaryFolder folder;
  FileUnit file;
  ASSERT_TRUE(file.open(folder.path("table.txt"), FileUnit::Access::replace));
  // Eighths are exact in binary and end within three decimals, as 1 / 8 = 0.125 does, so the
  // values can be compared without a tolerance.
  writeRows(file, count, [](std::string& row, std::size_t i) {
    appendFixed(row, static_cast<std::int64_t>(i), 8);
    appendFixed(row, static_cast<double>(i) / 8, 12, 3);
  });
  ASSERT_TRUE(file.close());

  ASSERT_TRUE(file.open(folder.path("table.txt"), FileUnit::Access::read));
  std::vector<int> numbers(count);
  std::vector<double> values(count);
  const auto read = [&](std::size_t i, std::string_view row) {
    return readFree(row, numbers[i], values[i]);
  };
  EXPECT_EQ(readRows(file, count, read), count);
  for (std::size_t i = 0; i < count; ++i) {
    ASSERT_EQ(numbers[i], static_cast<int>(i));
    ASSERT_EQ(values[i], static_cast<double>(i) / 8);
  }
  EXPECT_EQ(readRows(file, 1, read), 0);  // the file has ended
}

TEST(Rows, TellWhereTheFirstBadOneStands) {
  const std::string row = "1 2 3 4 5 6 7 8 9 10";
  std::vector<std::vector<int>> numbers;
  RowReader rows([&](std::size_t i, std::string_view text) { return readFree(text, numbers[i]); });
  for (int i = 0; i < 500'000; ++i) {
    // The callback indexes this vector, so the element must be there before its row is added.
    numbers.emplace_back(10);
    // Both short rows fail, and the lower index is the one reported. Rows behind them are still
    // read, as the last check shows.
    rows.add(i == 300'001 || i == 400'000 ? "1 2 3" : row);
  }
  EXPECT_EQ(rows.finish(), 300'001);
  EXPECT_EQ(numbers.back().back(), 10);
}

}  // namespace
}  // namespace vortan::test
