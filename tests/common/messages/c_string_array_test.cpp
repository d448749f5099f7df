#include "common/messages/c_string_array.h"

#include <gtest/gtest.h>

namespace vortan::test {

TEST(CStringArray, EndsWithANullPointer) {
  C_STRING_ARRAY options;
  EXPECT_EQ(options.buildPointers()[0], nullptr);
  options.setStrings(std::vector<std::string>{"A=1", "B=22  ", " "});
  EXPECT_EQ(options.stringCount(), 3);
  char** const pointers = options.buildPointers();
  EXPECT_STREQ(pointers[0], "A=1");
  EXPECT_STREQ(pointers[1], "B=22");
  EXPECT_EQ(pointers[2], nullptr);
  options.freeStrings();
  EXPECT_EQ(options.stringCount(), 0);
}

}  // namespace vortan::test
