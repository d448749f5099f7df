#include "host/threads.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>
#include <vector>

namespace vortan::test {

TEST(Threads, PassPiecesOnInOrder) {
  std::vector<std::int64_t> passed;
  inOrder(
      1000, [] { return std::int64_t{0}; },
      [](std::int64_t& made, std::int64_t number) { made = number; },
      [&](std::int64_t made, std::int64_t) { passed.push_back(made); });
  std::vector<std::int64_t> all(1000);
  std::iota(all.begin(), all.end(), 0);
  EXPECT_EQ(passed, all);
}

// Those that wait for their turn would wait for ever.
TEST(Threads, EndWhenOneOfThemFails) {
  for (const std::int64_t bad : {0, 1, 77}) {
    const auto make = [&](int, std::int64_t number) {
      if (number == bad) throw std::runtime_error("bad");
    };
    std::int64_t passed = 0;
    EXPECT_THROW(inOrder(
                     1000, [] { return 0; }, make, [&](int, std::int64_t) { ++passed; }),
                 std::runtime_error);
    EXPECT_LE(passed, bad);
  }
}

}  // namespace vortan::test
