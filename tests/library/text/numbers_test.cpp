#include "library/text/numbers.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(LibraryNumbers, FieldsOfALine) {
  const struct {
    int number;
    bool good;
    float expected;
  } cases[] = {{0, true, 1.5f}, {1, true, 1.5f}, {2, true, 2},    {3, false, 0},
               {4, false, 0},   {5, false, 0},   {6, true, 1000}, {7, false, 0}};
  for (const auto& c : cases) {
    float value = -1;
    EXPECT_EQ(strCsvFieldReal("1.5,2,abc,,1 2, 1e3 ", c.number, value), c.good) << c.number;
    EXPECT_EQ(value, c.expected) << c.number;
  }
  int whole = -1;
  EXPECT_TRUE(strCsvFieldInt("a, 2", 2, whole));
  EXPECT_EQ(whole, 2);
  EXPECT_FALSE(strCsvFieldInt("1.5", 1, whole));
  EXPECT_EQ(whole, 0);
}

TEST(LibraryNumbers, LeadingZerosAndNumbersWithoutSign) {
  EXPECT_EQ(strFromRealPadded(1.5f, 2, 6), "001.50");
  EXPECT_EQ(strFromRealPadded(-1.5f, 2, 6), "0-1.50");
  for (const std::string_view text : {"12.5", ".5", "7.", " 12 "})
    EXPECT_TRUE(is_number_text(text)) << text;
  for (const std::string_view text : {"1e3", "-2", ".", "", "1.2.3", "1 2"})
    EXPECT_FALSE(is_number_text(text)) << text;
}

}  // namespace vortan
